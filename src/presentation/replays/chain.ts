/** Runs the timed steps of a presentation one after the other, on the animation slot of a frame loop. */
import type { AnimationSlot, Tween } from '../../animation/animationSlot.ts';

/** `end` applies the state in which the step leaves things, also when it is cut short. */
export type ChainStep = Omit<Tween, 'end' | 'afterwards'> & { end?(wasCut: boolean): void };

/** The last step has run, something else needed the slot, or the user has stopped it. */
export type ChainEnd = 'finished' | 'displaced' | 'stopped';

export interface Chain {
  readonly isRunning: boolean;
  /** Brings the running step to its end state, and runs no further one. */
  stop(): void;
}

/**
 * Steps are taken from the iterable one by one, when it is their turn. `onEnd` is called exactly once. If another animation has
 * displaced the chain, that one has started by then, so `onEnd` may start the chain anew, or anything else.
 */
export function runChain(
  slot: Pick<AnimationSlot, 'start' | 'end'>,
  steps: Iterable<ChainStep>,
  onEnd: (how: ChainEnd) => void,
): Chain {
  const waiting = steps[Symbol.iterator]();
  let isRunning = true;
  let cutBy: ChainEnd = 'displaced';
  const next = () => {
    const { done, value: step } = waiting.next();
    if (done) {
      isRunning = false;
      onEnd('finished');
      return;
    }
    slot.start({
      ...step,
      frame: (elapsed) => step.frame(elapsed),
      end(wasCut) {
        isRunning = !wasCut;
        step.end?.(wasCut);
      },
      afterwards(wasCut) {
        if (wasCut) onEnd(cutBy);
        else next();
      },
    });
  };
  next();
  return {
    get isRunning() {
      return isRunning;
    },
    stop() {
      if (!isRunning) return;
      cutBy = 'stopped';
      slot.end();
    },
  };
}
