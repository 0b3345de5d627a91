/**
 * The state of sharing the open map. It consists of three small state machines: the connection to the room, whether the room's
 * disk has space, and whether this browser's storage has. Other parts report events by `handle`, and read from `policy` what to
 * do in the new state.
 */
import { ChangeSignal } from '../../../foundation/changeSignal.ts';

interface Policy {
  /**
   * How changes are sent: through the connection (a WebSocket), by HTTP calls, or later. The browser keeps the unconfirmed ones.
   */
  readonly sending: 'bySocket' | 'byCalls' | 'later';
  /** When to open a connection if there is none. */
  readonly connecting: 'now' | 'soon' | 'never';
  /** What a save does first: it gets the changes of others, waits until the map is back, or offers to save a new map. */
  readonly saving: 'catchUp' | 'wait' | 'offer';
  /** What the page shows beside the map; `true` means that there is no connection. */
  readonly problem: boolean | 'slow' | 'limited' | 'refused' | 'unkept' | 'overflowing';
}

const CONNECTION = {
  /** Nobody else knows the map yet. */
  new: { sending: 'later', connecting: 'never', saving: 'catchUp', problem: false },
  /** The new map could not be stored at the service yet. */
  unstored: { sending: 'later', connecting: 'never', saving: 'catchUp', problem: true },
  /** The first connection is being opened. */
  opening: { sending: 'byCalls', connecting: 'now', saving: 'catchUp', problem: false },
  together: { sending: 'bySocket', connecting: 'now', saving: 'catchUp', problem: false },
  /** The room doesn't answer in time, but still sends changes of others: the connection is about to be replaced by a new one. */
  late: { sending: 'bySocket', connecting: 'now', saving: 'catchUp', problem: false },
  /** A new connection is open after one that has broken, but the room has not answered there yet. */
  back: { sending: 'bySocket', connecting: 'now', saving: 'catchUp', problem: true },
  /** The connection is broken, and calls have not come through either. */
  alone: { sending: 'byCalls', connecting: 'soon', saving: 'catchUp', problem: true },
  /** Calls come through again. It is not known yet whether a connection does, too. */
  reached: { sending: 'byCalls', connecting: 'now', saving: 'catchUp', problem: true },
  /** Some network on the way lets no connection through, only calls. */
  slow: { sending: 'byCalls', connecting: 'now', saving: 'catchUp', problem: 'slow' },
  /** No connection either, and what was written here is too long for some network on the way. */
  limited: { sending: 'byCalls', connecting: 'now', saving: 'catchUp', problem: 'limited' },
  /** The room is no more: the page finds out what has become of the map. */
  gone: { sending: 'later', connecting: 'never', saving: 'wait', problem: true },
  /** The room cannot take what was written here, nor anything after it. */
  refused: { sending: 'later', connecting: 'never', saving: 'offer', problem: 'refused' },
  /** Another map has taken the place of this one, or the user closes it. The next page that opens it sends what was kept. */
  left: { sending: 'later', connecting: 'never', saving: 'catchUp', problem: false },
} as const satisfies Record<string, Policy>;

type Connection = keyof typeof CONNECTION;

/** What all states have in common in which the page tries to reach the room. */
const TRYING = { open: 'together', gone: 'gone', refuse: 'refused', leave: 'left' } as const;

/** The next state by state and event. Events that are not listed change nothing. */
const NEXT_CONNECTION = {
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
} as const satisfies Record<Connection, Partial<Record<string, Connection>>>;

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
type EventIn<T> = { [S in keyof T]: keyof T[S] }[keyof T];
export type SharingEvent =
  EventIn<typeof NEXT_CONNECTION> | EventIn<typeof NEXT_DISK> | EventIn<typeof NEXT_BROWSER>;

/** The state that follows in the table. */
const after = <S extends string>(
  table: Readonly<Record<S, Partial<Record<SharingEvent, S>>>>,
  state: S,
  event: SharingEvent,
): S => table[state][event] ?? state;

/** The page knows what has become of the map. */
export const isSettled = ({ saving }: Policy): boolean => saving !== 'wait';

export class SharingState {
  #connection: Connection = 'new';
  #disk: Disk = 'takes';
  #browser: Browser = 'keeps';
  readonly #changed = new ChangeSignal();

  /** `onChange` is called after each change of state. */
  constructor(private readonly onChange: (current: Policy, previous: Policy) => void = () => {}) {}

  get policy(): Policy {
    const policy = CONNECTION[this.#connection];
    // A refused user is told so in any case, since a new map can hold everything.
    if (this.#browser === 'full' && policy.problem !== 'refused')
      return { ...policy, problem: 'overflowing' };
    // A lost connection or a refusal is more important than the room's full disk.
    const isHeard = policy.problem === false || policy.problem === 'slow';
    return isHeard && !this.isRoomOnDisk ? { ...policy, problem: 'unkept' } : policy;
  }

  /** The room's disk has all that the room has. */
  get isRoomOnDisk(): boolean {
    return this.#disk === 'takes';
  }

  get hasLeft(): boolean {
    return this.#connection === 'left';
  }

  handle(event: SharingEvent): void {
    const previous = this.policy;
    const connection = after(NEXT_CONNECTION, this.#connection, event);
    const disk = after(NEXT_DISK, this.#disk, event);
    const browser = after(NEXT_BROWSER, this.#browser, event);
    if (connection === this.#connection && disk === this.#disk && browser === this.#browser) return;
    this.#connection = connection;
    this.#disk = disk;
    this.#browser = browser;
    this.onChange(this.policy, previous);
    this.#changed.notify();
  }

  /** Waits until `isSo` returns true for the policy. Resolves to false when that takes longer than `timeout` milliseconds. */
  until(isSo: (policy: Policy) => boolean, timeout?: number): Promise<boolean> {
    return this.#changed.waitUntil(() => isSo(this.policy), timeout);
  }
}
