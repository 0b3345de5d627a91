/** The messages between pages and the service about a shared map: those of the engine's own protocols, and a few more. */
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
export const MAX_MESSAGE_BYTES = 32 * 1024 * 1024;

/**
 * The most bytes that a packed message of this length may unpack to, so that a small one can't fill the memory of the service.
 * Maps shrink to a tenth when packed. Messages that would shrink far more are sent unpacked.
 */
export const mostUnpacked = (bytes: number): number =>
  Math.min(Math.max(1024 * 1024, 50 * bytes), MAX_MESSAGE_BYTES);

const VALUES = 0;
const PEOPLE = 1;
/** Our own kinds of message, far from the numbers of the engine's protocols. Pages that don't know them ignore them. */
const KEEPING = 100;
const CLOCK = 101;
const NEWS = 102;
const PIECE = 103;
const READY = 104;
/** The first byte of messages that are packed by `deflate`, and of no others. Long messages are packed in both directions. */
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
   * Whether the room has stored everything that it has received. While it has not, its answers confirm nothing, and pages keep
   * what they have written.
   */
  | { readonly kind: 'keeping'; readonly isKept: boolean }
  /** The room's time, in milliseconds since 1970. It comes before each answer, and all pages date their values by it. */
  | { readonly kind: 'clock'; readonly now: number }
  /** What people should know of the map's files, in words. */
  | { readonly kind: 'news'; readonly text: string }
  /** One piece of a long message. */
  | { readonly kind: 'piece'; readonly bytes: Uint8Array; readonly isLast: boolean }
  /** The sender can take this many more pieces. Whoever has never sent this gets long messages whole. */
  | { readonly kind: 'ready'; readonly pieces: number };

function message(kind: number, write: (encoder: Encoder) => void): Uint8Array {
  const encoder = createEncoder();
  writeVarUint(encoder, kind);
  write(encoder);
  return toUint8Array(encoder);
}

export const question = (doc: Doc) => message(VALUES, (encoder) => writeSyncStep1(encoder, doc));

/** Leaves out updates that the document holds back until earlier ones arrive: a room would refuse an answer with them. */
export function answer(doc: Doc, state: Uint8Array): Uint8Array {
  const { pendingStructs, pendingDs } = doc.store;
  Object.assign(doc.store, { pendingStructs: null, pendingDs: null });
  const reply = message(VALUES, (encoder) => writeSyncStep2(encoder, doc, state));
  Object.assign(doc.store, { pendingStructs, pendingDs });
  return reply;
}

/** Built by hand, as the engine would copy the bytes several times, and the undo of a large deletion has megabytes. */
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

/** Returns undefined for bytes that are no message. */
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

/** The name of the map within the document that holds all values by key. */
export const VALUES_NAME = 'values';
