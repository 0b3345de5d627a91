import { expect, test } from 'vitest';
import { RAINBOW } from '../../../foundation/colors/colors.ts';
import { Point } from '../../../foundation/geometry/point.ts';
import { Guid } from '../../../foundation/guid.ts';
import { shownOf } from '../../../view2d/testing/shownOf.ts';
import { NewTopicKind } from '../../properties/viewEnums.ts';
import { mapSchema } from '../../records/mapDocument.ts';
import { newRecord } from '../../records/schema.ts';
import { idOf } from '../../records/testing/fullMap.ts';
import type { Topic } from '../items/topic.ts';
import { boxWithImage } from '../measures/boxWithImage.ts';
import { mapRecord } from '../storage/saveMap.ts';
import { lastStep, select, typeTopic } from '../testing/commands.ts';
import { openTestMap } from '../testing/openTestMap.ts';
import { mapOf } from '../testing/outline.ts';
import { coveredTopics } from '../testing/tidiness.ts';
import { changeText } from './changeText.ts';
import { createBoundary } from './createLines.ts';
import { createCentralTopic, createFloatingNear, createTopicForUser } from './createTopics.ts';
import { toggleFolded } from './fold.ts';

const { sibling, child, callout } = NewTopicKind;

test.each([
  ['a subtopic', 'A', child, 'A', 2, 2],
  ['a sibling', 'A', sibling, 'C', 2, 1],
  ['a callout', 'A', callout, 'A', 3, 3],
  ['the sibling of the central topic is a subtopic', 'C', sibling, 'C', 2, 1],
  ['the sibling of a callout is another one', 'K', sibling, 'A', 3, 1],
  ['a callout has subtopics', 'K', child, 'K', 2, 2],
  ['floating topics have floating siblings', 'F', sibling, null, 4, 0],
])('%s', (_, selected, kind, parent, type, recordedKind) => {
  const { map, topic, stack } = openTestMap('C\n  A\n    A1\n    (K)\nF');
  select(map, selected);
  const made = createTopicForUser(map, kind, new Point(500, 400));
  expect(made?.parent ?? null).toBe(parent && topic(parent));
  if (parent) expect(made?.box.center).toEqual(new Point(500, 400));
  expect(lastStep(stack)).toEqual([
    101,
    [
      101,
      parent ? idOf(parent) : Guid.empty,
      String(type),
      String(recordedKind),
      made?.box.position.toString(),
    ],
  ]);
  expect(map.selectedItems).toEqual([topic(selected)]);
});

test('floating topics that are written one after the other stand in one column, below the branch of the first', () => {
  const { map, topic } = openTestMap('C\nF\n  F1\n  F2');
  const list = [topic('F')];
  const write = (above: Topic | undefined, text: string) =>
    list.push(typeTopic(above ?? topic('F'), text, sibling));
  for (const text of ['one', 'a much longer idea', 'two', 'three']) write(list.at(-1), text);
  const expectColumn = () => {
    for (const [index, { box }] of list.slice(1).entries()) {
      const above = list[index]?.box;
      expect(box.rect.left).toBe(above?.rect.left);
      const gap = box.rect.top - (above?.branchArea(boxWithImage).bottom ?? 0);
      expect([gap > 0, gap < 30]).toEqual([true, true]);
    }
  };
  expectColumn();
  // Those below make room, and come back up when it is free again.
  write(list[1], 'one more');
  list.splice(2, 0, ...list.splice(-1));
  expectColumn();
  const places = () => list.map(({ box }) => String(box.position));
  const before = places();
  const [, one] = list;
  if (one) changeText(one, 'a text of several lines '.repeat(9));
  expectColumn();
  expect(coveredTopics(map)).toEqual([]);
  if (one) changeText(one, 'one');
  expect(places()).toEqual(before);
  expectColumn();
});

test('a double click writes a topic right there, and those below make room if it would cover them', () => {
  const { map, topic } = openTestMap('C\nF\nG\nH');
  const { height } = topic('F').box.rect;
  for (const [index, name] of ['F', 'G', 'H'].entries())
    topic(name).box.setPosition(new Point(600, 200 + (height + 8) * index));
  const places = () => ['F', 'G', 'H'].map((name) => String(topic(name).box.position));
  const before = places();
  const free = new Point(600, 200 - height);
  expect(createFloatingNear(map, free).box.center).toEqual(free);
  expect(places()).toEqual(before);
  const between = topic('F').box.rect.bottomLeft.plus(new Point(20, 4));
  const { box } = createFloatingNear(map, between);
  expect(box.center.distanceTo(between)).toBeLessThan(height);
  expect(box.rect.top).toBeLessThan(topic('G').box.rect.top);
  expect(places()[0]).toBe(before[0]);
  expect(coveredTopics(map)).toEqual([]);
});

