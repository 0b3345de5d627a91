/** The names of numbers in maps and edits. */
import { SpecialFlag } from './enums.ts';

type Enumeration = Readonly<Record<string, string | number>>;

/** The name of the member with that number; of bits that combine, the names of all that are set. Throws when there is none. */
export function toEnumString(value: number, enumeration: Enumeration): string {
  const areBits = enumeration === SpecialFlag && value !== 0;
  const isMeant = (member: string | number | undefined) =>
    areBits ? (Number(member) & value) !== 0 : member === value;
  const names = Object.keys(enumeration).filter((name) => isMeant(enumeration[name]));
  const [first] = names;
  if (first === undefined) throw new Error(`No member has the number ${value}`);
  return areBits ? names.join(' | ') : first;
}
