import { expect, test } from 'vitest';
import { Point } from '../../../foundation/geometry/point.ts';
import { defined } from '../../../foundation/testing/defined.ts';
import { MoveType, NewTopicKind } from '../../properties/viewEnums.ts';
import { changeText } from '../commands/changeText.ts';
import { createBoundary, createRelationship } from '../commands/createLines.ts';
import { createFloatingTopic, createTopicForUser } from '../commands/createTopics.ts';
import { fontCommands } from '../formats/formats.ts';
import type { Topic } from '../items/topic.ts';
import { selectOnly } from '../selection.ts';
import { typeTopic } from '../testing/commands.ts';
import { fakePorts, openTestMap } from '../testing/openTestMap.ts';
import { mapOf } from '../testing/outline.ts';
import { coveredTopics, crossedTexts } from '../testing/tidiness.ts';
import { moveWithOffsets, offsetsFromRoot } from './moveBranch.ts';

const { child, callout } = NewTopicKind;

const rounded = (distance: number) => Math.round(distance * 10) / 10;

/** The places of new topics from the centre of their parent. Horizontally, those beside it are measured from its edge. */
function placesOn(parent: Topic, kind: NewTopicKind, count: number): string[] {
  selectOnly(parent.map, parent);
  return Array.from({ length: count }, () => {
    const { x, y } = createTopicForUser(parent.map, kind)?.box.center ?? new Point();
    const { rect, center } = parent.box;
    const down = rounded(y - center.y);
    if (x > rect.right) return `right ${rounded(x - rect.right)}, ${down}`;
    return x < rect.left ? `left ${rounded(rect.left - x)}, ${down}` : `${rounded(x - center.x)}, ${down}`;
  });
}

test.each([
  [
    'C',
    child,
    [
      'right 97, -60',
      'right 97, 0',
      'right 97, 60',
      'left 97, -60',
      'left 97, 0',
      'left 97, 60',
      'right 97, 120',
    ],
  ],
  ['F', child, ['right 77.6, -60']],
  ['A', child, ['right 70, 0', 'right 70, 20', 'right 70, 40']],
  ['A', callout, ['5, -60', '5, 60', '33.3, -60']],
])('new topics on %s', (name, kind, places) => {
  const { topic } = openTestMap('C\nF\nG\n  A');
  topic('G').box.setCenter(new Point(0, 0));
  topic('A').box.setCenter(new Point(300, 0));
  // Wider than the row of callouts.
  topic(name).text.setValue('a topic with a long text, to have a wide shape');
  expect(placesOn(topic(name), kind, places.length)).toEqual(places);
});

test.each(['left', 'right'] as const)(
  'callouts of a short topic on the %s reach no further in than that, where the lines to its siblings run',
  (side) => {
    const { map, topic } = openTestMap(mapOf('C\n  A', { mapStyles: fakePorts().ports.styles.startStyle() }));
    topic('A').box.setCenter(new Point(side === 'left' ? -300 : 300, 0));
    placesOn(topic('A'), callout, 3);
    const [inner, outer] = side === 'left' ? (['right', 'left'] as const) : (['left', 'right'] as const);
    const [first, second, third] = topic('A').callouts.map(({ box }) => box.rect);
    for (const each of [first, second]) expect(each?.[inner]).toBeCloseTo(topic('A').box.rect[inner]);
    expect(Math.abs((third?.[inner] ?? 0) - (first?.[outer] ?? 0))).toBeCloseTo(12);
    expect(coveredTopics(map)).toEqual([]);
  },
);

test.each([
  ['to the right of one that runs down', 0, 300, [1, 0]],
  ['to the left of one that runs up', 0, -300, [-1, 0]],
  ['above one that runs to the side', 300, 0, [0, -1]],
])('the callout of a relationship stands on the outer side of its bend: %s', (_, x, y, side) => {
  const { map, topic } = openTestMap(mapOf('C\nF\nG', { mapStyles: fakePorts().ports.styles.startStyle() }));
  topic('F').box.setCenter(new Point(500, 700));
  topic('G').box.setCenter(new Point(500 + x, 700 + y));
  const line = defined(createRelationship(map, topic('F'), topic('G')));
  selectOnly(map, line);
  const { center, rect } = defined(createTopicForUser(map, callout)).box;
  const way = center.minus(line.getPoint50());
  expect([way.x, way.y].map((each) => (Math.abs(each) < 10 ? 0 : Math.sign(each)))).toEqual(side);
  expect(rect.contains(line.getPoint50())).toBe(false);
});

