import { Rect } from '../../../foundation/geometry/rect.ts';

/**
 * Areas are compared only within one field of a grid over the map. Smallest field size in map units, and most fields in a row.
 */
const FIELD_SIZE = 400;
const MAX_FIELDS = 60;

interface Placed {
  readonly area: Rect;
  readonly level: number;
}

/** Returns a level for each area. Areas that overlap never have the same one: each lies above those before it that it covers. */
export function levelsOf(areas: readonly Rect[]): number[] {
  const whole = new Rect();
  for (const area of areas) whole.include(area);
  const size = Math.max(FIELD_SIZE, whole.width / MAX_FIELDS, whole.height / MAX_FIELDS);
  const fields = new Map<string, Placed[]>();
  return areas.map((area) => {
    const shared = fieldsOf(area, size).map((name) => {
      const field = fields.get(name) ?? [];
      fields.set(name, field);
      return field;
    });
    const below = shared.flat().filter((other) => other.area.isIntersecting(area));
    const level = Math.max(0, ...below.map((other) => other.level + 1));
    for (const field of shared) field.push({ area, level });
    return level;
  });
}

function fieldsOf({ left, top, right, bottom }: Rect, size: number): string[] {
  const names: string[] = [];
  for (let column = Math.floor(left / size); column <= right / size; column++) {
    for (let row = Math.floor(top / size); row <= bottom / size; row++) names.push(`${column} ${row}`);
  }
  return names;
}
