import { expect, test, vi } from 'vitest';
import { Point } from '../../foundation/geometry/point.ts';
import { defined } from '../../foundation/testing/defined.ts';
import { TopicType } from '../properties/enums.ts';
import * as hits from './hitTests.ts';
import { Boundary } from './items/boundary.ts';
import { Relationship } from './items/relationship.ts';
import { Topic } from './items/topic.ts';
import { selectionAdd } from './selection.ts';
import { openTestMap } from './testing/openTestMap.ts';

test('the topic on top is hit, but not what is hidden', () => {
  const { map, topic } = openTestMap(`
    C
      A
        A1
      B
    F
    G`);
  for (const { box } of map.topics) box.setPosition(new Point(0, 0));
  const corner = new Point(5, 5);
  const hitsFromTop: (string | undefined)[] = [];
  for (let hit = hits.topicAt(map, corner); hit; hit = hits.topicAt(map, corner)) {
    hitsFromTop.push(hit.text.getValue());
    hit.box.setPosition(new Point(1000, 0));
  }
  expect(hitsFromTop).toEqual(['G', 'F', 'B', 'A1', 'A', 'C']);
  for (const name of ['C', 'A', 'A1']) topic(name).box.setPosition(new Point(0, 0));
  topic('A').visible.setValue(false);
  expect(hits.topicAt(map, corner)).toBe(topic('C'));
  topic('A').visible.setValue(true);
  expect(hits.topicBeneath(topic('A1'), corner)).toBe(topic('A'));
});

test('a topic on a line is found without a look at those far away', () => {
  const { map, topic } = openTestMap('C\n  A\n    A1');
  const line = new Relationship(map, topic('C'), topic('A'));
  const callout = new Topic(map, { topicType: TopicType.calloutElement }, line);
  callout.box.setPosition(new Point(5000, 0));
  const asked = vi.spyOn(topic('A1').box, 'contains');
  expect(hits.topicAt(map, callout.box.center)).toBe(callout);
  expect(asked).not.toHaveBeenCalled();
});

test('a fold sign is hit beside its topic', () => {
  const { map, topic } = openTestMap('C\n  A\n    A1');
  const pin = defined(topic('A').box.pinOut?.point);
  const hitAt = (point: Point) => hits.topicWithFoldSignAt(map, point);
  expect(hitAt(pin.plus(new Point(2, 5)))).toBe(topic('A'));
  expect(hitAt(pin.plus(new Point(200, 5)))).toBeNull();
  // A finger may miss the sign a little, but only if the sign is visible.
  const aside = pin.plus(new Point(5, -15));
  map.ports.settings.actionWasFinger = true;
  expect(hitAt(aside)).toBeNull();
  selectionAdd(map, topic('A'));
  expect([hitAt(aside), hitAt(topic('A').box.center)]).toEqual([topic('A'), null]);
  expect(hitAt(pin.plus(new Point(5, 36)))).toBeNull();
});

test.each([
  ['right', new Point(150, 0)],
  ['left', new Point(-150, 0)],
  ['above', new Point(0, -150)],
  ['below', new Point(0, 150)],
])('a press on a topic or beside its fold sign is not meant for the sign: subtopic %s', (_, offset) => {
  const { map, topic } = openTestMap('C\nF\n  F1');
  const { box } = topic('F');
  box.setCenter(new Point(500, 500));
  topic('F1').box.setCenter(box.center.plus(offset));
  selectionAdd(map, topic('F'));
  const sign = defined(box.getFoldSignRect()).getCenter();
  const beside = [0, 7, 12, 18, 25].map((distance) => sign.plus(offset.times(distance / 150)));
  const areHit = () => [...beside, box.center].map((place) => hits.topicWithFoldSignAt(map, place) !== null);
  expect(areHit()).toEqual([true, true, false, false, false, false]);
  map.ports.settings.actionWasFinger = true;
  expect(areHit()).toEqual([true, true, true, true, false, false]);
});

test('curve handles are hit on selected relationships only', () => {
  const { map, topic } = openTestMap('C\n  A');
  const relationship = new Relationship(map, topic('C'), topic('A'));
  const handle = relationship.bezier.getControlPoint(2);
  expect(hits.handleAt(map, handle)).toBeNull();
  selectionAdd(map, relationship);
  expect(hits.handleAt(map, handle)).toEqual({ relationship, controlPoint: 2 });
  expect(hits.relationshipAt(map, relationship.getAnchor())).toBe(relationship);
});

test('a finger may miss a curve and its handles by as much at every zoom, a mouse may not', () => {
  const { map, topic } = openTestMap('C\nF');
  topic('F').box.setPosition(new Point(600, 0));
  const relationship = new Relationship(map, topic('C'), topic('F'));
  const aside = new Point(0, 24);
  const found = () => {
    selectionAdd(map, relationship);
    return [
      hits.relationshipAt(map, relationship.getAnchor().plus(aside)),
      hits.handleAt(map, relationship.bezier.getControlPoint(1).plus(aside))?.controlPoint,
    ];
  };
  vi.spyOn(map.viewport, 'scale', 'get').mockReturnValue(0.5);
  expect(found()).toEqual([null, undefined]);
  map.ports.settings.actionWasFinger = true;
  expect(found()).toEqual([relationship, 1]);
});

test('the area of a map holds all that is seen of it', () => {
  const { map, topic } = openTestMap('C\n  A');
  expect(hits.mapExtent(map).count).toBe(2);
  const boundary = new Boundary(map, [topic('C')]);
  const line = new Relationship(map, topic('C'), topic('A'), {
    control1polar: '1570,900',
    textNode: { text: 'a label' },
  });
  const { left, top } = hits.mapExtent(map).rect;
  expect(left).toBeLessThan(topic('C').box.rect.left);
  expect(top).toBeLessThanOrEqual(Math.min(...line.getPolyLine().map(({ y }) => y)));
  for (const item of [boundary, line]) item.visible.setValue(false);
  topic('A').visible.setValue(false);
  expect(hits.mapExtent(map)).toEqual({ rect: topic('C').box.rect, count: 1 });
  topic('C').visible.setValue(false);
  expect(hits.mapExtent(map)).toMatchObject({ rect: { left: -500, top: -400 }, count: 0 });
});
