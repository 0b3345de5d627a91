import { expect, test } from 'vitest';
import { notchesOf } from './wheel.ts';

const [PIXELS, LINES] = [0, 1];

test('a notch is one step, also in a browser that counts in lines once the unit was read', () => {
  let unit: number | undefined;
  const turn = {
    deltaX: 0,
    get deltaY() {
      unit ??= PIXELS;
      return unit === PIXELS ? 100 : 6;
    },
    get deltaMode() {
      unit ??= LINES;
      return unit;
    },
  };
  expect(notchesOf(turn as WheelEvent)).toEqual({ x: 0, y: -1 });
});
