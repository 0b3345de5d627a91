/** Where two lists differ: from `start` on, until both end or go on in the same way. */
export interface Difference {
  readonly start: number;
  /** The first places after it, in the one list and in the other. */
  readonly ends: readonly [number, number];
}

interface Comparable {
  equals(other: unknown): boolean;
}

const isComparable = (value: unknown): value is Comparable =>
  typeof value === 'object' && value !== null && 'equals' in value;

/** Points and similar objects have a method that compares them. */
const isSame = (one: unknown, other: unknown): boolean =>
  one === other || (isComparable(one) && isComparable(other) && one.equals(other));

/** Compares two pairs, for programs that look one up in a list. */
export const areEqual =
  <A, B>() =>
  ([a, b]: readonly [A, B], [otherA, otherB]: readonly [A, B]): boolean =>
    isSame(a, otherA) && isSame(b, otherB);

export function differenceOf<T>(one: readonly T[], other: readonly T[]): Difference {
  const shorter = Math.min(one.length, other.length);
  let start = 0;
  while (start < shorter && one[start] === other[start]) start++;
  let same = 0;
  while (same < shorter - start && one.at(-1 - same) === other.at(-1 - same)) same++;
  return { start, ends: [one.length - same, other.length - same] };
}