test.each([
  ['', '391,-60'],
  ['460,-60', '391,0'],
  ['391,-30', '208,0'],
  ['391,-30 150,0', '208,-60'],
  ['391,-30 150,-30', '391,60'],
])(
  'a floating topic stays when it gets a subtopic, which goes where no text is in the way: with others at "%s" to %s',
  (others, place) => {
    const obstacles = others.split(' ').map(Point.parse);
    const { map, topic } = openTestMap(`C\n${obstacles.map((_, index) => `A${index}`).join('\n')}\nF`);
    for (const [index, { x, y }] of obstacles.entries())
      topic(`A${index}`).box.setCenter(others ? new Point(x, y) : new Point(900, 0));
    topic('C').box.setCenter(new Point(-900, 0));
    topic('F').box.setCenter(new Point(300, 0));
    selectOnly(map, topic('F'));
    const subtopic = defined(createTopicForUser(map, child));
    expect(String(subtopic.box.center)).toBe(place);
    changeText(subtopic, 'some words');
    expect(topic('F').box.center).toEqual(new Point(300, 0));
    expect([...coveredTopics(map), ...crossedTexts(map)]).toEqual([]);
  },
);

test('the line under a topic goes on straight under its only subtopic, whose text has another size', () => {
  const { map, topic } = openTestMap(mapOf('C\n  A', { mapStyles: fakePorts().ports.styles.startStyle() }));
  let last: Topic | null = topic('A');
  const [first, second] = ['Text', undefined].map((text) => {
    selectOnly(map, last);
    last = createTopicForUser(map, child);
    if (last && text) changeText(last, text);
    return last?.box.rect;
  });
  expect(second?.height).toBeLessThan(first?.height ?? 0);
  expect(second?.bottom).toBeCloseTo(first?.bottom ?? 0);
  selectOnly(map, last);
  fontCommands.changeFontSize(map, 13);
  expect(second?.height).toBeGreaterThan(first?.height ?? 0);
  expect(second?.bottom).toBeCloseTo(first?.bottom ?? 0);
});

test('new topics never cover others', () => {
  const { map, topic } = openTestMap('C');
  selectOnly(map, topic('C'));
  const mains = Array.from({ length: 6 }, () => createTopicForUser(map, child));
  for (const main of mains) {
    selectOnly(map, main);
    for (const kind of [child, child, child, callout]) createTopicForUser(map, kind);
  }
  const rects = map.topics.map(({ box }) => box.rect);
  const covered = rects.filter((rect) => rects.some((other) => other !== rect && other.isIntersecting(rect)));
  expect(covered).toEqual([]);
});

test.each(['right', 'left'])('on the %s, a boundary low in a column has its callout beside it', (side) => {
  const { map, topic } = openTestMap('C\n  A');
  const sign = side === 'left' ? -1 : 1;
  topic('A').box.setCenter(new Point(sign * 200, 0));
  selectOnly(map, topic('A'));
  const column = Array.from({ length: 6 }, () => createTopicForUser(map, child));
  const [first, last] = [defined(column[0]), defined(column.at(-1))];
  const remark = typeTopic(defined(createBoundary(map, [last])), 'borrow boxes', callout);
  const { x, y } = remark.box.center.minus(last.box.center);
  expect([Math.sign(x), Math.abs(x) < 200, Math.abs(y) < 20]).toEqual([sign, true, true]);
  const above = typeTopic(defined(createBoundary(map, [first])), 'plans', callout);
  expect(above.box.rect.bottom).toBeLessThan(first.box.rect.top);
});

test('a new main topic stands beside the central one, also when the others are far above', () => {
  const { topic } = openTestMap('C\n  A');
  topic('C').box.setCenter(new Point());
  topic('A').box.setCenter(new Point(300, -400));
  expect(typeTopic(topic('C'), 'new').box.center.y).toBe(0);
});

test('a floating topic without a place of its own goes to a free one on the screen, if that is soon found', () => {
  const { map, topic, fakeViewport } = openTestMap('C');
  const taken = topic('C').box.center;
  const points = [taken, taken, new Point(300, 200)];
  fakeViewport.randomVisiblePoint = () => points.shift() ?? taken;
  expect(createFloatingTopic(map).box.center).toEqual(new Point(300, 200));
  expect(createFloatingTopic(map).isFloating).toBe(true);
});

test('subtopics go on to the left of a topic that stands left of its parent', () => {
  const { topic } = openTestMap('C\n  A');
  topic('A').box.setCenter(new Point(-400, 0));
  expect(placesOn(topic('A'), child, 1)).toEqual(['left 70, 0']);
});

test.each([
  [MoveType.branchWithCallouts, 'A A1 K K1'],
  [MoveType.topicOnly, 'A'],
  [MoveType.topicWithCallouts, 'A K'],
  [MoveType.branchOnly, 'A A1'],
])('a move of type %i takes %s along', (type, moving) => {
  const { map, topic } = openTestMap('C\n  A\n    A1\n    (K)\n      K1');
  const before = new Map(map.topics.map((each) => [each, each.box.center]));
  const to = topic('A').box.center.plus(new Point(30, -20));
  moveWithOffsets(topic('A'), to, type, offsetsFromRoot(topic('A')));
  const moved = map.topics.filter((each) => !each.box.center.equals(before.get(each) ?? to));
  expect(moved.map((each) => each.text.getValue()).join(' ')).toBe(moving);
  for (const each of moved) expect(each.box.center.minus(before.get(each) ?? to)).toEqual(new Point(30, -20));
});
