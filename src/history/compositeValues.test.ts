import { expect, test } from 'vitest';
import { Point } from '../foundation/geometry/point.ts';
import { Guid } from '../foundation/guid.ts';
import { RecordType } from '../model/properties/editEnums.ts';
import type { MethodAction } from './changeRecords.ts';
import * as composite from './compositeValues.ts';
import { recordParser } from './recordText.ts';
import { openWithHistory } from './testing/openWithHistory.ts';

const { tryConvert } = composite;

test.each([
  [191, ['P', '2', '10,20', '30,40', '3', 'Q'], ['P;2 Q;3', '10,20;0 30,40;0']],
  [194, ['P', '4', '2', 'Q'], ['P;4 Q;2']],
  [195, ['1,2', '1', '3,4'], ['1,2;1 3,4;1']],
  [197, [], undefined],
])('a method of kind %i is told in properties', (kind, values, expected) => {
  const method: MethodAction = { trType: RecordType.trMethod, guid: Guid.create(), kind, values };
  const told = tryConvert(method);
  expect(told?.map(({ value }) => `${value?.oldValue} ${value?.value}`)).toEqual(expected);
  if (told)
    expect(told.map(({ guid }) => guid === method.guid)).toEqual(expected?.map((_, index) => index === 0));
});

test('composite values come back as they went', () => {
  const id = Guid.create();
  expect(composite.splitIdAndType(composite.joinIdAndType(id, 2))).toEqual([id, 2]);
  const place = composite.joinPositionAndMoveType(new Point(10.7, 20), 3);
  expect(composite.splitPositionAndMoveType(place)).toEqual([new Point(10, 20), 3]);
  expect(composite.splitPositionAndMoveType(';3')).toEqual([undefined, 3]);
});

test('the latest place of a topic is enough, wherever it stood before', () => {
  const { topic, stack } = openWithHistory('F\n  A\n  B\n    B1');
  const [moved, below] = [topic('B'), topic('B1')];
  const way = below.box.center.minus(moved.box.center);
  const value = { trType: 6, propertyName: 1004, oldValue: '5000,5000;0', value: '300,-200;0' };
  const actions = [{ trType: 4, itemGuid: moved.id, itemType: 1, value }];
  stack.replay(recordParser.fromJsonObject({ trType: 2, dateCreated: 1, mainName: 1004, actions }));
  expect(moved.box.center).toEqual(new Point(300, -200));
  expect(below.box.center.minus(moved.box.center)).toEqual(way);
  expect(topic('F').children.indexOf(moved)).toBe(0);
});
