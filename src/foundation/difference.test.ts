import { expect, test } from 'vitest';
import { areEqual, differenceOf } from './difference.ts';
import { Point } from './geometry/point.ts';

test.each([
  ['abc', 'abc', 3, 3, 3],
  ['abc', 'abxc', 2, 2, 3],
  ['aaa', 'aa', 2, 3, 2],
  ['abcd', 'acbd', 1, 3, 3],
  ['', 'ab', 0, 0, 2],
])('"%s" and "%s" differ in one stretch', (one, other, start, end, otherEnd) => {
  expect(differenceOf([...one], [...other])).toEqual({ start, ends: [end, otherEnd] });
});

test('pairs are equal when both of their members are, each in its own way', () => {
  const isSame = areEqual<string, Point | null>();
  const [a, b] = [new Point(1, 2), new Point(1, 2.0005)];
  expect([isSame(['a', a], ['a', b]), isSame(['a', null], ['a', null])]).toEqual([true, true]);
  expect([isSame(['a', a], ['b', a]), isSame(['a', a], ['a', null])]).toEqual([false, false]);
});
