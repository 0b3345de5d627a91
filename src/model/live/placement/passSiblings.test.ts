import { expect, it } from 'vitest';
import { Point } from '../../../foundation/geometry/point.ts';
import { defined } from '../../../foundation/testing/defined.ts';
import { openWithHistory } from '../../../history/testing/openWithHistory.ts';
import { NewTopicKind } from '../../properties/viewEnums.ts';
import { changeText } from '../commands/changeText.ts';
import { createRelationship } from '../commands/createLines.ts';
import { createTopicForUser } from '../commands/createTopics.ts';
import { deleteSelected } from '../commands/deleteSelected.ts';
import { toggleFolded } from '../commands/fold.ts';
import { selectionAdd, selectOnly } from '../selection.ts';
import { typeTopic } from '../testing/commands.ts';
import { coveredTopics } from '../testing/tidiness.ts';
import { branchWithCallouts } from '../walks.ts';
import { passSiblings } from './passSiblings.ts';
import { sortedByHeight } from './siblingOrder.ts';

/** A column that was typed. The second topic is a large branch, and the others too long to stand beside what is below it. */
function open() {
  const opened = openWithHistory('C\n  T');
  const { map, topic } = opened;
  const topics = new Map(
    ['a long one', 'b', 'c long one', 'd long one'].map((text) => [
      text.charAt(0),
      typeTopic(topic('T'), text),
    ]),
  );
  for (const name of ['1', '2', '3', '4', '5']) typeTopic(defined(topics.get('b')), name);
  const order = () =>
    topic('T')
      .children.map(({ text }) => text.getValue().charAt(0))
      .join('');
  const heights = () => topic('T').children.map(({ box }) => Number(box.center.y.toFixed(3)));
  return {
    ...opened,
    order,
    heights,
    middle: () => (Math.min(...heights()) + Math.max(...heights())) / 2,
    select(names: string) {
      selectOnly(map, null);
      for (const name of names) selectionAdd(map, topics.get(name) ?? topic(name));
    },
    named: (name: string) => topics.get(name) ?? topic(name),
  };
}

it.each([
  ['d', 'up', 'abdc'],
  ['c', 'up', 'acbd'],
  ['b', 'down', 'acbd'],
  ['bc', 'up', 'bcad'],
  ['bc', 'down', 'adbc'],
  ['ac', 'down', 'badc'],
  // The first topic has no sibling above it, so only the other one moves.
  ['ac', 'up', 'acbd'],
] as const)('moving %s %s gives the order %s, and the column is as tidy as before', (names, to, after) => {
  const { map, select, order, heights, middle, stack, comeToRest } = open();
  const before = { heights: heights(), middle: middle() };
  select(names);
  expect(passSiblings(map, to)).toBe(true);
  expect(order()).toBe(after);
  expect(heights()).toEqual(heights().toSorted((a, b) => a - b));
  expect(Math.abs(middle() - before.middle)).toBeLessThan(2);
  expect(coveredTopics(map)).toEqual([]);
  stack.undo();
  comeToRest();
  expect([order(), heights()]).toEqual(['abcd', before.heights]);
  stack.redo();
  comeToRest();
  expect(order()).toBe(after);
});

it.each([
  { names: 'b', to: 'down', others: 'ad' },
  { names: 'b', to: 'up', others: 'c', gone: 'd' },
  { names: 'b', to: 'down', others: 'ad', gap: 20 },
  { names: 'ab', to: 'down', others: 'd', gap: 20 },
] as const)(
  'the others stay, also in a column that a user has moved: %o',
  ({ names, to, others, ...more }) => {
    const { map, topic, select, named } = open();
    if (more.gone) {
      select(more.gone);
      deleteSelected(map);
    }
    for (const [row, child] of topic('T').children.entries())
      for (const { box } of branchWithCallouts(child))
        box.setPosition(box.position.plus(new Point(0, 100 + row * (more.gap ?? 0))));
    const heights = () => [...others].map((name) => named(name).box.center.y);
    const before = heights();
    select(names);
    passSiblings(map, to);
    for (const [index, y] of heights().entries()) expect(Math.abs(y - (before[index] ?? 0))).toBeLessThan(10);
  },
);

