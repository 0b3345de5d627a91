/**
 * The one way to edit a map. A running animation is brought to its end first, so an edit always starts from settled
 * values; everything that the work changes and records is one undo step.
 */
import { TRMainNameEnum } from '../properties/edits.ts';
import type { PMapDocument } from './map.ts';
import type { OpenStep } from './ports.ts';

/** Brings a running animation to its end: what it makes or deletes is then done, and can be asked about. */
export function settle(map: PMapDocument): void {
  map.ports.frames.animation.maybeFlushOnGoingAnimation();
}

/** Makes a change and closes the step at once, also when the work fails. */
export function edit<T>(map: PMapDocument, kind: number, work: (step: OpenStep) => T): T {
  settle(map);
  return map.journal.during(kind, 'edit', () => {
    const step = map.stack.begin(kind);
    try {
      const result = work(step);
      map.room.makeFor(step);
      return result;
    } finally {
      step.flush();
    }
  });
}

/**
 * For a change that its animation makes, or finishes: the work starts the animation and calls `done` at its end,
 * which closes the step.
 */
export function editDuring(
  map: PMapDocument,
  kind: number,
  work: (step: OpenStep, done: () => void) => void,
): void {
  settle(map);
  const step = map.stack.begin(kind);
  try {
    work(step, () => step.flush());
  } catch (error) {
    step.flush();
    throw error;
  }
}

/** Joins all steps of the work into one undo. They also show as one when it is told as what kind of edit. */
export function group<T>(map: PMapDocument, work: () => T, kind?: number): T {
  settle(map);
  if (kind !== undefined) return map.journal.during(kind, 'edit', () => group(map, work));
  map.stack.startBigGlue();
  try {
    return makeRoomOnce(map, work);
  } finally {
    // The last step may still wait for its animation; else that goes on.
    if (map.stack.stillGoingForward) settle(map);
    map.stack.endBigGlue();
  }
}

/** For many edits at once, such as an import: neighbours go aside when all of it is there. */
export function makeRoomOnce<T>(map: PMapDocument, work: () => T): T {
  return map.room.makeOnce(work, (make) => edit(map, TRMainNameEnum.method_Switch_Selected_Position, make));
}
