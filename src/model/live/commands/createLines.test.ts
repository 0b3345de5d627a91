/*
 * Checks on a small map that a new line or boundary is recorded complete in one step, and that
 * unsuitable topics give null. Each test opens a map of its own, calls the create function, then
 * compares the returned item with the last step on the stack.
 */
import { expect, test } from 'vitest';
import { shownOf } from '../../../view2d/testing/shownOf.ts';
import { RelationshipShape } from '../../properties/enums.ts';
import { idOf } from '../../records/testing/fullMap.ts';
import type { Relationship } from '../items/relationship.ts';
import { lastStep, select } from '../testing/commands.ts';
import { openTestMap } from '../testing/openTestMap.ts';
import { createBoundary, createRelationship } from './createLines.ts';
import { deleteSelected } from './deleteSelected.ts';

const MAP = 'C\n  A\n    A1\n  B\n  D';

/** Angle in thousandths of a radian, distance. */
const controls = (relationship: Relationship | null) =>
  [1, 2].map((cp) => String(relationship?.bezier.getOffset(cp)));

// Mirrored angles add up to half a turn, 3141: 700 + 2441 for the curve, 2356 + 785 for the loop.
// The loop comes from equal ends, A to A, even though its shape is the straight one.
test.each([
  ['a curve', 'B', RelationshipShape.bezierLineShape, ['700,37', '2441,37'], ['1570,75', '1570,75']],
  ['a straight line', 'B', RelationshipShape.straightLineShape, ['0,75', '3141,75'], ['1570,75', '1570,75']],
  ['a loop', 'A', RelationshipShape.straightLineShape, ['2356,250', '785,250'], ['1570,75', '0,75']],
])('%s is recorded in its final form, and is drawn growing into it', (_, end, shape, final, first) => {
  const { map, topic, frames, stack } = openTestMap(MAP);
  map.nextRelationshipStyle.relationshipShape.setValue(shape);
  const shown = shownOf(map);
  const made = createRelationship(map, topic('A'), topic(end));
  const [kind, values] = lastStep(stack);
  // arrayContaining ignores order and further values, so only the presence of these is checked.
  expect([kind, values]).toEqual([102, expect.arrayContaining([102, idOf('A'), idOf(end), ...final])]);
  expect(controls(made)).toEqual(final);
  // No frame has run yet: the item already holds its final bends while the drawing still starts
  // from the first ones.
  expect(shown(() => controls(made))).toEqual(first);
  frames.run(400);
  expect(shown(() => controls(made))).toEqual(final);
  expect(made?.control1polar.isAutomatic()).toBe(true);
});

test('a boundary goes around siblings only', () => {
  const { map, topic, stack } = openTestMap(MAP);
  expect(createBoundary(map, [topic('A'), topic('A1')])).toBeNull();
  expect(createBoundary(map, [])).toBeNull();
  const made = createBoundary(map, [topic('B'), topic('A')]);
  // The order of the call is kept, B before A, not that of the outline.
  expect(made?.enclosed).toEqual([topic('B'), topic('A')]);
  expect(lastStep(stack)).toEqual([103, [103, `${idOf('B')},${idOf('A')}`]]);
});

test('nothing is drawn to an item that has gone meanwhile', () => {
  const { map, topic } = openTestMap(MAP);
  const held = topic('A');
  select(map, 'A');
  deleteSelected(map);
  expect(createRelationship(map, held, topic('B'))).toBeNull();
  expect(createBoundary(map, [held])).toBeNull();
});
