/*
 * Checks keyboard moves on a small map by comparing the centres of three topics with those read at
 * the start. One map serves the whole test, and undo brings it back between the cases, so their
 * order matters.
 */
import { expect, test } from 'vitest';
import { Point } from '../../../foundation/geometry/point.ts';
import { openWithHistory } from '../../../history/testing/openWithHistory.ts';
import { toggleFolded } from '../commands/fold.ts';
import { selectionAdd, selectOnly } from '../selection.ts';
import { shiftSelected } from './shiftSelected.ts';

test('keys move a single topic with its branch, but several topics only with what they hide, and undo moves them back; their siblings are listed as they stand', () => {
  const { map, topic, stack, comeToRest } = openWithHistory('C\n  A\n    A1\n  B');
  const places = () => ['A', 'A1', 'B'].map((name) => topic(name).box.center);
  const offsetsFrom = (before: readonly Point[]) =>
    places().map((place, i) => String(place.minus(before[i] ?? place)));
  const before = places();
  selectOnly(map, topic('A'));
  shiftSelected(map, new Point(0, -200));
  comeToRest();
  expect(offsetsFrom(before)).toEqual(['0,-200', '0,-200', '0,0']);
  stack.undo();
  comeToRest();
  expect(offsetsFrom(before)).toEqual(['0,0', '0,0', '0,0']);
  selectionAdd(map, topic('B'));
  shiftSelected(map, new Point(0, -200));
  expect(offsetsFrom(before)).toEqual(['0,-200', '0,0', '0,-200']);
  stack.undo();
  // A1 is now selected as well and moves by itself: -200 like the others, not -400.
  selectionAdd(map, topic('A1'));
  shiftSelected(map, new Point(0, -200));
  expect(offsetsFrom(before)).toEqual(['0,-200', '0,-200', '0,-200']);
  stack.undo();
  // With A folded, A1 is hidden and goes along with it, again by -200 and not twice.
  toggleFolded(topic('A'));
  comeToRest();
  shiftSelected(map, new Point(0, -200));
  expect(offsetsFrom(before)).toEqual(['0,-200', '0,-200', '0,-200']);
  // B alone goes up another 300, which takes it past A, so the list of children changes too.
  selectOnly(map, topic('B'));
  shiftSelected(map, new Point(0, -300));
  expect(topic('C').children).toEqual([topic('B'), topic('A')]);
});
