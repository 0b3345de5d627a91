/**
 * The state of sharing the open map. It consists of three small state machines: the connection to the room, whether the room's
 * disk has space, and whether this browser's storage has. Other parts report events by `meet`, and read from `asks` what to do in
 * the new state.
 */
import { Notice } from '../../../foundation/notice.ts';

interface Asks {
  /** How changes are sent: through the line (a WebSocket), by HTTP calls, or later. The browser keeps the unconfirmed ones. */
  readonly typing: 'byLine' | 'byCalls' | 'later';
  /** When to open a line if there is none. */
  readonly laying: 'now' | 'soon' | 'never';
  /** What a save does first: it gets the changes of others, waits until the map is back, or offers to save a new map. */
  readonly saving: 'catchUp' | 'wait' | 'offer';
  /** What the page shows beside the map; `true` means that there is no connection. */
  readonly told: boolean | 'slow' | 'limited' | 'refused' | 'unkept' | 'overflowing';
}

const LINE = {
  /** Nobody else knows the map yet. */
  new: { typing: 'later', laying: 'never', saving: 'catchUp', told: false },
  /** The new map could not be stored at the service yet. */
  unstored: { typing: 'later', laying: 'never', saving: 'catchUp', told: true },
  /** The first line is being opened. */
  opening: { typing: 'byCalls', laying: 'now', saving: 'catchUp', told: false },
  together: { typing: 'byLine', laying: 'now', saving: 'catchUp', told: false },
  /** The room doesn't answer in time, but still sends changes of others: the line is about to be replaced by a new one. */
  late: { typing: 'byLine', laying: 'now', saving: 'catchUp', told: false },
  /** A new line is open after one that has broken, but the room has not answered there yet. */
  back: { typing: 'byLine', laying: 'now', saving: 'catchUp', told: true },
  /** The line is broken, and calls have not come through either. */
  alone: { typing: 'byCalls', laying: 'soon', saving: 'catchUp', told: true },
  /** Calls come through again. It is not known yet whether a line does, too. */
  reached: { typing: 'byCalls', laying: 'now', saving: 'catchUp', told: true },
  /** Some network on the way lets no line through, only calls. */
  slow: { typing: 'byCalls', laying: 'now', saving: 'catchUp', told: 'slow' },
  /** No line either, and what was written here is too long for some network on the way. */
  limited: { typing: 'byCalls', laying: 'now', saving: 'catchUp', told: 'limited' },
  /** The room is no more: the page finds out what has become of the map. */
  gone: { typing: 'later', laying: 'never', saving: 'wait', told: true },
  /** The room cannot take what was written here, nor anything after it. */
  refused: { typing: 'later', laying: 'never', saving: 'offer', told: 'refused' },
  /** Another map has taken the place of this one, or the user closes it. The next page that opens it sends what was kept. */
  left: { typing: 'later', laying: 'never', saving: 'catchUp', told: false },
} as const satisfies Record<string, Asks>;

type Line = keyof typeof LINE;

/** What all states have in common in which the page tries to reach the room. */
const TRYING = { open: 'together', gone: 'gone', refuse: 'refused', leave: 'left' } as const;

/** The next state by state and event. Events that are not listed change nothing. */
const NEXT_LINE = {
  new: { enter: 'opening', break: 'unstored', leave: 'left' },
  unstored: { enter: 'opening', leave: 'left' },
  opening: { ...TRYING, break: 'alone' },
  together: { ...TRYING, late: 'late', break: 'alone' },
  late: { ...TRYING, break: 'opening' },
  back: { ...TRYING, answer: 'together', break: 'alone' },
  alone: { ...TRYING, open: 'back', reach: 'reached', limit: 'limited' },
  reached: { ...TRYING, open: 'back', reach: 'slow', miss: 'alone', limit: 'limited' },
  slow: { ...TRYING, miss: 'alone', limit: 'limited' },
  limited: { ...TRYING, reach: 'slow', miss: 'alone' },
  gone: { enter: 'opening', refuse: 'refused', leave: 'left' },
  refused: { leave: 'left' },
  left: { stay: 'opening' },
} as const satisfies Record<Line, Partial<Record<string, Line>>>;

/** The room's disk. While it is full, the room's answers don't confirm any changes. */
const NEXT_DISK = {
  takes: { lack: 'full' },
  full: { keep: 'takes', leave: 'takes' },
} as const;

/** This browser's storage. While it is full, unconfirmed changes would be lost with the page. */
const NEXT_BROWSER = {
  keeps: { overflow: 'full' },
  full: { fit: 'keeps', leave: 'keeps' },
} as const;

type Disk = keyof typeof NEXT_DISK;
type Browser = keyof typeof NEXT_BROWSER;
type HappeningIn<T> = { [S in keyof T]: keyof T[S] }[keyof T];
export type Happening =
  HappeningIn<typeof NEXT_LINE> | HappeningIn<typeof NEXT_DISK> | HappeningIn<typeof NEXT_BROWSER>;

/** The state that follows in the table. */
const after = <S extends string>(
  table: Readonly<Record<S, Partial<Record<Happening, S>>>>,
  state: S,
  happening: Happening,
): S => table[state][happening] ?? state;

export class Life {
  #line: Line = 'new';
  #disk: Disk = 'takes';
  #browser: Browser = 'keeps';
  readonly #turned = new Notice();

  /** `onTurn` is called after each change of state. */
  constructor(private readonly onTurn: (now: Asks, before: Asks) => void = () => {}) {}

  get asks(): Asks {
    const asks = LINE[this.#line];
    // A refused user is told so in any case, since a new map can hold everything.
    if (this.#browser === 'full' && asks.told !== 'refused') return { ...asks, told: 'overflowing' };
    // A lost connection or a refusal is more important than the room's full disk.
    const isHeard = asks.told === false || asks.told === 'slow';
    return isHeard && !this.isKept ? { ...asks, told: 'unkept' } : asks;
  }

  /** The room's disk has all that the room has. */
  get isKept(): boolean {
    return this.#disk === 'takes';
  }

  get hasLeft(): boolean {
    return this.#line === 'left';
  }

  meet(happening: Happening): void {
    const before = this.asks;
    const line = after(NEXT_LINE, this.#line, happening);
    const disk = after(NEXT_DISK, this.#disk, happening);
    const browser = after(NEXT_BROWSER, this.#browser, happening);
    if (line === this.#line && disk === this.#disk && browser === this.#browser) return;
    this.#line = line;
    this.#disk = disk;
    this.#browser = browser;
    this.onTurn(this.asks, before);
    this.#turned.tell();
  }

  /** Waits until the state asks for this. Resolves to false when that takes longer than `patience` milliseconds. */
  until(isSo: (asks: Asks) => boolean, patience?: number): Promise<boolean> {
    return this.#turned.until(() => isSo(this.asks), patience);
  }
}
