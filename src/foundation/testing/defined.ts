/** Returns the value. Fails the test if there is none, and says `what` is missing. */
export function defined<T>(value: T | null | undefined, what = 'value that the test needs'): T {
  if (value === null || value === undefined) throw new Error(`There is no ${what}`);
  return value;
}
