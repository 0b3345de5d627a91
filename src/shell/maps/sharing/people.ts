/** Who has the map open, as the engine's messages tell it. */
import { fromBase64 } from 'lib0/buffer';
import { Awareness, applyAwarenessUpdate, encodeAwarenessUpdate } from 'y-protocols/awareness';
import { type Doc, decodeStateVector } from 'yjs';

export interface Person {
  /** Signs what the page changes. */
  readonly page: string;
  readonly name: string;
  /** What of the shared values the stored map holds since this page has saved it. */
  readonly saved?: string;
}

const LONGEST_NAME = 40;

function isState(text: unknown): text is string {
  try {
    return typeof text === 'string' && decodeStateVector(fromBase64(text)).size >= 0;
  } catch {
    return false;
  }
}

/** What others say of themselves is read with care. */
function readPerson(state: Readonly<Record<string, unknown>>): Person | undefined {
  const { page, name, saved } = state;
  if (typeof page !== 'string' || typeof name !== 'string') return undefined;
  return { page, name: name.slice(0, LONGEST_NAME), ...(isState(saved) && { saved }) };
}

export class People {
  readonly #states: Awareness;
  others: readonly Person[] = [];

  /** `onMe` is called with what others are to be told, `onOthers` when they may have changed. */
  constructor(
    doc: Doc,
    private me: Person,
    { onMe, onOthers }: { onMe(states: Uint8Array): void; onOthers(): void },
  ) {
    this.#states = new Awareness(doc);
    // The service knows at once who has left. Pages in the background are silent for minutes.
    clearInterval(this.#states._checkInterval);
    this.#states.on('update', (_: unknown, from: unknown) => {
      this.#readOthers();
      if (from === 'local') onMe(encodeAwarenessUpdate(this.#states, [doc.clientID]));
      else onOthers();
    });
  }

  #readOthers(): void {
    const states = [...this.#states.states].filter(([id]) => id !== this.#states.clientID);
    this.others = states.flatMap(([, state]) => readPerson(state) ?? []);
  }

  /** Says again who one is: nobody may remember after a break. */
  introduce(change: Partial<Person> = {}): void {
    this.me = { ...this.me, ...change };
    this.#states.setLocalState(this.me);
  }

  hear(states: Uint8Array): void {
    try {
      applyAwarenessUpdate(this.#states, states, 'others');
    } catch {
      // Whoever sends what cannot be read stays unknown.
    }
  }

  /** The line is broken: who is there will be told anew. */
  forgetOthers(): void {
    const { states, meta, clientID } = this.#states;
    for (const id of [...meta.keys()].filter((other) => other !== clientID)) {
      states.delete(id);
      meta.delete(id);
    }
    this.#readOthers();
  }
}
