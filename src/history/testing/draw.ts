/** Random numbers that are the same again for the same seed. */
export class SeededRandom {
  #state: number;

  constructor(seed: number) {
    // Without this, neighbouring seeds would begin with similar numbers.
    this.#state = Math.imul(seed + 1, 0x9e3779b1);
  }

  /** A whole number from 0 up to but not including `end`. */
  below(end: number): number {
    this.#state = (Math.imul(this.#state, 1664525) + 1013904223) >>> 0;
    return Math.floor((this.#state / 2 ** 32) * end);
  }

  /** Returns undefined for an empty list. */
  oneOf<T>(list: readonly T[]): T | undefined {
    return list[this.below(list.length)];
  }
}

/**
 * The seeds for a test that plays random games, from `first` up to but not including `end`. To look for rare faults, the
 * environment can name others: GAMES=1000-1300
 */
export function gameSeeds(first: number, end: number): number[] {
  const [from = first, to = end] = (process.env.GAMES ?? '').split('-').filter(Boolean).map(Number);
  return Array.from({ length: to - from }, (_, game) => from + game);
}
