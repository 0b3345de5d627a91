/** Who has the map open. Pages tell each other by the "awareness" messages of the engine (Yjs). */
import { fromBase64 } from 'lib0/buffer';
import { Awareness, applyAwarenessUpdate, encodeAwarenessUpdate } from 'y-protocols/awareness';
import { type Doc, decodeStateVector } from 'yjs';

export interface Collaborator {
  /** The id with which the page signs its changes. */
  readonly page: string;
  readonly name: string;
  /** How much of the shared values the stored map contains since this page saved it last. */
  readonly saved?: string;
}

const MAX_NAME_LENGTH = 40;

function isState(text: unknown): text is string {
  try {
    return typeof text === 'string' && decodeStateVector(fromBase64(text)).size >= 0;
  } catch {
    return false;
  }
}

/** Checks what another page has sent. Returns undefined when it is not valid. */
function readPerson(state: Readonly<Record<string, unknown>>): Collaborator | undefined {
  const { page, name, saved } = state;
  if (typeof page !== 'string' || typeof name !== 'string') return undefined;
  return { page, name: name.slice(0, MAX_NAME_LENGTH), ...(isState(saved) && { saved }) };
}

export class People {
  readonly #states: Awareness;
  others: readonly Collaborator[] = [];

  /** `onMe` is called with this page's state for the others, `onOthers` when the state of others may have changed. */
  constructor(
    doc: Doc,
    private me: Collaborator,
    { onMe, onOthers }: { onMe(states: Uint8Array): void; onOthers(): void },
  ) {
    this.#states = new Awareness(doc);
    // Stops the engine from dropping silent pages: those in the background are silent for minutes, and the service tells who
    // leaves.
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

  /** Sends this page's state, with the change. Also needed after a broken connection, since the others have forgotten it. */
  announce(change: Partial<Collaborator> = {}): void {
    this.me = { ...this.me, ...change };
    this.#states.setLocalState(this.me);
  }

  receive(states: Uint8Array): void {
    try {
      applyAwarenessUpdate(this.#states, states, 'others');
    } catch {
      // States that cannot be read are ignored.
    }
  }

  /** To be called when the connection breaks. Over the next one, the room tells again who is there. */
  forgetOthers(): void {
    const { states, meta, clientID } = this.#states;
    for (const id of [...meta.keys()].filter((other) => other !== clientID)) {
      states.delete(id);
      meta.delete(id);
    }
    this.#readOthers();
  }
}
