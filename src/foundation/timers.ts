/** Milliseconds that only ever grow, also when the computer's clock is set back. */
export interface Clock {
  now(): number;
}

export const pageClock: Clock = { now: () => performance.now() };

/** Delayed calls. They can't be cancelled: a caller that may need that sets a flag, and checks it in the action. */
export const Timers = {
  /** 0 ms runs the action at once, before this returns. */
  later(ms: number, action: () => void): void {
    if (ms === 0) action();
    else setTimeout(action, ms);
  },

  /** Runs the action when the present event has been dealt with. */
  afterThisEvent(action: () => void): void {
    Timers.later(1, action);
  },

  delay(ms: number): Promise<number> {
    return new Promise((resolve) => Timers.later(ms, () => resolve(ms)));
  },

  /** A time before any call, so that the first one is let through. */
  never(): number {
    return Number.NEGATIVE_INFINITY;
  },

  /** Lets a repeated call through, and notes its time, only when the last one is more than `ms` ago. */
  isDue(last: number, setLast: (now: number) => void, ms: number, clock: Clock = pageClock): boolean {
    const now = clock.now();
    if (last >= now - ms) return false;
    setLast(now);
    return true;
  },
};

const lastRuns = new Map<string, number>();

/**
 * For hosts and other programs: runs the action unless another one ran under this key in the last `interval` milliseconds, and
 * answers whether it did.
 */
export function maybeInvoke(
  key: string,
  interval: number,
  action: () => void,
  clock: Clock = pageClock,
): boolean {
  const last = lastRuns.get(key) ?? Timers.never();
  // The time is stored first, since an action that throws has run too.
  const runs = Timers.isDue(last, (now) => lastRuns.set(key, now), interval, clock);
  if (runs) action();
  return runs;
}

/** Waits until the browser is idle. Safari can't tell, so there it waits for a second. */
export const whenIdle = (): Promise<unknown> =>
  new Promise((resolve) => {
    if ('requestIdleCallback' in window) requestIdleCallback(resolve);
    else setTimeout(resolve, 1000);
  });

let lastUid = 0;

/** Numbers for items while the page lives; never stored or sent. */
export const Uid = {
  /** Stands for no item. */
  invalid: -1,

  newUid(): number {
    lastUid += 1;
    return lastUid;
  },
};
