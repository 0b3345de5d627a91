import { expect, test } from 'vitest';
import { Point } from '../../foundation/geometry/point.ts';
import { defined } from '../../foundation/testing/defined.ts';
import { createHands } from '../../interaction/machine/testing/hands.ts';
import { SPACING } from '../../model/live/clearance/column.ts';
import type { Topic } from '../../model/live/items/topic.ts';
import { passSiblings } from '../../model/live/placement/passSiblings.ts';
import { sortedByHeight } from '../../model/live/placement/siblingOrder.ts';
import { select, typeTopic } from '../../model/live/testing/commands.ts';
import { mapOf } from '../../model/live/testing/outline.ts';
import { Party } from '../testing/party.ts';

/** Two people with the same map, whose topics have been typed there, so that they stand in columns. */
function openTyped(outline: Readonly<Record<string, readonly string[]>>) {
  const hands = createHands({}, mapOf('C'));
  const party = new Party(mapOf('C'), hands);
  const [dan, cleo] = [defined(party.guests[0]), party.join()];
  const topics = new Map([['C', hands.topic('C')]]);
  const on = (name: string): Topic => defined(topics.get(name), name);
  for (const [parent, names] of Object.entries(outline))
    for (const name of names) topics.set(name, typeTopic(on(parent), name));
  party.settle();
  /** Dan drags topics, the first by its middle, while Cleo moves another one past its siblings. */
  const drag = (
    names: readonly string[],
    goal: Point,
    passing: string,
    direction: 'up' | 'down',
    rows: number,
  ) => {
    const [first] = names.map(on);
    const start: Point = defined(first).box.center;
    select(hands.map, ...names.map(on));
    if (names.length > 1) hands.machine.go('DragSelectionState', defined(first), start);
    else hands.machine.go('DragTopicState', defined(first), start, 0, hands.keys);
    hands.gesture('drag', goal.x, goal.y);
    dan.isDragging = true;
    select(cleo.map, defined(cleo.map.getTopic(on(passing).id)));
    for (let row = 0; row < rows; row++) passSiblings(cleo.map, direction);
    for (const guest of [cleo, dan]) guest.comeBack();
    dan.isDragging = false;
    hands.gesture('dragend', goal.x, goal.y);
    if (hands.map.overlays.reParentMenu) hands.gesture('tap', goal.x, goal.y);
    party.settle();
  };
  /** As Cleo sees them. */
  const centerOf = (name: string): Point => defined(cleo.map.getTopic(on(name).id)).box.center;
  const column = (name: string) => sortedByHeight(defined(cleo.map.getTopic(on(name).id)).children);
  return { on, drag, centerOf, column };
}

const NAMES = ['a', 'b', 'c', 'd', 'e'];

test.each([
  {
    title: 'one that comes to the row where it stood before',
    names: ['b'],
    goal: 'c',
    passing: 'a',
    expected: 'cbdae',
  },
  {
    title: 'several, which stay together',
    names: ['c', 'a', 'e'],
    goal: 'd',
    passing: 'b',
    expected: 'dbace',
  },
])('others sort a column while somebody drags $title', ({ names, goal, passing, expected }) => {
  const { on, drag, column } = openTyped({ C: ['Day'], Day: NAMES });
  drag(names, on(goal).box.center.plus(new Point(0, 18)), passing, 'down', 3);
  expect(
    column('Day')
      .map(({ text }) => text.getValue())
      .join(''),
  ).toBe(expected);
  const heights = column('Day').map(({ box }) => Math.round(box.center.y));
  expect(heights).toEqual(heights.map((_, row) => (heights[0] ?? 0) + row * SPACING.sub));
});

test('subtopics come along to the other side of the central topic, also below it, while others sort the main topics', () => {
  const { on, drag, centerOf } = openTyped({ C: ['A', 'B', 'D'], A: ['A1', 'A2'] });
  drag(['A'], on('C').box.center.plus(new Point(-4, 160)), 'B', 'down', 1);
  expect(centerOf('D').y).toBeLessThan(centerOf('B').y);
  expect(centerOf('A1').x).toBeLessThan(centerOf('A').x);
});

test('a main topic that is dropped among the subtopics of another one gets room there, while others sort the main topics', () => {
  const { on, drag, column } = openTyped({
    C: ['A', 'B', 'D', 'E', 'F'],
    A: ['A1', 'A2'],
    B: ['B1'],
    E: ['E1', 'E2', 'E3', 'E4'],
    E1: ['x', 'y'],
    F: ['F1', 'F2', 'F3'],
  });
  drag(['D'], on('E3').box.center, 'A', 'down', 2);
  expect(column('F').map(({ text }) => text.getValue())).toEqual(['F1', 'F2', 'F3']);
});

test('subtopics of selected topics stay behind, while others sort the main topics', () => {
  const { on, drag, centerOf } = openTyped({
    C: ['A', 'B', 'D'],
    A: ['a', 'b', 'c', 'd', 'e'],
    e: ['e1', 'e2'],
    B: ['B1', 'B2'],
    D: ['D1'],
  });
  const { x }: Point = on('e1').box.center;
  drag(['c', 'e', 'd'], on('C').box.center, 'D', 'up', 1);
  expect(centerOf('e1').x).toBeCloseTo(x, 0);
});
