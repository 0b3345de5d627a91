import { readWhole } from '../../foundation/geometry/coordinates.ts';
import { parseBool } from '../../foundation/geometry/numbers.ts';
import { GuidD } from '../../foundation/guid.ts';
import { TRPropertyTypeEnum } from './fieldKinds.ts';

/** Reads a cell's value from its text in a change record. Returns undefined when the text can't be read. */
export function readValue(code: TRPropertyTypeEnum, text: string | undefined): unknown {
  if (code === TRPropertyTypeEnum.boolean) return parseBool(text);
  if (text === undefined || code === TRPropertyTypeEnum.string) return text;
  if (code === TRPropertyTypeEnum.guid) return GuidD.from(text);
  const number = readWhole(text);
  return Number.isNaN(number) ? undefined : number;
}
