/*
 * Tests the cells that hold an item's properties, using a plain owner that only takes notes. A
 * cell asks its owner for the automatic value, tells it of changes, and hands edits to its
 * recorder; the owner counts or lists each of these calls, and the tests compare the lists. Silent
 * writes (`setValue`, `setUserValue`) and recorded ones (`editValue`, `editUserValue`) are checked
 * separately, then the reading and writing of whole records.
 */
import { expect, test } from 'vitest';
import { Guid } from '../../foundation/guid.ts';
import {
  type CellOwner,
  type CellsOf,
  cellOf,
  cellsOf,
  defineCells,
  type PropertyChange,
  setUserValues,
  userValues,
} from './cell.ts';
import { ItemType } from './editEnums.ts';
import type { PenWidth } from './enums.ts';
import { enumField, type Field, flagField, guidField, storedOnly, textField } from './fieldKinds.ts';

/**
 * The numbers come back as `kind` in the recorded changes. `styleId` has none, so it can be set
 * but not edited, and `refId` is kept in records without getting a cell.
 */
const FIELDS = {
  fillColor: textField(1009),
  refId: storedOnly(guidField()),
  tieWidth: enumField<PenWidth>(1010),
  collapsed: flagField(1002),
  styleId: guidField(),
} as const;

class PlainItem implements CellOwner {
  readonly itemType = ItemType.topic;
  /**
   * Fields not named here fall back to their initial value.
   */
  automatic: Record<string, unknown> = { fillColor: 'red' };
  asked = 0;
  told: string[] = [];
  recorded: [CellOwner, PropertyChange][] = [];
  readonly recorder = {
    addProperty: (item: CellOwner, change: PropertyChange) => this.recorded.push([item, change]),
  };
  /**
   * Set for a part of another item, whose changes are to be recorded under that item.
   */
  constructor(readonly recordOwner: CellOwner | null = null) {}
  automaticValue<T>(name: string, field: Field<T>): T {
    this.asked++;
    return (this.automatic[name] ?? field.initial) as T;
  }
  propertyChanged(name: string): void {
    this.told.push(name);
  }
}
// The cells are defined on the prototype, which the class type does not show; hence the cast in
// `newItem`.
defineCells(PlainItem.prototype, FIELDS);
const newItem = (recordOwner?: CellOwner) => new PlainItem(recordOwner) as PlainItem & CellsOf<typeof FIELDS>;

test('an automatic value is computed once, at the first read, and told to nobody', () => {
  const item = newItem();
  expect([item.fillColor.getValue(), item.fillColor.getValue()]).toEqual(['red', 'red']);
  expect([item.asked, item.told, item.fillColor.getUserValue()]).toEqual([1, [], undefined]);

  // The cell keeps what it has computed, so a new source value stays unnoticed until `recompute`.
  item.automatic.fillColor = 'blue';
  expect(item.fillColor.getValue()).toBe('red');
  item.fillColor.recompute();
  expect([item.fillColor.getValue(), item.told]).toEqual(['blue', ['fillColor']]);

  item.fillColor.setValue('green');
  item.fillColor.recompute();
  expect(item.fillColor.getValue()).toBe('green');
  // Without `true`, a value set by the user survives, as green just did. With it, the user's value
  // is dropped and blue is computed.
  item.fillColor.recompute(true);
  expect([item.fillColor.getValue(), item.fillColor.isAutomatic()]).toEqual(['blue', true]);
});

test('silent writes tell the owner of a new value and record nothing', () => {
  const item = newItem();
  item.fillColor.setValue('red');
  // Red is the automatic value already, so neither of these two writes changes what is shown.
  item.fillColor.setValue('red', true);
  item.fillColor.setUserValue('green');
  item.fillColor.setUserValue(undefined);
  expect([item.fillColor.getValue(), item.fillColor.isAutomatic()]).toEqual(['red', true]);
  item.fillColor.blockNotifications(true);
  item.fillColor.setValue('black');
  // The two notices match the steps from red to green and back to red. Black, written while
  // notifications are blocked, adds none.
  expect([item.told, item.recorded]).toEqual([['fillColor', 'fillColor'], []]);
});

test('an edit is recorded with the value that was shown', () => {
  const item = newItem();
  item.fillColor.editValue('green');
  item.tieWidth.editUserValue(5);
  item.collapsed.editUserValue(true);
  // Values are recorded as text, whatever the field's type: 5 becomes '5' and true becomes 'true'.
  // The old value is the automatic one, even though nobody had read it before the edit.
  expect(item.recorded.map(([, change]) => change)).toEqual([
    { kind: 1009, propertyType: 0, oldValue: 'red', oldIsAuto: true, value: 'green', isAuto: false },
    { kind: 1010, propertyType: 3, oldValue: '0', oldIsAuto: true, value: '5', isAuto: false },
    { kind: 1002, propertyType: 1, oldValue: 'false', oldIsAuto: true, value: 'true', isAuto: false },
  ]);
  expect(item.told).toEqual(['fillColor', 'tieWidth', 'collapsed']);
});

test('choosing the value already shown only makes it the user’s own', () => {
  const item = newItem();
  item.fillColor.editValue('red');
  // The value counts as the user's from now on, so a later `recompute()` without `true` would keep
  // it.
  expect([item.recorded, item.told, item.fillColor.isAutomatic()]).toEqual([[], [], false]);

  // The change back to the automatic value is recorded every time, even if the value stays the same.
  item.fillColor.editUserValue(undefined);
  expect(item.recorded.map(([, change]) => change)).toEqual([
    { kind: 1009, propertyType: 0, oldValue: 'red', oldIsAuto: false, value: 'red', isAuto: true },
  ]);
  expect(item.told).toEqual(['fillColor']);
});

test('changes of a part are recorded for the item that it belongs to', () => {
  const topic = newItem();
  const font = newItem(topic);
  font.fillColor.editValue('green');
  // The change goes through the font's own recorder, but names the topic as the item.
  expect(font.recorded[0]?.[0]).toBe(topic);
});

test('cells are made when first used, and records take what the user set', () => {
  const item = newItem();
  expect(cellsOf(item)).toEqual([]);
  const id = Guid.create();
  item.styleId.setValue(id);
  // Reading is enough to make a cell, but sets no user value, so `tieWidth` is missing from the
  // record below.
  item.tieWidth.getValue();
  item.fillColor.setValue('green');
  // Compared as sets, so the order in which cells are listed does not matter.
  expect(new Set(cellsOf(item).map((cell) => cell.name))).toEqual(
    new Set(['fillColor', 'tieWidth', 'styleId']),
  );
  expect(userValues(item, FIELDS)).toEqual({ fillColor: 'green', styleId: id });
  expect(cellOf(item, 'refId')).toBe(undefined);

  setUserValues(item, FIELDS, { fillColor: 'blue', refId: id, collapsed: true });
  // `styleId` was left out of the new values and has lost its user value: the record replaces what
  // was set, it does not add to it. `refId` was given, but has no cell to take it.
  expect(userValues(item, FIELDS)).toEqual({ fillColor: 'blue', collapsed: true });
});

test('a field without a number cannot be edited, since undo would not find it', () => {
  const { styleId } = newItem();
  expect(() => styleId.editValue(Guid.create())).toThrow('styleId');
  // The refused edit must leave the cell untouched, so the check has to come before the write.
  expect(styleId.isAutomatic()).toBe(true);
});
