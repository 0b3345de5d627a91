import type { Property } from '../../properties/property.ts';

/**
 * Gives a cell that follows the map's style a value of its own, recorded in the open step. One that shows the value
 * already tells nothing by itself; but it stops following the style, and undo and other people have to know.
 */
export function chooseValue<T>(cell: Property<T>, value: T): void {
  const { owner, field } = cell;
  const isNoticed = cell.getValue() !== value || !cell.isAutomatic();
  cell.changeValue(value);
  if (isNoticed) return;
  const text = String(value);
  owner.recorder?.addProperty(owner.ancestor ?? owner, {
    propertyName: field.id,
    propertyType: field.code,
    oldValue: text,
    oldIsAuto: true,
    value: text,
    isAuto: false,
  });
}
