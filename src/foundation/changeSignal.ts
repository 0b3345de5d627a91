import { TimeStuff } from './timers.ts';

/** Tells its listeners that something may have changed, so that they can look then and need no polling. */
export class ChangeSignal {
  readonly #followers = new Set<() => void>();

  notify(): void {
    for (const look of this.#followers) look();
  }

  /** Like `notify`, but after the current event has been handled, since listeners may change a lot. */
  notifySoon(): void {
    TimeStuff.async(() => this.notify());
  }

  /** Adds a listener. The returned function removes it. */
  subscribe(look: () => void): () => void {
    this.#followers.add(look);
    return () => void this.#followers.delete(look);
  }

  /** Waits until `isSo` returns true. Resolves to false if that takes longer than `timeout`, in milliseconds. */
  waitUntil(isSo: () => boolean, timeout?: number): Promise<boolean> {
    return new Promise((resolve) => {
      const end = (isInTime: boolean) => {
        clearTimeout(timer);
        unfollow();
        resolve(isInTime);
      };
      const look = () => {
        if (isSo()) end(true);
      };
      const timer = timeout === undefined ? undefined : setTimeout(() => end(false), timeout);
      const unfollow = this.subscribe(look);
      look();
    });
  }
}