it.each([1, 2, 3])("short topics take each other's places, also with %i of four above a gap", (above) => {
  const { map, topic } = openWithHistory('C\n  T');
  const topics = [...'abcd'].map((name) => typeTopic(topic('T'), name));
  for (const { box } of topics.slice(above)) box.setPosition(box.position.plus(new Point(0, 100)));
  const heights = () => topic('T').children.map(({ box }) => box.center.y);
  const before = heights();
  for (const each of topics)
    for (const to of ['up', 'down'] as const) {
      selectOnly(map, each);
      passSiblings(map, to);
      expect(heights()).toEqual(before);
    }
});

it('subtopics are listed as they stand when one also has to go past a topic that was beside the next', () => {
  const { map, topic } = openWithHistory('C\n  T');
  const tall = 'three\n\nlines';
  const [first, , beside] = ['a long text', tall, tall].map((text) => typeTopic(topic('T'), text));
  const { box } = defined(beside);
  box.setPosition(box.position.plus(new Point(80, -60)));
  selectOnly(map, defined(first));
  passSiblings(map, 'down');
  const { children } = topic('T');
  expect(sortedByHeight(children).map((each) => children.indexOf(each))).toEqual([0, 1, 2]);
});

it('short topics keep their distances when a branch passes them', () => {
  const { map, topic } = openWithHistory('C\n  T');
  const T = topic('T');
  const [a = T, , , d = T] = ['a', 'b', 'c', 'd'].map((text) => typeTopic(T, text));
  for (const text of ['1', '2', '3']) typeTopic(a, text);
  for (const text of ['4', '5']) typeTopic(d, text);
  selectOnly(map, d);
  for (let press = 0; press < 3; press++) {
    passSiblings(map, 'up');
    const heights = T.children.map(({ box }) => box.center.y);
    const spacings = heights.slice(1).map((height, index) => height - (heights[index] ?? 0));
    expect(Math.min(...spacings), String(spacings)).toBeGreaterThan(38);
  }
});

it('after a move up and down again, everything stands where it did', () => {
  const { map, topic, select, order } = open();
  // A neighbour of the whole branch, too, which makes room when the large one comes to its edge.
  changeText(typeTopic(topic('C'), ''), 'next');
  const heights = () => map.topics.map(({ box }) => box.center.y);
  for (const name of ['b', 'c']) {
    select(name);
    const before = heights();
    for (const to of ['up', 'down', 'down', 'up'] as const) passSiblings(map, to);
    expect(order()).toBe('abcd');
    for (const [index, height] of heights().entries())
      expect(height - (before[index] ?? 0)).toBeCloseTo(0, 0);
  }
});

it('a topic passes the next one that is seen, also in a map that lists its subtopics in another order', () => {
  const { map, topic } = openWithHistory('C\n  T\n    c\n    b\n    a');
  for (const [row, name] of [...'abc'].entries()) topic(name).box.setCenter(new Point(400, 40 * row));
  selectOnly(map, topic('a'));
  passSiblings(map, 'down');
  expect(sortedByHeight(topic('T').children)).toEqual([...'bac'].map(topic));
});

it('a topic without a sibling to pass stays where it is', () => {
  const { map, select, order, named } = open();
  for (const [names, to] of [
    ['a', 'up'],
    ['ab', 'up'],
    ['d', 'down'],
    ['C', 'up'],
    ['abcd', 'up'],
  ] as const) {
    select(names);
    expect(passSiblings(map, to)).toBe(false);
  }
  // Topics that are side by side can't pass each other.
  named('d').box.setCenter(named('a').box.center.plus(new Point(300, 3)));
  select('a');
  expect([passSiblings(map, 'up'), order()]).toEqual([false, 'abcd']);
});

