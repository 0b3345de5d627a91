import { makeRoom } from '../clearance/makeRoom.ts';
import type { Past } from '../clearance/past.ts';
import { USUAL_RULES } from '../clearance/roomRules.ts';
import type { MindMap } from '../map.ts';
import type { OpenStep } from '../ports.ts';
import { moveAllAndRecord } from './moveBranch.ts';
import { moveCalloutsAlong } from './moveCalloutsAlong.ts';
import type { FormerCenters } from './offsetWithLine.ts';

/**
 * What is in the way of moved topics goes aside, with the callouts of its boundaries and relationships. `formerCenters` has
 * topics whose last move these callouts have not followed yet.
 */
export function moveAside(
  step: OpenStep,
  map: MindMap,
  past: Past,
  formerCenters: FormerCenters = new Map(),
  rules = USUAL_RULES,
): void {
  const offsets = moveAllAndRecord(step, makeRoom(map, past, rules));
  const centers = Array.from(offsets, ([topic, offset]) => [topic, topic.box.center.minus(offset)] as const);
  const before = new Map([...centers, ...formerCenters]);
  const moved = [...before.keys()].filter((topic) => !before.get(topic)?.equals(topic.box.center));
  moveCalloutsAlong(step, map, before, moved, rules.returned.size > 0);
}
