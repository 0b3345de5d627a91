import { afterThisEvent } from './timers.ts';

/** Tells its listeners that something may have changed, so that they can look then and need no polling. */
export class ChangeSignal {
  readonly #followers = new Set<() => void>();

  notify(): void {
    for (const listener of this.#followers) listener();
  }

  /** Calls the listeners when the current event has been handled, since they may change a lot. */
  notifySoon(): void {
    afterThisEvent(() => this.notify());
  }

  /** Adds a listener. The returned function removes it. */
  subscribe(listener: () => void): () => void {
    this.#followers.add(listener);
    return () => void this.#followers.delete(listener);
  }

  /** Waits until `isMet` returns true. Resolves to false if that takes longer than `timeout`, in milliseconds. */
  waitUntil(isMet: () => boolean, timeout?: number): Promise<boolean> {
    return new Promise((resolve) => {
      const end = (isInTime: boolean) => {
        clearTimeout(timer);
        unfollow();
        resolve(isInTime);
      };
      const listener = () => {
        if (isMet()) end(true);
      };
      const timer = timeout === undefined ? undefined : setTimeout(() => end(false), timeout);
      const unfollow = this.subscribe(listener);
      listener();
    });
  }
}