test('a topic that a double click has put into a narrow place stays there when it gets its text', () => {
  const { map, topic } = openTestMap('C\n  A\n  B\nF');
  const places = { C: [0, 230], A: [200, 200], B: [200, 260], F: [266, 225] };
  for (const [name, [x, y]] of Object.entries(places)) topic(name).box.setPosition(new Point(x, y));
  const made = createFloatingNear(map, new Point(220, 268));
  const { position } = made.box;
  changeText(made, 'ab');
  expect(made.box.position.distanceTo(position)).toBeLessThan(20);
  expect(coveredTopics(map)).toEqual([]);
});

test('floating topics make room for details and for the branches of the central topic in their order', () => {
  const { map, topic } = openTestMap('C\nF');
  topic('F').box.setPosition(new Point(140, -150));
  const list = [topic('F')];
  for (const text of ['two', 'three', 'four', 'five', 'six'])
    list.push(typeTopic(list.at(-1) ?? topic('F'), text, sibling));
  const { right } = topic('F').box.rect;
  // Those below make room for details, which stay on one side.
  const details = ['a', 'b', 'c'].map((text) => typeTopic(topic('F'), text, child));
  expect(details.every(({ box }) => box.rect.left > right)).toBe(true);
  for (const text of ['a long main topic', 'another long one']) typeTopic(topic('C'), text, child);
  expect(list.toSorted((one, other) => one.box.rect.top - other.box.rect.top)).toEqual(list);
  expect(coveredTopics(map)).toEqual([]);
});

test('floating topics come back when the branch for which they have made room is short again', () => {
  const { map, topic } = openTestMap('C\nF');
  topic('F').box.setPosition(new Point(240, -150));
  const list = [topic('F')];
  for (const text of ['two', 'three', 'four', 'five', 'six'])
    list.push(typeTopic(list.at(-1) ?? topic('F'), text, sibling));
  const main = typeTopic(topic('C'), 'main', child);
  const places = () => list.map(({ box }) => String(box.position));
  const before = places();
  changeText(main, 'a main topic with a long text');
  expect(places()).not.toEqual(before);
  expect(coveredTopics(map)).toEqual([]);
  changeText(main, 'main');
  expect(places()).toEqual(before);
});

test.each([
  ['a text that reaches to the detail', 'new'],
  ['first', 'new text that reaches to the detail'],
])(
  'Enter on a floating topic writes the next one right below, also above one whose details stand higher: "%s", "%s"',
  (first, text) => {
    const { map, topic } = openTestMap('C\nF');
    topic('F').box.setPosition(new Point(600, 200));
    changeText(topic('F'), first);
    const list = [topic('F')];
    for (const name of ['heading', 'two', 'three', 'four'])
      list.push(typeTopic(list.at(-1) ?? topic('F'), name, sibling));
    if (list[1]) typeTopic(list[1], 'detail', child);
    list.splice(1, 0, typeTopic(topic('F'), text, sibling));
    const column = list.map(({ box }) => box.rect);
    expect(column.map(({ left }) => left)).toEqual(list.map(() => 600));
    expect(column.toSorted((one, other) => one.top - other.top)).toEqual(column);
    expect(coveredTopics(map)).toEqual([]);
  },
);

test('a column of floating topics keeps its order when one of them grows, also if it leans', () => {
  const { map, topic } = openTestMap('C\nF\nG\nH\nI');
  const list = ['F', 'G', 'H', 'I'].map(topic);
  for (const [index, { box }] of list.entries())
    box.setPosition(new Point(600 - 50 * index, 200 + 45 * index));
  const lefts = () => list.map(({ box }) => box.rect.left);
  for (const each of list) changeText(each, 'a text that reaches to the others');
  const before = lefts();
  changeText(topic('F'), 'a text\nof\nfour\nlines');
  expect(lefts()).toEqual(before);
  expect(list.toSorted((one, other) => one.box.rect.top - other.box.rect.top)).toEqual(list);
  expect(coveredTopics(map)).toEqual([]);
});

