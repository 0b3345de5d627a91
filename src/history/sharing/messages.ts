/** What pages and the service say to each other about a shared map: the messages of the engine's own protocols, and a few more. */
import { createDecoder, readVarString, readVarUint, readVarUint8Array } from 'lib0/decoding';
import {
  createEncoder,
  type Encoder,
  toUint8Array,
  writeVarString,
  writeVarUint,
  writeVarUint8Array,
} from 'lib0/encoding';
import {
  messageYjsSyncStep2 as ANSWERS,
  messageYjsSyncStep1 as ASKS,
  messageYjsUpdate as UPDATES,
  writeSyncStep1,
  writeSyncStep2,
} from 'y-protocols/sync';
import type { Doc } from 'yjs';

/** A page that was away may bring 20,000 new topics at once; a thousand of them take 0.9 MB without their notes. */
export const MOST_MESSAGE_BYTES = 32 * 1024 * 1024;

/**
 * How long a packed message may become, by its bytes: a small one must not fill the memory of the service. Maps are ten times
 * as long as when they are packed; what packs far better than that goes as it is.
 */
export const mostUnpacked = (bytes: number): number =>
  Math.min(Math.max(1024 * 1024, 50 * bytes), MOST_MESSAGE_BYTES);

const VALUES = 0;
const PEOPLE = 1;
/** Our own, far from the numbers of the engine's protocols: pages that don't know them leave them out. */
const KEEPING = 100;
const CLOCK = 101;
const NEWS = 102;
const PIECE = 103;
const READY = 104;
/** So begins whatever is packed by `deflate`, and no other message. Long ones go so, in both directions. */
export const PACKED = 0x78;

export type Message =
  /** What the sender has; it wants to have the rest. */
  | { readonly kind: 'question'; readonly state: Uint8Array }
  /** All that the receiver lacked. Whoever gets it knows that everything sent before the question has arrived. */
  | { readonly kind: 'answer'; readonly update: Uint8Array }
  | { readonly kind: 'update'; readonly update: Uint8Array }
  /** Who is there. */
  | { readonly kind: 'people'; readonly update: Uint8Array }
  /**
   * Whether the room has on its disk all that it has heard. Until it says so again, its answers confirm nothing, and pages
   * keep what they have written.
   */
  | { readonly kind: 'keeping'; readonly isKept: boolean }
  /** What the room's clock shows, in milliseconds since 1970. It comes before each answer: everybody signs by it. */
  | { readonly kind: 'clock'; readonly now: number }
  /** What people should know of the map's files, in words. */
  | { readonly kind: 'news'; readonly text: string }
  /** Of a long message. */
  | { readonly kind: 'piece'; readonly bytes: Uint8Array; readonly isLast: boolean }
  /** The sender takes so many more pieces. Whoever has never said so gets long messages whole. */
  | { readonly kind: 'ready'; readonly pieces: number };

function message(kind: number, write: (encoder: Encoder) => void): Uint8Array {
  const encoder = createEncoder();
  writeVarUint(encoder, kind);
  write(encoder);
  return toUint8Array(encoder);
}

export const question = (doc: Doc) => message(VALUES, (encoder) => writeSyncStep1(encoder, doc));

/** Without what waits in the document for something that has not come: a room would take nothing of such an answer. */
export function answer(doc: Doc, state: Uint8Array): Uint8Array {
  const { pendingStructs, pendingDs } = doc.store;
  Object.assign(doc.store, { pendingStructs: null, pendingDs: null });
  const told = message(VALUES, (encoder) => writeSyncStep2(encoder, doc, state));
  Object.assign(doc.store, { pendingStructs, pendingDs });
  return told;
}

/** Put together by hand: the engine copies what it is given several times, and the undo of a large deletion has megabytes. */
export function update(values: Uint8Array): Uint8Array {
  const head = message(VALUES, (encoder) => {
    writeVarUint(encoder, UPDATES);
    writeVarUint(encoder, values.length);
  });
  const whole = new Uint8Array(head.length + values.length);
  whole.set(head);
  whole.set(values, head.length);
  return whole;
}

export const people = (states: Uint8Array) =>
  message(PEOPLE, (encoder) => writeVarUint8Array(encoder, states));
export const keeping = (isKept: boolean) =>
  message(KEEPING, (encoder) => writeVarUint(encoder, isKept ? 1 : 0));
export const clock = (now: number) => message(CLOCK, (encoder) => writeVarUint(encoder, now));
export const news = (text: string) => message(NEWS, (encoder) => writeVarString(encoder, text));
export const piece = (bytes: Uint8Array, isLast: boolean) =>
  message(PIECE, (encoder) => {
    writeVarUint(encoder, isLast ? 1 : 0);
    writeVarUint8Array(encoder, bytes);
  });
export const ready = (pieces: number) => message(READY, (encoder) => writeVarUint(encoder, pieces));

/** Nothing for what is no message. */
export function readMessage(bytes: Uint8Array): Message | undefined {
  try {
    const decoder = createDecoder(bytes);
    const subject = readVarUint(decoder);
    if (subject === KEEPING) return { kind: 'keeping', isKept: readVarUint(decoder) === 1 };
    if (subject === CLOCK) return { kind: 'clock', now: readVarUint(decoder) };
    if (subject === NEWS) return { kind: 'news', text: readVarString(decoder) };
    if (subject === READY) return { kind: 'ready', pieces: readVarUint(decoder) };
    if (subject === PIECE) {
      const isLast = readVarUint(decoder) === 1;
      return { kind: 'piece', isLast, bytes: readVarUint8Array(decoder) };
    }
    if (subject === PEOPLE) return { kind: 'people', update: readVarUint8Array(decoder) };
    if (subject !== VALUES) return undefined;
    const type = readVarUint(decoder);
    const content = readVarUint8Array(decoder);
    if (type === ASKS) return { kind: 'question', state: content };
    return { kind: type === ANSWERS ? 'answer' : 'update', update: content };
  } catch {
    return undefined;
  }
}

/** The document's one map of values, by key. */
export const VALUES_NAME = 'values';
