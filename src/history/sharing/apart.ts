/**
 * What people have done without knowing of each other may lie on top of each other when it comes together. Then whoever
 * learns of it makes room, as the end of every edit does.
 */
import type { GuidD } from '../../foundation/guid.ts';
import { isThroughOrAround } from '../../foundation/hull.ts';
import { Point } from '../../foundation/point.ts';
import { boxOf } from '../../model/live/clearance/boxOf.ts';
import { MARGIN } from '../../model/live/clearance/branches.ts';
import { type Level, makeRoom } from '../../model/live/clearance/makeRoom.ts';
import { Past } from '../../model/live/clearance/past.ts';
import { wayOffOthers } from '../../model/live/clearance/wayOffOthers.ts';
import { moveBy } from '../../model/live/commands/placement.ts';
import type { PBoundary } from '../../model/live/items/boundary.ts';
import type { PTopic } from '../../model/live/items/topic.ts';
import type { PMapDocument } from '../../model/live/map.ts';
import { lineAround } from '../../model/live/measures/edgeOf.ts';
import { branchWithCallouts } from '../../model/live/walks.ts';
import { columnsOf, gapIn, isLevel } from './columns.ts';
import { idsOf } from './placed.ts';
import type { IsInHand } from './thisPage.ts';

/** Two sides, of which neither knew what the other one did. */
export interface Sides {
  readonly mine: ReadonlySet<GuidD>;
  readonly theirs: ReadonlySet<GuidD>;
}

export type Pair = readonly [PTopic, PTopic];

export type IsMine = (pair: Pair, isOnlyUneven: boolean) => boolean;

/** How subtopics stood before the map showed what others have changed there. */
export interface Before {
  /** Their columns were level with their topic, and become so again where nobody has put anything by hand. */
  readonly level?: Level;
  /** Those of them in whose columns there was no gap. */
  readonly closed?: ReadonlySet<PTopic>;
}

interface Rules extends Before {
  /** What a hand has put there stays. */
  isGiven(topic: PTopic): boolean;
  /** This one stays even when hands have put both topics there. */
  isInHand: IsInHand;
  /** They are listed as they stand, and that may be what has to change. */
  inToldOrder(column: readonly PTopic[]): readonly PTopic[];
  /** Other pairs are left to others. Some lie on each other, of others only the column is not level any more. */
  isMine?: IsMine;
}

/** Parts what the two sides have put on each other. */
export function partSides(
  map: PMapDocument,
  sides: Sides,
  { isGiven, isInHand, inToldOrder, isMine = () => true, level = new Set(), closed = new Set() }: Rules,
): Set<PTopic> {
  const columns = columnsOf(level).filter((column) => !column.some(isGiven));
  const uneven = columns.flatMap((column) => unevenPair(column, sides));
  // One has taken away what another one was making room for. On each page it may be the other's places that hold.
  const isTorn = (column: readonly PTopic[]) =>
    column.some(({ guID }) => sides.mine.has(guID)) && column.some((topic) => closed.has(topic));
  const gaps = columns.filter(isTorn).flatMap(gapIn);
  const enclosed = enclosedPairs(map, sides, isMine);
  const pairs = [
    ...coveringPairs(map, sides).filter((pair) => isMine(pair, false)),
    ...enclosed,
    ...uneven.filter((pair) => isMine(pair, true)),
    ...gaps,
  ];

  // These two make room for each other, unless a hand has put one of them there: then the other one goes aside at the end. Off a
  // boundary also goes what a hand has put there, as it does when one person draws the boundary later.
  const yielding = new Set(pairs.filter((pair) => enclosed.includes(pair) || !pair.some(isGiven)).flat());
  const covering = new Set(pairs.filter((pair) => !uneven.includes(pair)).flat());
  const ordered = columnsOf(yielding)
    .filter((column) => column.some((topic) => covering.has(topic)))
    .flatMap((column) => keepOrder(inToldOrder(column.filter((each) => !isGiven(each)))));
  const moved = new Set(ordered.flatMap(branchWithCallouts));

  // The map makes room for them as if they were new there: where they stood before counts no more.
  const moves = makeRoom(map, new Past([...yielding, ...ordered]), { level: new Set(columns.flat()) });
  for (const topic of [...moves.keys()].flatMap(branchWithCallouts)) moved.add(topic);

  // What lies on each other already, and is left to others, stays so.
  const ids = idsOf(moved);
  const reach = { mine: new Set([...sides.mine, ...ids]), theirs: new Set([...sides.theirs, ...ids]) };
  const accepted = new Set(coveringPairs(map, reach).map(nameOf));
  for (const pair of pairs) accepted.delete(nameOf(pair));
  for (const [topic, way] of moves) moveBy(branchWithCallouts(topic), way);

  // Others would have to move with a given place, and branches on two sides of a topic make no room for each other.
  for (const pair of coveringPairs(map, reach)) {
    if (accepted.has(nameOf(pair)) || !isCovering(...pair)) continue;
    const leaving = pair.filter((each) => canLeave(each, pair) && !isInHand(each));
    // Two hands have found the same place free: one of the topics would be gone from sight.
    const topic = leaving.find((each) => !isGiven(each)) ?? leaving[0];
    if (topic) for (const each of goAside(topic)) moved.add(each);
  }
  return moved;
}

