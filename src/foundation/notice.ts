import { TimeStuff } from './timers.ts';

/** Tells its listeners that something may have changed, so that they can look then and need no polling. */
export class Notice {
  readonly #followers = new Set<() => void>();

  tell(): void {
    for (const look of this.#followers) look();
  }

  /** Like `tell`, but after the current event has been handled, since listeners may change a lot. */
  tellSoon(): void {
    TimeStuff.async(() => this.tell());
  }

  /** Adds a listener. The returned function removes it. */
  follow(look: () => void): () => void {
    this.#followers.add(look);
    return () => void this.#followers.delete(look);
  }

  /** Waits until `isSo` returns true. Resolves to false if that takes longer than `patience`, in milliseconds. */
  until(isSo: () => boolean, patience?: number): Promise<boolean> {
    return new Promise((resolve) => {
      const end = (isInTime: boolean) => {
        clearTimeout(timer);
        unfollow();
        resolve(isInTime);
      };
      const look = () => {
        if (isSo()) end(true);
      };
      const timer = patience === undefined ? undefined : setTimeout(() => end(false), patience);
      const unfollow = this.follow(look);
      look();
    });
  }
}
