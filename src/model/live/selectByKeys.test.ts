/*
 * Tests how keys move the selection between topics and lines, and how Shift extends it. Centres
 * are set by hand in most tests, since the choice of a neighbour depends on where topics stand.
 * The selection lives in the map, so each press goes on from the result of the one before, unless
 * a test selects anew.
 */
import { expect, test } from 'vitest';
import { Point } from '../../foundation/geometry/point.ts';
import { createBoundary, createRelationship } from './commands/createLines.ts';
import { deleteSelected } from './commands/deleteSelected.ts';
import { Relationship } from './items/relationship.ts';
import { extendSelection, MoveDirection, selectLine, selectNeighbour } from './selectByKeys.ts';
import { selectOnly } from './selection.ts';
import { openTestMap } from './testing/openTestMap.ts';

test('arrow keys go to the nearest topic beyond the edge', () => {
  const { map, topic, ui } = openTestMap('C\n  A\n  B');
  const [C, A, B] = [topic('C'), topic('A'), topic('B')];
  const { right, bottom } = C.box.rect;
  // Seen from the middle of C's right edge, A is 100 away and B about 92 (60 across, 70 up). So B
  // is the nearer one, although A lies straight ahead.
  A.box.setCenter(new Point(right + 100, C.box.center.y));
  B.box.setCenter(new Point(right + 60, C.box.center.y - 70));
  // Selects the start anew for each press, so the expectations below don't build on one another.
  const moveFrom = (start: typeof C | Relationship, direction: MoveDirection) => {
    selectOnly(map, start);
    selectNeighbour(map, direction);
    return map.lastSelectedTopic;
  };
  expect(moveFrom(C, MoveDirection.right)).toBe(B);
  // A topic whose centre is exactly in line with the right edge counts as right of it.
  B.box.setCenter(new Point(right, bottom + 10));
  expect(moveFrom(C, MoveDirection.right)).toBe(B);
  expect(moveFrom(C, MoveDirection.down)).toBe(B);
  // Set to zero here so that earlier presses don't count. The two notices come from selecting C
  // and pressing left together, though C stays selected.
  ui.selectionNotices = 0;
  expect(moveFrom(C, MoveDirection.left)).toBe(C);
  expect(ui.selectionNotices).toBe(2);
  // The cast lets a bare number pass as a direction; the selection has to stay on C.
  expect(moveFrom(C, 5 as number)).toBe(C);
  // From a relationship, the first press only selects the central topic.
  expect(moveFrom(new Relationship(map, A, B), MoveDirection.right)).toBe(C);
});

test('after a deletion, arrow keys go on from the topic that took the place', () => {
  const { map, topic } = openTestMap('C\n  A\n  B\n  D\n  E');
  const { x, y } = topic('C').box.center;
  // The name is split into letters, which puts A, B, D and E at 100, 200, 300 and 400 below C.
  for (const [row, name] of [...'ABDE'].entries())
    topic(name).box.setCenter(new Point(x, y + 100 + 100 * row));
  selectOnly(map, topic('B'));
  deleteSelected(map);
  selectNeighbour(map, MoveDirection.down);
  // Arriving at E shows that the step began at D, the next one below the deleted B. From A it
  // would have led to D.
  expect(map.lastSelectedTopic).toBe(topic('E'));
});

test('Shift with arrows takes topics into the selection, and lets go of them on the way back', () => {
  const { map, topic } = openTestMap('C\n  A\n  B');
  const { x, y } = topic('C').box.center;
  topic('A').box.setCenter(new Point(x, y + 100));
  topic('B').box.setCenter(new Point(x, y + 200));
  selectOnly(map, topic('C'));
  const selectedAfter = (direction: MoveDirection) => {
    extendSelection(map, direction);
    return map.selectedTopics.map(({ text }) => text.getValue()).join('');
  };
  const { down, up } = MoveDirection;
  // The order matters, as the four presses share one selection: it grows to C, A, B and then
  // shrinks from its end.
  expect([down, down, up, up].map(selectedAfter)).toEqual(['CA', 'CAB', 'CA', 'C']);
});

test('Shift with arrows leaves out no short text between long ones', () => {
  const { map, topic } = openTestMap('C\n  A\n  ok\n  B');
  const { x, y } = topic('C').box.center;
  topic('A').box.setCenter(new Point(x + 300, y));
  // Its centre is 100 further left than those of A and B, but halfway between them in height.
  // Going up from B must not jump over it to A.
  topic('ok').box.setCenter(new Point(x + 200, y + 40));
  topic('B').box.setCenter(new Point(x + 300, y + 80));
  selectOnly(map, topic('B'));
  extendSelection(map, MoveDirection.up);
  extendSelection(map, MoveDirection.up);
  expect(map.selectedTopics.map(({ text }) => text.getValue())).toEqual(['B', 'ok', 'A']);
});

test('keys go round all relationships and boundaries, from those of the selected topic on', () => {
  const { map, topic } = openTestMap('C\n  A\n  B');
  const [first, second] = [
    createRelationship(map, topic('C'), topic('A')),
    createRelationship(map, topic('A'), topic('B')),
  ];
  const boundary = createBoundary(map, [topic('A')]);
  // B is an end of `second` alone, so the round begins there and not at `first`.
  selectOnly(map, topic('B'));
  // The calls run from left to right, each from the line selected before. After the boundary the
  // round starts over at `first`, and -1 leads back across that seam.
  expect([selectLine(map, 1), selectLine(map, 1), selectLine(map, 1), selectLine(map, -1)]).toEqual([
    second,
    boundary,
    first,
    boundary,
  ]);
});
