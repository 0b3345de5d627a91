/**
 * Where an open map stands between this page and everybody else who has it open. Three tables are all that there is to it: how
 * the line is, whether the room's disk takes anything, and whether this browser's does. The line, the exchange and the page tell
 * what has happened, and do what is asked for then, or wait for it.
 */
import { Notice } from '../../../foundation/notice.ts';

interface Asks {
  /** How what is written reaches the others. Whatever the room has not confirmed is kept in this browser as well. */
  readonly typing: 'byLine' | 'byCalls' | 'later';
  /** When a line is laid that is not there. */
  readonly laying: 'now' | 'soon' | 'never';
  /** What a save does first: it gets what others have done, waits until the map is back, or offers to keep a new one. */
  readonly saving: 'catchUp' | 'wait' | 'offer';
  /** What people are told beside the map. */
  readonly told: boolean | 'slow' | 'limited' | 'refused' | 'unkept' | 'overflowing';
}

const LINE = {
  /** Nobody else knows the map yet. */
  new: { typing: 'later', laying: 'never', saving: 'catchUp', told: false },
  /** The service could not be given the map yet. */
  unstored: { typing: 'later', laying: 'never', saving: 'catchUp', told: true },
  /** The line is being laid. */
  opening: { typing: 'byCalls', laying: 'now', saving: 'catchUp', told: false },
  together: { typing: 'byLine', laying: 'now', saving: 'catchUp', told: false },
  /** A busy service is late to answer, but tells what others do: the line is about to make way for a new one. */
  late: { typing: 'byLine', laying: 'now', saving: 'catchUp', told: false },
  /** A new line is open after one that has broken, but the room has not answered there yet. */
  back: { typing: 'byLine', laying: 'now', saving: 'catchUp', told: true },
  /** The line is broken, and calls have not come through either. */
  alone: { typing: 'byCalls', laying: 'soon', saving: 'catchUp', told: true },
  /** Calls come through again. A moment tells whether the line does, too. */
  reached: { typing: 'byCalls', laying: 'now', saving: 'catchUp', told: true },
  /** Some network on the way lets no line through, only calls. */
  slow: { typing: 'byCalls', laying: 'now', saving: 'catchUp', told: 'slow' },
  /** No line either, and what was written here is too long for some network on the way. */
  limited: { typing: 'byCalls', laying: 'now', saving: 'catchUp', told: 'limited' },
  /** The room is no more: the page finds out what has become of the map. */
  gone: { typing: 'later', laying: 'never', saving: 'wait', told: true },
  /** The room cannot take what was written here, nor anything after it. */
  refused: { typing: 'later', laying: 'never', saving: 'offer', told: 'refused' },
  /** Another map has taken the place of this one, or the user closes it. Whoever opens it next brings along what is kept. */
  left: { typing: 'later', laying: 'never', saving: 'catchUp', told: false },
} as const satisfies Record<string, Asks>;

type Line = keyof typeof LINE;

/** While the page tries to reach the room. */
const TRYING = { open: 'together', gone: 'gone', refuse: 'refused', leave: 'left' } as const;

/** What leads from one state to another. Everything else that may happen there changes nothing. */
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

/** While it takes nothing, the answers of the room confirm nothing. */
const NEXT_DISK = {
  takes: { lack: 'full' },
  full: { keep: 'takes', leave: 'takes' },
} as const;

/** What the room has not confirmed would go with the page. */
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

  /** `onTurn` does what is asked for from now on. */
  constructor(private readonly onTurn: (now: Asks, before: Asks) => void = () => {}) {}

  get asks(): Asks {
    const asks = LINE[this.#line];
    // Whoever is refused can keep everything in a new map.
    if (this.#browser === 'full' && asks.told !== 'refused') return { ...asks, told: 'overflowing' };
    // Who hears nothing of the room, or is refused by it, has to know that first.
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

  /** Waits until this is asked for; false when it takes longer than the patience, in milliseconds. */
  until(isSo: (asks: Asks) => boolean, patience?: number): Promise<boolean> {
    return this.#turned.until(() => isSo(this.asks), patience);
  }
}
