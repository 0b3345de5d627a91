/** Flies a magnifying glass from one topic to another: out to where both can be seen, and in again. */

import { interpolatedPoint, interpolatedSize, pointBy } from '../../animation/tweens.ts';
import { interpolated, resetAt } from '../../animation/viewMatrix.ts';
import { backEaseOut, cubicEaseIn, cubicEaseOut } from '../../foundation/easing.ts';
import type { Matrix } from '../../foundation/geometry/matrix.ts';
import { clamp } from '../../foundation/geometry/numbers.ts';
import type { MapPoint, Size } from '../../foundation/geometry/point.ts';
import type { Topic } from '../../model/live/items/topic.ts';
import { selectOnly } from '../../model/live/selection.ts';
import type { Viewport } from '../../view2d/viewport.ts';
import { type Chain, type ChainEnd, type ChainStep, runChain } from './chain.ts';

/** Each of the two halves, in milliseconds. */
const HALF_MS = 300;
/** The scale of the view at a topic, at most, and halfway between two topics. */
const NEAR = 3;
const FAR = 1;
/** Room to leave around the topic when the view is scaled, in page pixels: the page's tools stand there. */
const MARGIN = 64;

type LensViewport = Pick<Viewport, 'setMatrix' | 'freeMiddle' | 'windowSize'>;

/** Where the glass is and how large a topic it frames, with the view that belongs to it. */
interface LensPlace {
  readonly center: MapPoint;
  readonly size: Size;
  readonly matrix: Matrix;
}

function placeOf({ box: { center, size } }: Topic, { freeMiddle, windowSize }: LensViewport): LensPlace {
  const { width, height } = windowSize;
  const most = Math.min((width - 2 * MARGIN) / size.width, (height - 2 * MARGIN) / size.height);
  return { center, size, matrix: resetAt(freeMiddle, center, clamp(most, FAR, NEAR)) };
}

function placeBetween(a: LensPlace, b: LensPlace, { freeMiddle }: LensViewport): LensPlace {
  const center = a.center.plus(b.center).dividedBy(2);
  return { center, size: a.size.plus(b.size).dividedBy(2), matrix: resetAt(freeMiddle, center, FAR) };
}

/** The glass runs a little too far and swings back. */
const overshooting = pointBy(backEaseOut);

/**
 * Flies the lens from one topic to another. Cut short, it jumps to its goal; for people who want less motion, it does so from the
 * start.
 */
export function flyLens(
  from: Topic,
  to: Topic,
  viewport: LensViewport,
  wantsLessMotion: boolean,
  onEnd: (how: ChainEnd) => void,
): Chain {
  const { map } = from;
  const { overlays, ports } = map;
  const [start, end] = [placeOf(from, viewport), placeOf(to, viewport)];
  const middle = placeBetween(start, end, viewport);

  const select = (topic: Topic) => {
    // Somebody else may have deleted it meanwhile.
    if (topic !== map.lastSelected && map.getTopic(topic.id)) selectOnly(map, topic);
  };
  const arrive = () => {
    overlays.focusLensCenter = null;
    overlays.focusLensSize = null;
    viewport.setMatrix(end.matrix);
  };
  const show = (center: MapPoint, size: Size, matrix: Matrix) => {
    overlays.focusLensCenter = center;
    overlays.focusLensSize = size;
    viewport.setMatrix(matrix);
  };
  const half = { duration: HALF_MS, movesView: true, isForShow: true };
  const out: ChainStep = {
    ...half,
    frame: (t) =>
      show(
        interpolatedPoint(start.center, middle.center, t, HALF_MS),
        interpolatedSize(start.size, middle.size, t, HALF_MS),
        interpolated(start.matrix, middle.matrix, cubicEaseOut(t, 0, 1, HALF_MS)),
      ),
    end(wasCut) {
      select(to);
      if (wasCut) arrive();
    },
  };
  const back: ChainStep = {
    ...half,
    frame: (t) =>
      show(
        overshooting(middle.center, end.center, t, HALF_MS),
        interpolatedSize(middle.size, end.size, t, HALF_MS),
        interpolated(middle.matrix, end.matrix, cubicEaseIn(t, 0, 1, HALF_MS)),
      ),
    end(wasCut) {
      if (wasCut) select(to);
      arrive();
    },
  };
  select(wantsLessMotion ? to : from);
  if (wantsLessMotion) arrive();
  return runChain(ports.frames.animation, wantsLessMotion ? [] : [out, back], onEnd);
}
