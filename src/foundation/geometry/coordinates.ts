/** How the coordinates of points, sizes and rectangles are compared, rounded, written and read. */

/** Two numbers within this distance count as the same coordinate. */
const TOLERANCE = 0.001;

export function fuzzyCompare(a: number, b: number): boolean {
  return Math.abs(a - b) <= TOLERANCE;
}

/**
 * Places are sent to other users in multiples of this. Sizes and places are rounded to it from the beginning, so that nothing
 * has to move when they are sent, and undo restores them exactly.
 */
export const GRID = 1 / 64;

export const toGrid = (coordinate: number, grid = GRID): number => Math.round(coordinate / grid) * grid;

/** Rounding errors change a whole number by no more than this. */
const NOISE = 1e-6;

/** Stored coordinates keep their whole part only; what is not a number becomes 0. */
export function wholePart(value: number): number {
  const nearest = Math.round(value);
  return (Math.abs(value - nearest) < NOISE ? nearest : value) | 0;
}

export const wholeText = (value: number): string => String(wholePart(value));

/** The whole number at the start of a text, also in hexadecimal after "0x"; NaN when there is none. */
export function readWhole(text: string): number {
  // biome-ignore lint/correctness/useParseIntRadix: a radix would turn the hexadecimal form off.
  return Number.parseInt(text);
}

/** Compares values that may be absent: two absent ones are equal, an absent and a present one are not. */
export function sameValue<T extends { equals(other: T): boolean }>(
  a: T | null | undefined,
  b: T | null | undefined,
): boolean {
  if (a == null || b == null) return a == null && b == null;
  return a === b || a.equals(b);
}
