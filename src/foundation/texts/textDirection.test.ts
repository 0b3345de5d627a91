import { expect, test } from 'vitest';
import { isRightToLeft } from './textDirection.ts';

test.each([
  ['שלום world', true],
  ['"1. مرحبا!"', true],
  ['Hello עולם', false],
  ['12:30', false],
])('the first letter of "%s" decides', (line, isFromTheRight) => {
  expect(isRightToLeft(line)).toBe(isFromTheRight);
});
