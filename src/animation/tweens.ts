import { type Easing, quadEaseInOut } from '../foundation/easing.ts';
import { Point, PolarPoint, Size } from '../foundation/geometry/point.ts';
import type { AnimationSlot, Tween } from './animationSlot.ts';

/** How long the map's own changes take, in milliseconds. */
export const CHANGE_MS = 300;

/** The value `elapsed` milliseconds into a change that takes `duration`. */
export type Interpolation<T> = (from: T, to: T, elapsed: number, duration: number) => T;

export const pointBy =
  (ease: Easing): Interpolation<Point> =>
  (from, to, t, d) =>
    new Point(ease(t, from.x, to.x - from.x, d), ease(t, from.y, to.y - from.y, d));

export const interpolatedNumber: Interpolation<number> = (from, to, t, d) =>
  quadEaseInOut(t, from, to - from, d);

export const interpolatedPoint = pointBy(quadEaseInOut);

export const interpolatedPolar: Interpolation<PolarPoint> = (from, to, t, d) =>
  new PolarPoint(
    interpolatedNumber(from.angle, to.angle, t, d),
    interpolatedNumber(from.distance, to.distance, t, d),
  );

export const interpolatedSize: Interpolation<Size> = (from, to, t, d) =>
  new Size(interpolatedNumber(from.width, to.width, t, d), interpolatedNumber(from.height, to.height, t, d));

interface AnimationOptions extends Pick<Tween, 'movesView' | 'waits'> {
  readonly duration?: number;
  readonly onEnd?: (() => void) | undefined;
}

/** Animates a value from one to another; cut short, it jumps to the end. */
export function animate<T>(
  slot: Pick<AnimationSlot, 'start'>,
  by: Interpolation<T>,
  from: T,
  to: T,
  update: (value: T) => void,
  { duration = CHANGE_MS, onEnd, ...others }: AnimationOptions = {},
): void {
  slot.start({
    ...others,
    duration,
    frame: (elapsed) => update(by(from, to, elapsed, duration)),
    end() {
      update(to);
      onEnd?.();
    },
  });
}