test('a floating topic that is written below another one stays there, and what its text reaches goes aside in its row', () => {
  const { map, topic } = openTestMap('C\nF\nG');
  const [above, beside] = [topic('F'), topic('G')];
  changeText(above, 'some quite long idea');
  above.box.setPosition(new Point(0, 300));
  beside.box.setPosition(new Point(above.box.rect.width - 60, 340));
  const { position } = beside.box;
  const { rect } = typeTopic(above, 'another long idea', sibling).box;
  expect(rect.left).toBe(0);
  expect(rect.top - above.box.rect.bottom).toBeLessThan(30);
  expect(beside.box.position.y).toBe(position.y);
  expect(coveredTopics(map)).toEqual([]);
});

test('lines and boundaries get callouts, whatever is asked for', () => {
  const { map, topic } = openTestMap('C\n  A');
  const boundary = createBoundary(map, [topic('A')]);
  if (boundary) select(map, boundary);
  for (const kind of [sibling, child, callout]) expect(createTopicForUser(map, kind)?.isCallout).toBe(true);
  expect(boundary?.callouts).toHaveLength(3);
  select(map);
  expect(createTopicForUser(map, child)).toBeNull();
});

test('each of several selected topics gets its own, in one step', () => {
  const { map, topic, frames, stack } = openTestMap('C\n  A\n    A1\n  B');
  toggleFolded(topic('A'));
  frames.run(400);
  select(map, 'A', 'B');
  const last = createTopicForUser(map, child);
  expect(last?.parent).toBe(topic('B'));
  expect(lastStep(stack)).toEqual([
    104,
    [1002, 'true', 'false'],
    [101, idOf('A'), '2', '2', expect.any(String)],
    [101, idOf('B'), '2', '2', expect.any(String)],
    // What was below makes room.
    [195, expect.any(String), '0', expect.any(String)],
  ]);
  expect(map.topics.every((shown) => shown.isVisible)).toBe(true);
});

test('a subtopic opens its folded parent and comes into view with all that was hidden', () => {
  const { map, topic, frames, stack } = openTestMap('C\n  A\n    A1\n      A2');
  toggleFolded(topic('A'));
  select(map, 'A');
  const shownNow = shownOf(map);
  const made = createTopicForUser(map, child);
  expect(lastStep(stack)).toEqual([
    101,
    [101, idOf('A'), '2', '2', expect.any(String)],
    [1002, 'true', 'false'],
    // The new one makes room for the branch that was unfolded.
    [195, expect.any(String), '0', expect.any(String)],
  ]);
  frames.run(100);
  const shown = [made, topic('A1'), topic('A2')];
  expect(shown.map((item) => item?.isVisible)).toEqual([true, true, true]);
  const opacities = () => shownNow(() => shown.map((item) => item?.opacities[0]));
  for (const opacity of opacities()) expect(opacity).toBeLessThan(1);
  frames.run(300);
  expect(opacities()).toEqual([null, null, null]);
});

test('on a rainbow map each main topic takes a colour, its subtopics show it', () => {
  const rainbow = newRecord(mapSchema, { ...mapOf('C'), hasRainbowStyle: true });
  const { map, stack } = openTestMap(rainbow);
  select(map, 'C');
  const main = createTopicForUser(map, child);
  const color = main?.lineColor.getValue();
  expect(lastStep(stack)[2]).toEqual([1006, expect.anything(), color]);
  if (main) select(map, main);
  createTopicForUser(map, child);
  expect(lastStep(stack)).toHaveLength(2);
});

test('a new main topic takes a colour that no other has, whoever has made those', () => {
  const { map, topic } = openTestMap(
    newRecord(mapSchema, { ...mapOf('C\n  A\n  B'), hasRainbowStyle: true }),
  );
  topic('A').lineColor.setValue(RAINBOW[4]);
  topic('B').lineColor.setValue(RAINBOW[7]);
  select(map, 'C');
  for (let made = 0; made < 8; made++) createTopicForUser(map, child);
  const colors = map.central?.children.map(({ lineColor }) => lineColor.getValue());
  expect(new Set(colors).size).toBe(10);
});

test('a map that was stored without a central topic gets one, and keeps it', () => {
  const { map } = openTestMap(newRecord(mapSchema, { hasCentral: false }));
  const central = createCentralTopic(map, new Point(10, 20));
  expect(map.central).toBe(central);
  expect(central.box.center).toEqual(new Point(10, 20));
  expect(openTestMap(mapRecord(map)).map.central?.id).toBe(central.id);
});
