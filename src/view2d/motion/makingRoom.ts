/** Moves topics that make room for others, and relationships that take another route, during the animation of an edit. */

import { CHANGE_MS, interpolatedPoint } from '../../animation/tweens.ts';
import { clamp } from '../../foundation/geometry/numbers.ts';
import type { Rect } from '../../foundation/geometry/rect.ts';
import type { MapChange } from '../../model/live/mapJournal.ts';
import { haveSameSize } from '../../model/live/measures/boxWithImage.ts';
import { branchWithCallouts } from '../../model/live/walks.ts';
import type { MotionStage } from './motion.ts';
import { isStillAt } from './overtaken.ts';
import type { PassingValues } from './passingValues.ts';
import { moveReroutedLines } from './reroutedLines.ts';

/** Sets the intermediate values of an animation; `part` goes from 0 to 1. */
export type Transition = (values: PassingValues, part: number) => void;

/** Moves the topics that have only changed their place. Those with another size or parent have an animation of their own. */
function moveDisplacedTopics({ boxes, parents }: MapChange): Transition | undefined {
  const reparented = new Set([...parents.keys()].flatMap(branchWithCallouts));
  const moves = Array.from(boxes, ([topic, before]) => {
    return { topic, before, from: before.getCenter(), to: topic.box.center };
  }).filter(
    ({ topic, before, from, to }) =>
      haveSameSize(before, topic.box.rect) && !from.equals(to) && !reparented.has(topic),
  );
  if (moves.length === 0) return undefined;
  return (values, part) => {
    for (const { topic, from, to } of moves) {
      // If it is anywhere else, the user has started to drag it meanwhile.
      if (isStillAt(topic, from) || isStillAt(topic, to)) {
        values.place(topic, interpolatedPoint(from, to, part, 1));
      }
    }
  };
}

const lengthOf = (stages: readonly MotionStage[]) => stages.reduce((sum, { duration }) => sum + duration, 0);
const sizeOf = ({ width, height }: Rect) => width * height;

/** Whether any topic takes less room than before. */
const isShrinking = ({ boxes }: MapChange) =>
  [...boxes].some(
    ([{ box }, before]) => !haveSameSize(before, box.rect) && sizeOf(box.rect) < sizeOf(before),
  );

/**
 * Adds the moves to the stages of an edit; only those of lines if its own animation already moves the topics (`movesTopics`).
 * Neighbours make room before a topic is shown larger, and come back when it is shown smaller.
 */
export function withMoves(
  changes: MapChange,
  stages: readonly MotionStage[],
  movesTopics: boolean,
): readonly MotionStage[] {
  // Topics come first, since the place of a line depends on its ends.
  const moves = [movesTopics ? undefined : moveDisplacedTopics(changes), moveReroutedLines(changes)].filter(
    (move) => !!move,
  );
  if (moves.length === 0) return stages;
  const move: Transition = (values, part) => {
    for (const each of moves) each(values, part);
  };
  if (stages.length === 0)
    return [{ duration: CHANGE_MS, show: (values, elapsed) => move(values, elapsed / CHANGE_MS) }];
  const stagesBefore = lengthOf(stages.filter(({ isBefore }) => isBefore));
  const stagesAfter = lengthOf(stages) - stagesBefore;
  const delay = isShrinking(changes) && stagesAfter > 0 ? stagesBefore : 0;
  const duration = Math.min(CHANGE_MS, delay > 0 ? stagesAfter : stagesBefore || stagesAfter);
  let start = -delay;
  return stages.map((stage) => {
    const before = start;
    start += stage.duration;
    return {
      ...stage,
      show(values, elapsed) {
        stage.show(values, elapsed);
        move(values, clamp((before + elapsed) / duration, 0, 1));
      },
    };
  });
}
