/** Flies through recorded views of the map, and back to where it began. */

import type { AnimationSlot } from '../../animation/animationSlot.ts';
import { interpolated } from '../../animation/viewMatrix.ts';
import { quadEaseInOut } from '../../foundation/easing.ts';
import type { Matrix } from '../../foundation/geometry/matrix.ts';
import type { Size } from '../../foundation/geometry/point.ts';
import type { Slide } from '../../model/records/presentationRecords.ts';
import type { Viewport } from '../../view2d/viewport.ts';
import { type Chain, type ChainEnd, runChain } from './chain.ts';

/** From one view to the next, in milliseconds. */
const LEG_MS = 2000;

/** The same part of the map in the middle of another window: as large as it fits, and never cut. */
export function matrixIn(size: Size, { matrix, window }: Slide): Matrix {
  if (!window || (window.width === size.width && window.height === size.height)) return matrix;
  const scale = Math.min(size.width / window.width, size.height / window.height);
  return matrix
    .getCopy()
    .translate(-window.width / 2, -window.height / 2)
    .scale(scale, scale)
    .translate(size.width / 2, size.height / 2);
}

type SlidesViewport = Pick<Viewport, 'getCurrentMatrix' | 'setMatrix' | 'windowSize'>;

/** The window may change its size on the way. For people who want less motion, each view stands for the time of its flight. */
export function playSlides(
  slot: AnimationSlot,
  slides: readonly Slide[],
  viewport: SlidesViewport,
  wantsLessMotion: boolean,
  onEnd: (how: ChainEnd) => void,
): Chain {
  const start: Slide = { matrix: viewport.getCurrentMatrix(), window: viewport.windowSize };
  const round = [start, ...slides, start];
  const legs = round.slice(1).map((to, i) => {
    const from = round[i] ?? start;
    const arrive = () => viewport.setMatrix(matrixIn(viewport.windowSize, to));
    return {
      duration: LEG_MS,
      movesView: true,
      isForShow: true,
      frame(elapsed: number) {
        const part = quadEaseInOut(elapsed, 0, 1, LEG_MS);
        const { windowSize } = viewport;
        if (wantsLessMotion || elapsed >= LEG_MS) arrive();
        else viewport.setMatrix(interpolated(matrixIn(windowSize, from), matrixIn(windowSize, to), part));
      },
      end: arrive,
    };
  });
  return runChain(slot, legs, onEnd);
}
