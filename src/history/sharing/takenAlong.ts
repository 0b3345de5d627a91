/** Whoever takes a branch elsewhere means all of it, also what others are hanging on it in the same moment. */
import { type MapPoint, Point } from '../../foundation/point.ts';
import { isTopic } from '../../model/live/item.ts';
import type { PTopic } from '../../model/live/items/topic.ts';
import type { Changes } from '../../model/live/journal.ts';
import type { PMapDocument } from '../../model/live/map.ts';
import { growsLeft } from '../../model/live/room/growsLeft.ts';
import { branchWithCallouts } from '../../model/live/walks.ts';
import { takesBranches } from '../../model/properties/edits.ts';
import type { Draft } from './readStep.ts';
import { ASPECT, readValue, type SharedValues, type Thing } from './values.ts';

/** Topics that a hand has taken elsewhere, with their former middles. */
export type Taken = ReadonlyMap<PTopic, MapPoint>;

/** To be asked before the map shows what has arrived. */
export function takenByOthers(map: PMapDocument, values: SharedValues, arrived: readonly Thing[]): Taken {
  const isTaken = (thing: Thing) => thing.aspect === ASPECT.at && takesBranches(values.get(thing)?.kind ?? 0);
  const topics = arrived.filter(isTaken).map(({ id }) => map.getTopicByUID(id));
  return new Map(topics.filter(isTopic).map((topic) => [topic, topic.box.center]));
}

export function takenHere(changes: readonly Changes[]): Taken {
  const steps = changes.filter(({ kind }) => takesBranches(kind));
  return new Map(steps.flatMap(({ boxes }) => Array.from(boxes, ([topic, box]) => [topic, box.getCenter()])));
}

/** Brings what was left behind to where it stood beside its parent. Gives all that have moved. */
export function bringRest(
  taken: Taken,
  isLeftBehind: (topic: PTopic, host: PTopic) => boolean,
): ReadonlySet<PTopic> {
  const moved = new Set<PTopic>();
  for (const [host, start] of taken) {
    const left = [...host.children, ...host.callouts].filter((topic) => isLeftBehind(topic, host));
    // Some have come along with their parent already.
    for (const topic of left)
      if (!moved.has(topic)) for (const each of follow(topic, host, start)) moved.add(each);
  }
  return moved;
}

function follow(topic: PTopic, host: PTopic, start: MapPoint): PTopic[] {
  const branch = branchWithCallouts(topic);
  // A branch that comes to the other side of its parent turns round.
  const isTurned = topic.isNormalTopic && host.pTarent && topic.box.center.x < start.x !== growsLeft(host);
  for (const { box } of branch) {
    const { x, y } = box.center.minus(start);
    box.setCenter(host.box.center.plus(new Point(isTurned ? -x : x, y)));
  }
  return branch;
}

/** Where a hand of this page has put a topic, when somebody who did not know of it has only made room with it. */
export function placesByHand(
  values: SharedValues,
  page: string,
  thing: Thing,
  outdone: readonly unknown[],
): Draft[] {
  const now = values.get(thing);
  if (!now || now.page === page || takesBranches(now.kind)) return [];
  const mine = outdone
    .map(readValue)
    .filter((value) => value !== undefined)
    .filter((value) => value.page === page && takesBranches(value.kind));
  const last = mine.sort((a, b) => b.time - a.time)[0];
  return last ? [{ ...thing, content: { text: last.text, known: last.known } }] : [];
}