/**
 * Two who type at the same time both push the same topics about, and some of them past others. Gives those that have moved to
 * stand as they were put again.
 */
function keepOrder(column: readonly PTopic[]): PTopic[] {
  if (!isUpset(column)) return [];
  const heights = column.map(({ box }) => box.center.y).sort((a, b) => a - b);
  let last = Number.NEGATIVE_INFINITY;
  return column.filter((topic, place) => {
    const { y } = topic.box.center;
    // Of two at the same height it would be open which one is the upper one.
    last = Math.max(heights[place] ?? y, last + 1);
    // Nobody sees less than that.
    const mustMove = Math.abs(last - y) >= 0.5;
    if (mustMove) moveBy(branchWithCallouts(topic), new Point(0, last - y));
    else last = y;
    return mustMove;
  });
}

const isUpset = (column: readonly PTopic[]): boolean =>
  column.some((topic, place) => {
    const above = column[place - 1]?.box;
    if (!above || above.center.y < topic.box.center.y) return false;
    // People may have put them side by side.
    return above.rect.left < topic.box.rect.right && topic.box.rect.left < above.rect.right;
  });

/** Both sides have kept the column level, each with what it knew. */
function unevenPair(column: readonly PTopic[], { mine, theirs }: Sides): Pair[] {
  if (isLevel(column)) return [];
  const one = column.find(({ guID }) => mine.has(guID));
  const other = column.find((topic) => topic !== one && theirs.has(topic.guID));
  return one && other ? [[one, other]] : [];
}

const nameOf = (pair: readonly PTopic[]) =>
  pair
    .map(({ guID }) => guID)
    .sort()
    .join(' ');

/** It takes along what hangs on it. */
const canLeave = (topic: PTopic, pair: Pair) => {
  const branch = branchWithCallouts(topic);
  return !pair.every((each) => branch.includes(each));
};

const isCovering = (a: PTopic, b: PTopic) => boxOf(a).isIntersecting(boxOf(b));

/** To the nearest clear place above or below, so that nothing else has to move. Gives all that have moved. */
function goAside(topic: PTopic): readonly PTopic[] {
  const branch = branchWithCallouts(topic);
  const way = wayOffOthers(branch, ['up', 'down']);
  moveBy(branch, way);
  return branch;
}

const isConcerned = ({ mine, theirs }: Sides, id: GuidD) => mine.has(id) || theirs.has(id);

const areApart = ({ mine, theirs }: Sides, topics: readonly PTopic[]) =>
  topics.some(({ guID }) => mine.has(guID)) && topics.some(({ guID }) => theirs.has(guID));

/** A topic that both sides have changed may be in the way of everything. */
function coveringPairs({ topics }: PMapDocument, sides: Sides): Pair[] {
  const visible = topics.filter(({ isVisible }) => isVisible);
  const concerned = visible.some((topic) => areApart(sides, [topic]))
    ? visible
    : visible.filter(({ guID }) => isConcerned(sides, guID));
  const pairs: Pair[] = [];
  const boxed = concerned.map((topic) => ({ topic, box: boxOf(topic) }));
  /** Those that reach down to the next one. */
  let above: typeof boxed = [];
  for (const next of boxed.toSorted((a, b) => a.box.top - b.box.top)) {
    above = above.filter(({ box }) => box.bottom >= next.box.top);
    for (const { topic, box } of above)
      if (box.isIntersecting(next.box) && areApart(sides, [topic, next.topic]))
        pairs.push([topic, next.topic]);
    above.push(next);
  }
  return pairs;
}

/**
 * Topics with a boundary, each with another topic through which it runs, or around it: one side has changed the other topic, and
 * the other side something in the branch with the boundary.
 */
function enclosedPairs({ boundaries, topics }: PMapDocument, sides: Sides, isMine: IsMine): Pair[] {
  if (boundaries.length === 0) return [];
  const concerned = topics
    .filter(({ guID, isVisible }) => isConcerned(sides, guID) && isVisible)
    .map((topic) => ({ topic, box: boxOf(topic) }));
  const around = ({ parents, callouts, boundaryShape }: PBoundary, host: PTopic): Pair[] => {
    const area = host.box.branchArea(boxOf).grownBy(MARGIN.branch);
    const near = concerned.filter(({ box }) => box.isIntersecting(area));
    // Most topics are far away.
    if (near.length === 0) return [];
    const inside = new Set([...parents, ...callouts].flatMap(branchWithCallouts));
    const line = lineAround([host], boundaryShape.getValue(), boxOf);
    const branch = branchWithCallouts(host);
    const isPair = (other: PTopic) =>
      branch.some((topic) => areApart(sides, [topic, other]) && isMine([topic, other], false));
    return near
      .filter(({ topic, box }) => !inside.has(topic) && isThroughOrAround(line, box) && isPair(topic))
      .map(({ topic }) => [host, topic]);
  };
  // Between siblings that share a boundary may stand others: room is made around each branch.
  return boundaries
    .filter(({ isVisible }) => isVisible)
    .flatMap((boundary) => boundary.parents.flatMap((host) => around(boundary, host)));
}
