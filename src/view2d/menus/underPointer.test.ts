import { expect, test, vi } from 'vitest';
import { Point } from '../../foundation/geometry/point.ts';
import { defined } from '../../foundation/testing/defined.ts';
import { Relationship } from '../../model/live/items/relationship.ts';
import { selectionAdd } from '../../model/live/selection.ts';
import { openTestMap } from '../../model/live/testing/openTestMap.ts';
import * as hits from './underPointer.ts';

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
