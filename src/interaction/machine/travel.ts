import { clamp } from '../../foundation/geometry/numbers.ts';
import { type Point, PolarPoint, type SurfacePoint } from '../../foundation/geometry/point.ts';
import type { GestureArgs } from './events.ts';

/** How far the pointer has gone since the press, back and forth included, in surface pixels. */
export class Travel {
  #last: Point;
  #length = 0;

  constructor(press: SurfacePoint) {
    this.#last = press;
  }

  /** Adds the distance to `here`. Returns whether the total is longer than `limit`. */
  exceeds(limit: number, here: SurfacePoint): boolean {
    this.#length += here.distanceTo(this.#last);
    this.#last = here;
    return this.#length > limit;
  }
}

/** Longer presses are no flicks, however fast they end. In milliseconds. */
const MAX_FLICK_TIME = 250;

/** Where something released in a swipe flies to, and for how long: the shorter the swipe, the longer. In surface pixels. */
export function flickFrom(
  { center, gesture }: GestureArgs,
  distance: number,
): { to: SurfacePoint; duration: number } | undefined {
  const { deltaTime, angle } = gesture;
  if (deltaTime >= MAX_FLICK_TIME) return undefined;
  const duration = deltaTime > 0 ? Math.trunc((MAX_FLICK_TIME / deltaTime) * 200) : 200;
  return {
    to: center.plus(new PolarPoint((angle * Math.PI) / 180, distance).toPoint()),
    duration: clamp(duration, 200, 800),
  };
}
