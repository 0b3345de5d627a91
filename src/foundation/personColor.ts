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

/** The colour in which a name stands wherever people see each other: the same for everybody. */
export function personColor(name: string): string {
  let sum = 0;
  for (const letter of name) sum = (sum * 31 + (letter.codePointAt(0) ?? 0)) % 9973;
  return COLORS[sum % COLORS.length] ?? 'gray';
}
