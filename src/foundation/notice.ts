import { TimeStuff } from './timers.ts';

/** Something may be different now. Whoever waits for it looks then, and need not ask again and again. */
export class Notice {
  readonly #followers = new Set<() => void>();

  tell(): void {
    for (const look of this.#followers) look();
  }

  /** When the present event has been dealt with: whoever hears of it may change much. */
  tellSoon(): void {
    TimeStuff.async(() => this.tell());
  }

  /** The result ends it. */
  follow(look: () => void): () => void {
    this.#followers.add(look);
    return () => void this.#followers.delete(look);
  }

  /** Waits until it is so; false when that takes longer than the patience, in milliseconds. */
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
