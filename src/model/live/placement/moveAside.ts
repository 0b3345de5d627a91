import { makeRoom } from '../clearance/makeRoom.ts';
import type { Past } from '../clearance/past.ts';
import type { MindMap } from '../map.ts';
import type { OpenStep } from '../ports.ts';
import { shiftAll } from './moveBranch.ts';
import { moveCalloutsAlong } from './moveCalloutsAlong.ts';
import type { FormerCenters } from './offsetWithLine.ts';

/**
 * What is in the way of moved topics goes aside, with the callouts of its boundaries and relationships. `formerCenters` has topics
 * whose last move these callouts have not followed yet.
 */
export function moveAside(
  step: OpenStep,
  map: MindMap,
  past: Past,
  formerCenters: FormerCenters = new Map(),
): void {
  const ways = shiftAll(step, makeRoom(map, past));
  const before = new Map(Array.from(ways, ([topic, way]) => [topic, topic.box.center.minus(way)]));
  moveCalloutsAlong(step, map, new Map([...before, ...formerCenters]), ways.keys());
}
