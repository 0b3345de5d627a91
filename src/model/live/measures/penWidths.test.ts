/*
 * Checks how stored pen numbers and transparencies translate, including values outside their
 * ranges.
 */
import { expect, test } from 'vitest';
import { approximateLineWidth, lineDash, lineWidth, opacityOfTransparency } from './penWidths.ts';

test('a line gets the next wider pen', () => {
  // 2 lies between the pens 1.5 and 2.25 and gets the wider one.
  expect([0.1, 2, 12].map((width) => lineWidth(approximateLineWidth(width)))).toEqual([0.5, 2.25, 12]);
  expect(lineWidth(approximateLineWidth(13))).toBe(1);
});

test('a stored number that no pen has gives a usual line', () => {
  const unknown: number = 99;
  expect([lineWidth(unknown), lineDash(unknown)]).toEqual([1, []]);
  expect([-5, 25, 150].map(opacityOfTransparency)).toEqual([1, 0.75, 0]);
});
