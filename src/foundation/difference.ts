/** Where two lists or texts differ: from `start` on, until both end or go on in the same way. */
interface Difference {
  readonly start: number;
  /** The first places after it, in the one list and in the other. */
  readonly ends: readonly [number, number];
}

interface Comparable {
  equals(second: unknown): boolean;
}

const isComparable = (value: unknown): value is Comparable =>
  typeof value === 'object' && value !== null && 'equals' in value;

/** Points and similar objects have a method that compares them. */
const isSame = (first: unknown, second: unknown): boolean =>
  first === second || (isComparable(first) && isComparable(second) && first.equals(second));

/** Compares two pairs. */
export const areEqual =
  <A, B>() =>
  ([a, b]: readonly [A, B], [otherA, otherB]: readonly [A, B]): boolean =>
    isSame(a, otherA) && isSame(b, otherB);

type Sequence<T> = ArrayLike<T> & { at(index: number): T | undefined };

export function differenceOf<T>(first: Sequence<T>, second: Sequence<T>): Difference {
  const shorter = Math.min(first.length, second.length);
  let start = 0;
  while (start < shorter && first[start] === second[start]) start++;
  let same = 0;
  while (same < shorter - start && first.at(-1 - same) === second.at(-1 - same)) same++;
  return { start, ends: [first.length - same, second.length - same] };
}
