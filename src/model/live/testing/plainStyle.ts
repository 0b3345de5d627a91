/*
 * Builds a stand-alone map style out of bare objects, giving each the cells of its field table and
 * the default rules that answer for unset values.
 */
import * as defaults from '../../properties/defaults.ts';
import { automaticValue, type Defaults } from '../../properties/defaults.ts';
import { TRItemTypeEnum } from '../../properties/editEnums.ts';
import type { Field, FieldTable } from '../../properties/fieldKinds.ts';
import * as fields from '../../properties/fields.ts';
import { type CellOwner, type CellsOf, defineCells } from '../../properties/property.ts';
import type { MapStyle } from '../../properties/styleRules.ts';

/** A map style that sets nothing: every automatic value is the one for maps without style. */
export function plainStyle(): MapStyle {
  return cellsFor(fields.MAP_STYLE_FIELDS, defaults.MAP_STYLE_DEFAULTS, {
    relationshipStyle: cellsFor(fields.RELATIONSHIP_STYLE_FIELDS, defaults.RELATIONSHIP_STYLE_DEFAULTS, {}),
    boundaryStyle: cellsFor(fields.BOUNDARY_STYLE_FIELDS, defaults.BOUNDARY_STYLE_DEFAULTS, {}),
    dictTS: { 0: [], 1: [], 2: [], 3: [], 4: [] },
  });
}

function cellsFor<F extends FieldTable, Own extends object>(
  table: F,
  rules: Defaults<F, unknown>,
  own: Own,
): CellsOf<F> & Own {
  // Has no map, recorder or ancestor, so a cell here has nothing around it to report to.
  const made = {
    itemType: TRItemTypeEnum.some,
    ancestor: null,
    recorder: null,
    map: null,
    ...own,
    propertyChanged() {},
    // Passes `made` itself to the rules. That works because this runs only after the constant is
    // assigned.
    automaticValue<T>(name: string, field: Field<T>): T {
      return automaticValue(rules, made, name, field);
    },
  } satisfies CellOwner & Own & { map: null };
  // Adds the cells to this one object, after `own` is in place.
  defineCells(made, table);
  return made as typeof made & CellsOf<F>; // `defineCells` just put them there
}
