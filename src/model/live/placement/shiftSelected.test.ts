import { expect, test } from 'vitest';
import { Point } from '../../../foundation/geometry/point.ts';
import { openWithHistory } from '../../../history/testing/openWithHistory.ts';
import { selectionAdd, selectOnly } from '../selection.ts';
import { shiftSelected } from './shiftSelected.ts';

test('keys move a topic with its branch, several ones alone, and undo finds back', () => {
  const { map, topic, stack, comeToRest } = openWithHistory('C\n  A\n    A1\n  B');
  const places = () => ['A', 'A1', 'B'].map((name) => topic(name).box.center);
  const waysFrom = (before: readonly Point[]) =>
    places().map((place, i) => String(place.minus(before[i] ?? place)));
  const before = places();
  selectOnly(map, topic('A'));
  shiftSelected(map, new Point(0, -200));
  comeToRest();
  expect(waysFrom(before)).toEqual(['0,-200', '0,-200', '0,0']);
  stack.undo();
  comeToRest();
  expect(waysFrom(before)).toEqual(['0,0', '0,0', '0,0']);
  selectionAdd(map, topic('B'));
  shiftSelected(map, new Point(0, -200));
  expect(waysFrom(before)).toEqual(['0,-200', '0,0', '0,-200']);
});
