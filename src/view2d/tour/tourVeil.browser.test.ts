import { expect, test } from 'vitest';
import { Point } from '../../foundation/geometry/point.ts';
import { drawInfo } from './tourVeil.ts';

test('a label stands in the right bottom corner, as wide as its text', () => {
  const drawn: number[][] = [];
  const context = {
    measureText: (text: string) => ({ width: 10 * text.length }),
    beginPath() {},
    fill() {},
    fillText() {},
    roundRect: (...area: number[]) => drawn.push(area),
  } as unknown as CanvasRenderingContext2D;
  const isHit = (x: number, y: number) => drawInfo(context, 1000, 700, new Point(x, y), 'Back');
  // "Back" is 40 wide, with 25 on both sides 90, so the label reaches from 1000 - 13 - 90 = 897 to
  // 987. Points on its edges count as hits.
  expect([isHit(987, 687), isHit(897, 656), isHit(988, 687), isHit(896, 656)]).toEqual([
    true,
    true,
    false,
    false,
  ]);
  expect(drawn).toEqual([]);
  expect(drawInfo(context, 1000, 700, null, 'Back')).toBe(false);
  expect(drawn).toEqual([[897, 656, 90, 31, 3]]);
});
