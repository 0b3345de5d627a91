/** Topics that make room for others glide aside, whatever else an edit shows. */
import type { NotedChanges } from '../../model/live/mapJournal.ts';
import { isAsLarge } from '../../model/live/room/makeRoom.ts';
import { branchWithCallouts } from '../../model/live/walks.ts';
import { CHANGE_MS, interpolatedP } from '../../presentation/liveliness/tweens.ts';
import type { Stage } from './motion.ts';
import { isStillAt } from './overtaken.ts';

type Show = Stage['show'];

/** Those that have only moved. One that has grown changes as a whole, and one that hangs elsewhere has a motion of its own. */
function aside({ boxes, parents }: NotedChanges): Show | undefined {
  const hungElsewhere = new Set([...parents.keys()].flatMap(branchWithCallouts));
  const moves = Array.from(boxes, ([topic, before]) => {
    return { topic, before, from: before.getCenter(), to: topic.box.center };
  }).filter(
    ({ topic, before, from, to }) =>
      isAsLarge(before, topic.box.rect) && !from.equals(to) && !hungElsewhere.has(topic),
  );
  if (moves.length === 0) return undefined;
  return (values, elapsed) => {
    for (const { topic, from, to } of moves) {
      // Elsewhere it is when somebody has taken hold of it meanwhile.
      if (isStillAt(topic, from) || isStillAt(topic, to)) {
        values.place(topic, interpolatedP(from, to, Math.min(elapsed, CHANGE_MS), CHANGE_MS));
      }
    }
  };
}

/** Adds the moves to the stages of an edit. */
export function goingAside(changes: NotedChanges, stages: readonly Stage[]): readonly Stage[] {
  const move = aside(changes);
  if (!move) return stages;
  if (stages.length === 0) return [{ duration: CHANGE_MS, show: move }];
  let start = 0;
  return stages.map((stage) => {
    const before = start;
    start += stage.duration;
    return {
      ...stage,
      show(values, elapsed) {
        stage.show(values, elapsed);
        move(values, before + elapsed);
      },
    };
  });
}
