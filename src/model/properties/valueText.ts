import { readWhole } from '../../foundation/geometry/coordinates.ts';
import { parseBool } from '../../foundation/geometry/numbers.ts';
import { Guid } from '../../foundation/guid.ts';
import { ValueType } from './fieldKinds.ts';

/** Reads a cell's value from its text in a change record. Returns undefined when the text can't be read. */
export function readCellValue(code: ValueType, text: string | undefined): unknown {
  if (code === ValueType.boolean) return parseBool(text);
  if (text === undefined || code === ValueType.string) return text;
  if (code === ValueType.guid) return Guid.from(text);
  const number = readWhole(text);
  return Number.isNaN(number) ? undefined : number;
}
