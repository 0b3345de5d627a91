import { expect, it } from 'vitest';
import { Point } from '../../foundation/geometry/point.ts';
import { gestureArgs } from './testing/hands.ts';
import { flickFrom, Travel } from './travel.ts';

it('sums the path, not the distance', () => {
  const travel = new Travel(new Point());
  const places = [2, 0, 1, 0];
  expect(places.map((x) => travel.exceeds(5, new Point(x, 0)))).toEqual([false, false, false, true]);
});

it.each([
  [0, 200],
  [50, 800],
  [100, 500],
  [240, 208],
])('flies after a swipe of %i ms for %i ms', (deltaTime, duration) => {
  const flick = flickFrom(gestureArgs('swipe', 10, 10, { deltaTime, angle: 90 }), 300);
  expect(flick?.duration).toBe(duration);
  expect(flick?.to.equals(new Point(10, 310))).toBe(true);
});

it('does not fly after a slow swipe', () => {
  expect(flickFrom(gestureArgs('swipe', 0, 0, { deltaTime: 250 }), 300)).toBeUndefined();
});
