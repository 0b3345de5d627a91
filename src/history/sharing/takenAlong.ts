/** Whoever takes a branch elsewhere means all of it, also what others are hanging on it in the same moment. */
import type { GuidD } from '../../foundation/guid.ts';
import { type MapPoint, Point } from '../../foundation/point.ts';
import { isTopic } from '../../model/live/item.ts';
import type { PTopic } from '../../model/live/items/topic.ts';
import type { Changes } from '../../model/live/journal.ts';
import type { PMapDocument } from '../../model/live/map.ts';
import { growsLeft } from '../../model/live/room/growsLeft.ts';
import { makeRoom } from '../../model/live/room/makeRoom.ts';
import { branchWithCallouts } from '../../model/live/walks.ts';
import { TRMainNameEnum, takesBranches } from '../../model/properties/edits.ts';
import type { Draft } from './readStep.ts';
import { ASPECT, readValue, type SharedValues, type Thing } from './values.ts';

/** Topics that a hand has taken elsewhere, with their former middles. */
export type Taken = ReadonlyMap<PTopic, MapPoint>;

/** To be asked before the map shows what has arrived. */
export function takenByOthers(map: PMapDocument, values: SharedValues, arrived: readonly Thing[]): Taken {
  const kindOf = (id: GuidD) => values.get({ id, aspect: ASPECT.at })?.kind ?? 0;
  const placed = arrived.filter(({ id, aspect }) => aspect === ASPECT.at && takesBranches(kindOf(id)));
  const topics = withBranches(placed.map(({ id }) => map.getTopicByUID(id)).filter(isTopic), kindOf);
  return new Map(topics.map((topic) => [topic, topic.box.center]));
}

/** Without those that a hand has moved together with others: then what hangs on them stays. */
export function withBranches(topics: readonly PTopic[], kindOf: (id: GuidD) => number): PTopic[] {
  const moved = new Set(topics);
  const isAlone = ({ guID, children }: PTopic) =>
    kindOf(guID) === TRMainNameEnum.method_Switch_Selected_Position &&
    children.length > 0 &&
    !children.some((each) => moved.has(each));
  return topics.filter((topic) => !isAlone(topic));
}

/** What an undo or redo has taken back there, also to close a gap or to make room. */
export function takenBack(changes: readonly Changes[]): Taken {
  return new Map(
    changes.flatMap(({ boxes }) => Array.from(boxes, ([topic, box]) => [topic, box.getCenter()])),
  );
}

/** Brings what was left behind to where it stood beside its parent. Gives all that have moved. */
export function bringRest(
  taken: Taken,
  isLeftBehind: (topic: PTopic, host: PTopic) => boolean,
): ReadonlySet<PTopic> {
  const moved = new Set<PTopic>();
  for (const [host, start] of taken) {
    const left = [...host.children, ...host.callouts].filter((topic) => isLeftBehind(topic, host));
    const siblings =
      left.length > 0 ? host.children.filter((each) => taken.has(each) && !left.includes(each)) : [];
    for (const topic of left) {
      // Some have come along with their parent already.
      if (moved.has(topic)) continue;
      // A branch that comes to the other side of its parent turns round.
      const isTurned =
        topic.isNormalTopic && host.pTarent && topic.box.center.x < start.x !== growsLeft(host);
      const beside = (topic.isNormalTopic && nearest(topic, siblings, taken)) || host;
      for (const each of follow(topic, beside, taken.get(beside) ?? start, Boolean(isTurned)))
        moved.add(each);
    }
  }
  const [topic] = moved;
  if (!topic) return moved;
  // As if they had been made here.
  for (const [each, way] of makeRoom(topic.map, new Map([...moved].map((one) => [one, undefined])))) {
    each.box.setPosition(each.box.position.plus(way));
    moved.add(each);
  }
  return moved;
}

/** The subtopic beside which it stood. That may stand otherwise to their parent than here, where there were more. */
function nearest(topic: PTopic, siblings: readonly PTopic[], taken: Taken): PTopic | undefined {
  const wayTo = (sibling: PTopic) =>
    taken.get(sibling)?.distanceTo(topic.box.center) ?? Number.POSITIVE_INFINITY;
  return siblings.toSorted((a, b) => wayTo(a) - wayTo(b))[0];
}

function follow(topic: PTopic, beside: PTopic, start: MapPoint, isTurned: boolean): PTopic[] {
  const branch = branchWithCallouts(topic);
  for (const { box } of branch) {
    const { x, y } = box.center.minus(start);
    box.setCenter(beside.box.center.plus(new Point(isTurned ? -x : x, y)));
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
