import { makeRoom } from '../clearance/makeRoom.ts';
import type { Past } from '../clearance/past.ts';
import type { PMapDocument } from '../map.ts';
import type { OpenStep } from '../ports.ts';
import { shiftAll } from './moveBranch.ts';
import { moveCalloutsAlong } from './moveCalloutsAlong.ts';

/** What is in the way of moved topics goes aside, with the callouts of its boundaries and relationships. */
export function moveAside(step: OpenStep, map: PMapDocument, past: Past): void {
  const ways = shiftAll(step, makeRoom(map, past));
  const before = new Map(Array.from(ways, ([topic, way]) => [topic, topic.box.center.minus(way)]));
  moveCalloutsAlong(step, map, before, ways.keys());
}
