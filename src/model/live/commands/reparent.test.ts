import { expect, test } from 'vitest';
import { Point } from '../../../foundation/geometry/point.ts';
import { Guid } from '../../../foundation/guid.ts';
import { shownOf } from '../../../view2d/testing/shownOf.ts';
import { mapSchema } from '../../records/mapDocument.ts';
import { newRecord } from '../../records/schema.ts';
import { idOf } from '../../records/testing/fullMap.ts';
import type { MapItem } from '../item.ts';
import { offsetsFromRoot } from '../placement/moveBranch.ts';
import { lastStep, select } from '../testing/commands.ts';
import { openTestMap } from '../testing/openTestMap.ts';
import { mapOf } from '../testing/outline.ts';
import { createBoundary, createRelationship } from './createLines.ts';
import { createFloatingTopic, createTopicForUser } from './createTopics.ts';
import { toggleFolded } from './fold.ts';
import { canHangOn, detachSelectedTopics, reparentDragged, reparentInPlace } from './reparent.ts';

const MAP = 'C\n  A\n    A1\n      A2\n    (K)\n  B\n  D\nF';

test('detached topics float where they were, out of the boundaries that they shared', () => {
  const { map, topic, frames, stack } = openTestMap(MAP);
  const shared = [
    [topic('A'), topic('B')],
    [topic('A'), topic('D')],
  ].map((topics) => createBoundary(map, topics));
  const place = topic('A').box.center;
  select(map, 'A', 'K');
  const shown = shownOf(map);
  detachSelectedTopics(map);
  expect(shown(() => topic('A').parent)).toBe(topic('C'));
  frames.run(400);
  expect(shown(() => topic('A').parent)).toBe(null);
  expect(map.floats).toEqual([topic('F'), topic('A'), topic('K')]);
  expect(topic('A').box.center).toEqual(place);
  expect(shared.map((boundary) => boundary?.enclosed)).toEqual([[topic('B')], [topic('D')]]);
  expect(lastStep(stack)).toEqual([
    193,
    [187, `${idOf('A')},${idOf('B')}`, idOf('B')],
    [187, `${idOf('A')},${idOf('D')}`, idOf('D')],
    [193, idOf('C'), '2', '4', Guid.empty],
    [193, idOf('A'), '3', '4', Guid.empty],
  ]);
});

test('a hidden topic becomes visible when it is detached', () => {
  const { map, topic } = openTestMap(MAP);
  select(map, 'A1');
  toggleFolded(topic('A'));
  detachSelectedTopics(map);
  createFloatingTopic(map);
  expect([topic('A1').isVisible, topic('A2').isVisible]).toEqual([true, true]);
});

test('a main topic that is detached on a rainbow map loses its colour', () => {
  const { map, topic, frames, stack } = openTestMap(
    newRecord(mapSchema, { ...mapOf(MAP), hasRainbowStyle: true }),
  );
  topic('A').lineColor.setValue('0x123456');
  select(map, 'A');
  detachSelectedTopics(map);
  frames.run(400);
  expect(lastStep(stack).at(-1)).toEqual([1006, '0x123456', expect.any(String)]);
  expect(topic('A').lineColor.isAutomatic()).toBe(true);
});

test('a topic cannot hang on what hangs on it', () => {
  const { map, topic } = openTestMap(MAP);
  const parents = [
    createBoundary(map, [topic('A'), topic('B')]),
    createRelationship(map, topic('D'), topic('A1')),
  ];
  const callouts = parents.map((parent) => {
    if (parent) select(map, parent);
    return createTopicForUser(map, 3);
  });
  const answers = (items: readonly (MapItem | null)[]) =>
    items.map((item) => item && canHangOn(topic('A'), item));
  expect(answers([topic('A'), topic('A2'), topic('K'), ...callouts])).toEqual([
    false,
    false,
    false,
    false,
    false,
  ]);
  expect(answers([topic('C'), topic('B'), topic('F')])).toEqual([true, true, true]);
  expect(reparentInPlace(topic('A'), topic('A2'))).toBe(false);
});

test('a topic goes to the next place of its new parent, and brings its branch along', () => {
  const { topic, stack } = openTestMap(MAP);
  const places = ['B', 'A', 'A1'].map((name) => topic(name).box.center);
  const [F, B] = [topic('F'), topic('B')];
  expect(reparentInPlace(B, F)).toBe(true);
  expect(Math.abs(B.box.rect.left - F.box.rect.right - 36)).toBeLessThan(1);
  expect(Math.abs(B.box.center.y - F.box.center.y + 60)).toBeLessThan(1);
  const values = [idOf('C'), '2', String(places[0]), expect.any(String), '2', idOf('F')];
  expect(lastStep(stack).slice(0, 2)).toEqual([191, [191, ...values]]);
  reparentInPlace(topic('A'), F);
  expect(Math.abs(topic('A').box.rect.left - B.box.rect.left)).toBeLessThan(1);
  const [moved, movedBelow] = ['A', 'A1'].map((name, i) =>
    topic(name).box.center.minus(places[i + 1] ?? new Point()),
  );
  // Its texts have another size there.
  expect(movedBelow && moved?.distanceTo(movedBelow)).toBeLessThan(2);
});

test('a dropped topic glides to its place; another edit meanwhile finds it there', () => {
  const { map, topic, frames, stack } = openTestMap(MAP);
  const A1 = topic('A1');
  const [oldPoint, deltas] = [A1.box.center, offsetsFromRoot(A1)];
  const shown = shownOf(map);
  const distance = () => A1.box.center.x - oldPoint.x;
  reparentDragged({ root: A1, oldCenter: oldPoint, moveType: 0, offsets: deltas }, topic('F'));
  frames.run(150);
  const whole = distance();
  expect(Math.abs(whole)).toBeGreaterThan(100);
  expect(shown(distance) / whole).toBeCloseTo(0.5);
  createFloatingTopic(map, new Point(2000, 0));
  expect(shown(distance)).toBe(whole);
  expect(stack.steps.map(({ kind }) => kind)).toEqual([191, 101]);
});
