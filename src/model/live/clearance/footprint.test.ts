import { expect, test } from 'vitest';
import { Point } from '../../../foundation/geometry/point.ts';
import { Rect } from '../../../foundation/geometry/rect.ts';
import { defined } from '../../../foundation/testing/defined.ts';
import { createBoundary } from '../commands/createLines.ts';
import { openTestMap } from '../testing/openTestMap.ts';
import { Branches } from './branches.ts';
import { Change, Footprint } from './footprint.ts';

test('a branch is opened only for what comes near, and then moves as a whole', () => {
  const part = new Rect(0, 100, 50, 20);
  let opened = 0;
  const branch = new Footprint(new Rect(0, 0, 50, 20), Change.none, 12);
  branch.bounds = new Rect(0, 0, 50, 120);
  branch.addParts = () => {
    opened++;
    branch.addPart(new Footprint(part));
  };
  const at = (y: number) => new Footprint(new Rect(10, y, 50, 20), Change.changed, 12);
  expect([branch.collidesWith(at(300)), opened]).toEqual([false, 0]);
  // Between the two boxes.
  expect([branch.collidesWith(at(50)), opened]).toEqual([false, 1]);
  expect([branch.collidesWith(at(110)), opened]).toEqual([true, 1]);
  branch.moveBy(branch.offsetToClear([at(110)], 'down'));
  expect([branch.mainBox.y, part.y]).toEqual([42, 142]);
});

test("a branch that was only tried out at another place is in nobody's way, however near others stand", () => {
  const [branch, below] = [0, 22].map((y) => new Footprint(new Rect(0, y, 50, 20))) as [Footprint, Footprint];
  branch.addPart(new Footprint(new Rect(60, 0, 50, 20)));
  branch.moveBy(new Point(0, -30));
  expect(branch.change).toBe(Change.changed);
  branch.moveBy(new Point(0, 30));
  expect(branch.partsCollideWith(below)).toBe(false);
});

test('for the room that a boundary takes, the branches beside it are not opened', () => {
  const { map, topic } = openTestMap('C\n  A\n    B\n      B1\n        B2\n    D\n      D1\n        D2');
  defined(createBoundary(map, [topic('B')]));
  const branches = new Branches();
  const { bottom } = branches.footprintOf(topic('A')).bounds;
  const known = ['B', 'B1', 'B2', 'D', 'D1', 'D2'].filter((name) => branches.knownFootprintOf(topic(name)));
  expect(known).toEqual(['B', 'B1', 'B2', 'D']);
  expect(bottom).toBe(topic('D2').box.rect.bottom);
});
