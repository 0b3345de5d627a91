import type { Cell } from '../../properties/cell.ts';

/**
 * Gives a cell a value of its own, and records that in the open step. `editValue` records nothing when the cell shows the same
 * value automatically. But from now on it doesn't follow the map's style any more, so that is recorded here.
 */
export function chooseValue<T>(cell: Cell<T>, value: T): void {
  const { owner, field } = cell;
  const isRecorded = cell.getValue() !== value || !cell.isAutomatic();
  cell.editValue(value);
  if (isRecorded) return;
  const text = String(value);
  owner.recorder?.addProperty(owner.recordOwner ?? owner, {
    kind: field.id,
    propertyType: field.code,
    oldValue: text,
    oldIsAuto: true,
    value: text,
    isAuto: false,
  });
}