it.each([
  ['up', ['b', 'a']],
  ['down', ['d', 'b']],
] as const)('a topic with a sibling beside it passes the next one %s', (to, after) => {
  const { map, select, named } = open();
  named('c').box.setCenter(named('b').box.center.plus(new Point(400, 0)));
  select('b');
  expect(passSiblings(map, to)).toBe(true);
  const [upper, lower] = after.map((name) => named(name).box.rect);
  expect(upper?.bottom).toBeLessThan(lower?.top ?? 0);
  expect(coveredTopics(map)).toEqual([]);
});

it('topics that lie on each other are separated when one passes the other, and hidden subtopics move along', () => {
  const { map, select, order, named } = open();
  toggleFolded(named('b'));
  const hidden = named('b').children[0]?.box;
  const offset = () => hidden?.center.minus(named('b').box.center).toString();
  const before = offset();
  named('d').box.setCenter(named('c').box.center);
  select('d');
  passSiblings(map, 'up');
  expect([order(), coveredTopics(map)]).toEqual(['abdc', []]);
  select('b');
  passSiblings(map, 'down');
  expect([order(), offset()]).toEqual(['adbc', before]);
});

it('the callout of a line makes way for the topics that have changed places', () => {
  const { map, topic } = openWithHistory('C\n  T\n    a long text\n    b\n    c');
  selectOnly(map, createRelationship(map, topic('C'), topic('c')));
  const callout = defined(createTopicForUser(map, NewTopicKind.callout));
  const { right, top } = topic('b').box.rect;
  callout.box.setPosition(new Point(right + 12, top));
  selectOnly(map, topic('a long text'));
  passSiblings(map, 'down');
  expect(coveredTopics(map)).toEqual([]);
});

it('the sibling that was passed covers no topic of the next branch', () => {
  const { map, topic } = openWithHistory('C');
  const [above, below] = [typeTopic(topic('C'), 'above'), typeTopic(topic('C'), 'below')];
  typeTopic(above, 'a text that is far longer than the others');
  const [one, other] = [typeTopic(below, 'one'), typeTopic(below, 'other')];
  for (const text of ['1', '2', '3', '4', '5']) typeTopic(other, text);
  selectOnly(map, one);
  passSiblings(map, 'down');
  expect(coveredTopics(map)).toEqual([]);
});

it('a topic that stood beside its sibling covers nothing after it has passed another one', () => {
  const { map, select, order, named, heights } = open();
  named('c').box.setCenter(named('d').box.center.plus(new Point(400, 0)));
  select('c');
  expect(passSiblings(map, 'up')).toBe(true);
  expect([order(), coveredTopics(map)]).toEqual(['acbd', []]);
  expect(heights()).toEqual(heights().toSorted((a, b) => a - b));
});

it.each([
  ['ab3', 'ab', 'down', '3ab'],
  ['3ab', 'ab', 'up', 'ab3'],
  ['a3b', '3b', 'up', '3ba'],
  ['ab3c', '3c', 'up', 'a3cb'],
] as const)(
  'of %s, the selected %s go %s together, past a tall sibling too',
  (names, selected, to, after) => {
    const { map, topic } = openWithHistory('C\n  T');
    const topics = [...names].map((name) => typeTopic(topic('T'), name));
    for (const each of topics) if (each.text.getValue() === '3') changeText(each, '3\n\n\n\n\nlines');
    selectOnly(map, null);
    for (const each of topics) if (selected.includes(each.text.getValue().charAt(0))) selectionAdd(map, each);
    passSiblings(map, to);
    const seen = topic('T').children.toSorted((a, b) => a.box.rect.top - b.box.rect.top);
    expect(seen.map(({ text }) => text.getValue().charAt(0)).join('')).toBe(after);
    expect(topic('T').children).toEqual(seen);
  },
);
