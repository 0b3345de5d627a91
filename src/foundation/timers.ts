/** Milliseconds that only ever grow, also when the computer's clock is set back. */
export interface Clock {
  now(): number;
}

export const pageClock: Clock = { now: () => performance.now() };

/**
 * 0 ms runs the action at once, before this returns. It can't be cancelled: a caller that may need that sets a flag, and checks it in
 * the action.
 */
export function later(ms: number, action: () => void): void {
  if (ms === 0) action();
  else setTimeout(action, ms);
}

/** Runs the action when the present event has been dealt with. */
export function afterThisEvent(action: () => void): void {
  later(1, action);
}

export function delay(ms: number): Promise<number> {
  return new Promise((resolve) => later(ms, () => resolve(ms)));
}

/** A time before any call, so that `isDue` lets the first one through. */
export const NEVER = Number.NEGATIVE_INFINITY;

/** Lets a repeated call through, and notes its time, only when the last one is more than `ms` ago. */
export function isDue(
  last: number,
  setLast: (now: number) => void,
  ms: number,
  clock: Clock = pageClock,
): boolean {
  const now = clock.now();
  if (last >= now - ms) return false;
  setLast(now);
  return true;
}

const lastRuns = new Map<string, number>();

/**
 * Runs the action unless another one ran under this key in the last `interval` milliseconds, and answers whether it did.
 */
export function maybeInvoke(
  key: string,
  interval: number,
  action: () => void,
  clock: Clock = pageClock,
): boolean {
  const last = lastRuns.get(key) ?? NEVER;
  // The time is stored first, since an action that throws has run too.
  const runs = isDue(last, (now) => lastRuns.set(key, now), interval, clock);
  if (runs) action();
  return runs;
}

/** Waits until the browser is idle. Safari can't tell, so there it waits for a second. */
export const whenIdle = (): Promise<unknown> =>
  new Promise((resolve) => {
    if ('requestIdleCallback' in window) requestIdleCallback(resolve);
    else setTimeout(resolve, 1000);
  });
