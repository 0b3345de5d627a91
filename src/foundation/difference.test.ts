import { expect, test } from 'vitest';
import { differenceOf } from './difference.ts';

test.each([
  ['abc', 'abc', 3, 3, 3],
  ['abc', 'abxc', 2, 2, 3],
  ['aaa', 'aa', 2, 3, 2],
  ['abcd', 'acbd', 1, 3, 3],
  ['', 'ab', 0, 0, 2],
])('"%s" and "%s" differ in one stretch', (one, other, start, end, otherEnd) => {
  expect(differenceOf([...one], [...other])).toEqual({ start, ends: [end, otherEnd] });
});
