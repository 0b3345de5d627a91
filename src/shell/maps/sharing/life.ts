/**
 * Where an open map stands between this page and everybody else who has it open. This table is all that there is to it:
 * the line, the exchange and the page tell what has happened, and do what the state asks for.
 */

interface Meaning {
  /** How what is written reaches the others. Whatever the room has not confirmed is kept in this browser as well. */
  readonly typing: 'byLine' | 'byCalls' | 'later';
  /** What a save does first: it gets what others have done, waits for another state, or offers to keep a new map. */
  readonly saving: 'catchUp' | 'wait' | 'offer';
  /** What people are told beside the map. */
  readonly told: boolean | 'slow' | 'refused' | 'unkept';
}

const STATES = {
  /** Nobody else knows the map yet. */
  new: { typing: 'later', saving: 'catchUp', told: false },
  /** The service could not be given the map yet. */
  unstored: { typing: 'later', saving: 'catchUp', told: true },
  /** The line is being laid. */
  opening: { typing: 'byCalls', saving: 'catchUp', told: false },
  together: { typing: 'byLine', saving: 'catchUp', told: false },
  /** Everybody is there, but the room's disk takes nothing at the moment, so its answers confirm nothing. */
  unkept: { typing: 'byLine', saving: 'catchUp', told: 'unkept' },
  /** The line is broken, and calls have not come through either. */
  alone: { typing: 'byCalls', saving: 'catchUp', told: true },
  /** Calls come through again. A moment tells whether the line does, too. */
  reached: { typing: 'byCalls', saving: 'catchUp', told: true },
  /** Some network on the way lets no line through, only calls. */
  slow: { typing: 'byCalls', saving: 'catchUp', told: 'slow' },
  /** The room is no more: the page finds out what has become of the map. */
  gone: { typing: 'later', saving: 'wait', told: true },
  /** The room cannot take what was written here, nor anything after it. */
  refused: { typing: 'later', saving: 'offer', told: 'refused' },
  /** Another map has taken the place of this one, or the user closes it. Whoever opens it next brings along what is kept. */
  left: { typing: 'later', saving: 'catchUp', told: false },
} as const satisfies Record<string, Meaning>;

type State = keyof typeof STATES;

/** While the page tries to reach the room. */
const TRYING = { open: 'together', gone: 'gone', refuse: 'refused', leave: 'left' } as const;

/** What leads from one state to another. Everything else that may happen there changes nothing. */
const NEXT = {
  new: { enter: 'opening', break: 'unstored', leave: 'left' },
  unstored: { enter: 'opening', leave: 'left' },
  opening: { ...TRYING, break: 'alone' },
  together: { ...TRYING, break: 'alone', lack: 'unkept' },
  unkept: { ...TRYING, break: 'alone', keep: 'together' },
  alone: { ...TRYING, reach: 'reached' },
  reached: { ...TRYING, reach: 'slow', miss: 'alone' },
  slow: { ...TRYING, miss: 'alone' },
  gone: { enter: 'opening', refuse: 'refused', leave: 'left' },
  refused: { leave: 'left' },
  left: { stay: 'opening' },
} as const satisfies Record<State, Partial<Record<string, State>>>;

export type Happening = { [S in State]: keyof (typeof NEXT)[S] }[State];

export class Life {
  #state: State = 'new';

  /** `onTurn` does what the new state asks for. */
  constructor(private readonly onTurn: (now: Meaning, before: Meaning) => void) {}

  get state(): State {
    return this.#state;
  }

  get asks(): Meaning {
    return STATES[this.#state];
  }

  meet(happening: Happening): void {
    const before = this.asks;
    const next: Partial<Record<Happening, State>> = NEXT[this.#state];
    const state = next[happening];
    if (!state || state === this.#state) return;
    this.#state = state;
    this.onTurn(this.asks, before);
  }
}
