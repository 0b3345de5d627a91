/** Each is readable on white, and easy to tell from the others. */
const COLORS = [
  '0xb3261e',
  '0x1f5fbf',
  '0x1b7a3d',
  '0x8a3ffc',
  '0xa34a00',
  '0x00707a',
  '0xb0187a',
  '0x5a6200',
  '0x4b4fd0',
  '0x4a5568',
];

/** The preferred colour for a name. `personColors` gives another one if it is taken. */
export function personColor(name: string): string {
  let sum = 0;
  for (const letter of name) sum = (sum * 31 + (letter.codePointAt(0) ?? 0)) % 9973;
  return COLORS[sum % COLORS.length] ?? 'gray';
}

/**
 * Colours for users who see each other, by name. Every page computes the same ones, and each user gets a different one as long
 * as there are enough.
 */
export function personColors(people: Iterable<string>): ReadonlyMap<string, string> {
  const names = [...new Set(people)].sort();
  const colors = new Map<string, string>();
  const uses = new Map(COLORS.map((color) => [color, 0]));
  const give = (name: string, color: string) => {
    colors.set(name, color);
    uses.set(color, (uses.get(color) ?? 0) + 1);
  };
  for (const name of names) if (uses.get(personColor(name)) === 0) give(name, personColor(name));
  for (const name of names) {
    const [rarest] = COLORS.toSorted((a, b) => (uses.get(a) ?? 0) - (uses.get(b) ?? 0));
    if (!colors.has(name) && rarest) give(name, rarest);
  }
  return colors;
}
