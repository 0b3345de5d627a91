/** Each can be read on white, and is told from its neighbours. */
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

/** The colour in which a name stands, as long as nobody else has it. */
export function personColor(name: string): string {
  let sum = 0;
  for (const letter of name) sum = (sum * 31 + (letter.codePointAt(0) ?? 0)) % 9973;
  return COLORS[sum % COLORS.length] ?? 'gray';
}

/** The colours of people who see each other, by their names: the same for everybody, and a different one for each. */
export function personColors(people: Iterable<string>): ReadonlyMap<string, string> {
  const names = [...new Set(people)].sort();
  const colors = new Map<string, string>();
  const isFree = (color: string) => ![...colors.values()].includes(color);
  for (const name of names) if (isFree(personColor(name))) colors.set(name, personColor(name));
  // More people than colours have to share them.
  for (const name of names) if (!colors.has(name)) colors.set(name, COLORS.find(isFree) ?? personColor(name));
  return colors;
}
