/** Flies the camera through recorded places. */

import type { AnimationSlot } from '../../animation/animationSlot.ts';
import { quadEaseInOut } from '../../foundation/easing.ts';
import type { Object3DFrame, PosedObject } from '../../foundation/geometry/frame3d.ts';
import { type Chain, type ChainStep, runChain } from '../replays/chain.ts';

/** From one place to the next. */
const LEG_MS = 2000;

interface FlightParts {
  readonly slot: Pick<AnimationSlot, 'start' | 'end'>;
  readonly camera: PosedObject;
  /** If false, the camera jumps from place to place, for people who want less motion. */
  readonly glides: boolean;
  /** Called at the end of each round: whether another one follows. */
  isLooping(): boolean;
  /** Called when the flight has ended by itself. */
  onFinished(): void;
}

/** Flies from `start` through all places, and back. */
export function flyThrough(
  places: readonly Object3DFrame[],
  start: Object3DFrame,
  { slot, camera, glides, isLooping, onFinished }: FlightParts,
): Chain {
  const round = [start, ...places, start];
  function* legs(): Generator<ChainStep> {
    do {
      for (const [i, to] of round.slice(1).entries()) {
        const from = round[i] ?? start;
        yield {
          duration: LEG_MS,
          frame(elapsed) {
            if (!glides) return;
            const share = quadEaseInOut(Math.min(elapsed, LEG_MS), 0, 1, LEG_MS);
            from.interpolate(to, share).applyOn(camera);
          },
          end: () => to.applyOn(camera),
        };
      }
    } while (isLooping());
  }
  return runChain(slot, legs(), (how) => {
    // Nothing is told when the flight was stopped, or when a new one has taken its place.
    if (how === 'finished') onFinished();
  });
}
