/** Applies changes of values that a cell holds. */
import { updateDependentValues } from '../model/live/formats/dependentValues.ts';
import { isRelationship, type MapObject } from '../model/live/item.ts';
import { cellByNumber } from '../model/live/propertyCells.ts';
import { cellOf } from '../model/properties/cell.ts';
import { readCellValue } from '../model/properties/valueText.ts';
import type { ApplyContext } from './applyContext.ts';
import type { ValueChange } from './changeRecords.ts';

/** An unknown number or an unreadable value changes nothing. */
export function changeCell(item: MapObject, change: ValueChange, context: ApplyContext): void {
  const id = change.kind ?? 0;
  const cell = cellByNumber(item, id);
  const value = cell && readCellValue(cell.field.code, change.value);
  if (!cell || value === undefined) return;

  const isAuto = change.isAuto === true;
  cell.setValue(value, isAuto);
  // The next new relationship looks like the one that was formatted last.
  if (isRelationship(item)) cellOf(context.map.nextRelationshipStyle, cell.name)?.setValue(value, isAuto);
  context.defer(() => {
    // What an automatic value is computed from may have changed since the record was made.
    if (isAuto) cell.recompute();
    updateDependentValues(item, id);
  });
}
