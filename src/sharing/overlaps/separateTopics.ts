/**
 * Moves topics apart that lie on each other because people have placed them without knowing of each other. `overlapResolver`
 * decides which page does it.
 */
import { isThroughOrAround } from '../../foundation/geometry/hull.ts';
import { Point } from '../../foundation/geometry/point.ts';
import type { Guid } from '../../foundation/guid.ts';
import { MARGIN } from '../../model/live/clearance/column.ts';
import { Change } from '../../model/live/clearance/footprint.ts';
import { makeRoom } from '../../model/live/clearance/makeRoom.ts';
import { offsetToFreePlace } from '../../model/live/clearance/offsetToFreePlace.ts';
import { Past } from '../../model/live/clearance/past.ts';
import { USUAL_RULES } from '../../model/live/clearance/roomRules.ts';
import type { Boundary } from '../../model/live/items/boundary.ts';
import type { Topic } from '../../model/live/items/topic.ts';
import type { MindMap } from '../../model/live/map.ts';
import { boundaryCorners } from '../../model/live/measures/boundaryCorners.ts';
import { boxWithImage } from '../../model/live/measures/boxWithImage.ts';
import { moveBy } from '../../model/live/placement/placement.ts';
import { sideOf, sidesWith } from '../../model/live/placement/siblingOrder.ts';
import { branchWithCallouts } from '../../model/live/walks.ts';
import type { IsInHand } from '../sharingPorts.ts';
import { gapIn, isCentered } from './columns.ts';
import { idsOf } from './placed.ts';

/** What was changed here, and what others have changed, neither knowing of the other. */
export interface ChangedTopics {
  readonly mine: ReadonlySet<Guid>;
  readonly theirs: ReadonlySet<Guid>;
}

export type Pair = readonly [Topic, Topic];

/**
 * Whether this page has to move the two topics apart; otherwise another page does. If `isOnlyUneven`, they don't lie on each
 * other, but their column is not centred any more.
 */
export type IsMine = (pair: Pair, isOnlyUneven: boolean) => boolean;

/** How subtopics stood before the map showed what others have changed there. */
export interface ColumnsBefore {
  /**
   * The columns that were centred on their topic. They become centred again, unless somebody has placed one of their topics by
   * hand, be it elsewhere: then the others stay where they are.
   */
  readonly centered?: readonly (readonly Topic[])[];
  /** Subtopics whose column was centred and had no gap. */
  readonly closed?: ReadonlySet<Topic>;
}

interface Rules extends ColumnsBefore {
  /** Whether somebody has put the topic there by hand, so that it stays. */
  isPlacedByHand(topic: Topic): boolean;
  /** A topic that the user holds stays, even when both topics were placed by hand. */
  isInHand: IsInHand;
  /** Sorts subtopics in the order that people have given them, as their present places may be wrong. */
  inSharedOrder(column: readonly Topic[]): readonly Topic[];
  isMine?: IsMine;
}

/** The pairs of topics that this page has to move, by what is wrong with them. */
interface FoundPairs {
  /** They lie on each other. */
  readonly covering: readonly Pair[];
  /** The second one lies in a boundary around the first one, and doesn't belong there. */
  readonly enclosed: readonly Pair[];
  /** Their column is not centred any more. */
  readonly uneven: readonly Pair[];
  /** There is a gap between them. */
  readonly torn: readonly Pair[];
}

/** Moves topics apart that people have put on each other. Returns all that have moved. */
export function separateTopics(map: MindMap, changed: ChangedTopics, rules: Rules): Set<Topic> {
  const { centered = [], isPlacedByHand } = rules;
  const isUnarranged = (column: readonly Topic[]) => !column.some(isPlacedByHand);
  const columns = [...sidesWith(centered.filter(isUnarranged).flat())].filter(isUnarranged);
  const pairs = findPairs(map, changed, columns, rules);
  const found = Object.values(pairs).flat();
  if (found.length === 0) return new Set();
  // Pairs that lie on each other already, but are left to other pages, stay as they are.
  const all = idsOf(map.topics);
  const leftToOthers = new Set(coveringPairs(map, { mine: all, theirs: all }).map(nameOf));
  for (const pair of found) leftToOthers.delete(nameOf(pair));
  const yielding = topicsToYield(pairs, isPlacedByHand);
  const ordered = [...restoreOrders(yielding, pairs, rules), ...putBesideSiblings(pairs.covering, rules)];
  const toPlace = [...yielding, ...ordered];
  // Loose ideas stay in their column, and those below go down, as when one of them gets longer. But out of a boundary of others they go.
  const enclosed = new Set(pairs.enclosed.map(([, topic]) => topic));
  const staysInColumn = (topic: Topic) => topic.isFloating && !enclosed.has(topic);
  const past = new Past();
  // Room is made for the others as if they were new there, whatever their places were before.
  for (const topic of toPlace.filter((each) => !staysInColumn(each))) past.noteNew(topic);
  for (const topic of toPlace.filter(staysInColumn)) past.note(topic, Change.changed);
  // In these columns, each person has kept only the spacing that they knew.
  const inColumns = new Set(columns.flat());
  const usesDefaultSpacing = (topic: Topic) => inColumns.has(topic);
  const moves = makeRoom(map, past, { ...USUAL_RULES, usesDefaultSpacing });
  const moved = new Set([...ordered, ...moves.keys()].flatMap(branchWithCallouts));

  const ids = idsOf(moved);
  const changedOrMoved = {
    mine: new Set([...changed.mine, ...ids]),
    theirs: new Set([...changed.theirs, ...ids]),
  };
  for (const [topic, offset] of moves) moveBy(branchWithCallouts(topic), offset);

  // Some pairs remain: `makeRoom` moves nothing for topics placed by hand, or between branches on two sides of a topic.
  const remaining = coveringPairs(map, changedOrMoved).filter((pair) => !leftToOthers.has(nameOf(pair)));
  for (const topic of moveOneOfEach(remaining, rules)) moved.add(topic);
  return moved;
}

function findPairs(
  map: MindMap,
  changed: ChangedTopics,
  columns: readonly Topic[][],
  { isMine = () => true, closed = new Set() }: Rules,
): FoundPairs {
  // One person has deleted a topic while another one made room for it: if the places of the other one hold, there is a gap.
  const isTorn = (column: readonly Topic[]) =>
    column.some(({ id }) => changed.mine.has(id)) && column.some((topic) => closed.has(topic));
  return {
    covering: coveringPairs(map, changed).filter((pair) => isMine(pair, false)),
    enclosed: enclosedPairs(map, changed, isMine),
    uneven: columns.flatMap((column) => unevenPair(column, changed)).filter((pair) => isMine(pair, true)),
    torn: columns.filter(isTorn).flatMap(gapIn),
  };
}

/**
 * The topics of a pair make room for each other, unless one was placed by hand: then the other one is moved aside at the end. Out
 * of a boundary also go topics that were placed by hand, as they do when one person draws the boundary later. In uneven and torn
 * columns, nobody has placed any by hand.
 */
function topicsToYield(
  { covering, enclosed, uneven, torn }: FoundPairs,
  isPlacedByHand: Rules['isPlacedByHand'],
): ReadonlySet<Topic> {
  const isFree = (pair: Pair) => !pair.some(isPlacedByHand);
  return new Set([...covering.filter(isFree), ...enclosed, ...uneven, ...torn].flat());
}

/** Restores the order in the columns of these topics, unless they are only uneven. Returns the topics that it has moved. */
function restoreOrders(
  topics: Iterable<Topic>,
  { covering, enclosed, torn }: FoundPairs,
  { isPlacedByHand, inSharedOrder }: Rules,
): Topic[] {
  const concerned = new Set([...covering, ...enclosed, ...torn].flat());
  return [...sidesWith(topics)]
    .filter((column) => column.some((topic) => concerned.has(topic)))
    .flatMap((column) => restoreOrder(inSharedOrder(column.filter((each) => !isPlacedByHand(each)))));
}

/**
 * When somebody has put a topic on its sibling, the sibling gets a place beside it, in their order. The nearest free place might be at
 * the end of the column. Returns these siblings.
 */
function putBesideSiblings(pairs: readonly Pair[], { isPlacedByHand, inSharedOrder }: Rules): Topic[] {
  return pairs.flatMap((pair) => {
    const [placed, topic] = [pair.find(isPlacedByHand), pair.find((each) => !isPlacedByHand(each))];
    if (!placed || !topic || !sideOf(placed).includes(topic)) return [];
    const direction = inSharedOrder(pair)[0] === topic ? -1 : 1;
    const way = placed.box.rect.top + direction - topic.box.rect.top;
    if (way * direction > 0) moveBy(branchWithCallouts(topic), new Point(0, way));
    return [topic];
  });
}

/** Moves one topic of each pair that still lies on the other. Returns all that have moved. */
function moveOneOfEach(pairs: readonly Pair[], { isInHand, isPlacedByHand }: Rules): Topic[] {
  const moved: Topic[] = [];
  for (const pair of pairs) {
    if (!isCovering(...pair)) continue;
    const leaving = pair.filter((each) => canLeave(each, pair) && !isInHand(each));
    // If both were placed by hand, one has to move nevertheless, or it would be hidden.
    const topic = leaving.find((each) => !isPlacedByHand(each)) ?? leaving[0];
    if (topic) moved.push(...moveToFreePlace(topic));
  }
  return moved;
}

/**
 * Brings a column back into its order: when two people type at the same time, both push the same topics, and some past others.
 * Returns the topics that it has moved.
 */
function restoreOrder(column: readonly Topic[]): Topic[] {
  if (!isOutOfOrder(column)) return [];
  const heights = column.map(({ box }) => box.center.y).sort((a, b) => a - b);
  let last = Number.NEGATIVE_INFINITY;
  return column.filter((topic, index) => {
    const { y } = topic.box.center;
    // Two topics must not have the same height, or their order would be undefined.
    last = Math.max(heights[index] ?? y, last + 1);
    // Smaller moves are invisible.
    const mustMove = Math.abs(last - y) >= 0.5;
    if (mustMove) moveBy(branchWithCallouts(topic), new Point(0, last - y));
    return mustMove;
  });
}

const isOutOfOrder = (column: readonly Topic[]): boolean =>
  column.some((topic, index) => {
    const above = column[index - 1]?.box;
    if (!above || above.center.y < topic.box.center.y) return false;
    // Topics that stand side by side are in order.
    return above.rect.left < topic.box.rect.right && topic.box.rect.left < above.rect.right;
  });

/**
 * One topic of `mine` and one of `theirs`, if their column is not centred: both have centred it, but only with the topics they
 * knew.
 */
function unevenPair(column: readonly Topic[], { mine, theirs }: ChangedTopics): Pair[] {
  if (isCentered(column)) return [];
  const one = column.find(({ id }) => mine.has(id));
  const other = column.find((topic) => topic !== one && theirs.has(topic.id));
  return one && other ? [[one, other]] : [];
}

const nameOf = (pair: readonly Topic[]) =>
  pair
    .map(({ id }) => id)
    .sort()
    .join(' ');

/** False if the other topic of the pair hangs on this one, and would move along. */
const canLeave = (topic: Topic, pair: Pair) => {
  const branch = branchWithCallouts(topic);
  return !pair.every((each) => branch.includes(each));
};

const isCovering = (a: Topic, b: Topic) => boxWithImage(a).isIntersecting(boxWithImage(b));

/** Moves a branch to the nearest free place above or below, so that nothing else has to move. Returns all that have moved. */
function moveToFreePlace(topic: Topic): readonly Topic[] {
  const branch = branchWithCallouts(topic);
  const offset = offsetToFreePlace(branch, ['up', 'down']);
  moveBy(branch, offset);
  return branch;
}

const isConcerned = ({ mine, theirs }: ChangedTopics, id: Guid) => mine.has(id) || theirs.has(id);

const areChangedByBoth = ({ mine, theirs }: ChangedTopics, topics: readonly Topic[]) =>
  topics.some(({ id }) => mine.has(id)) && topics.some(({ id }) => theirs.has(id));

/** Topics of `mine` that lie on topics of `theirs`. One that is in both is compared with all topics of the map. */
function coveringPairs({ topics }: MindMap, changed: ChangedTopics): Pair[] {
  const visible = topics.filter(({ isVisible }) => isVisible);
  const concerned = visible.some((topic) => areChangedByBoth(changed, [topic]))
    ? visible
    : visible.filter(({ id }) => isConcerned(changed, id));
  const pairs: Pair[] = [];
  const boxed = concerned.map((topic) => ({ topic, box: boxWithImage(topic) }));
  /** Topics from further up that reach down to the next one. */
  let above: typeof boxed = [];
  for (const next of boxed.toSorted((a, b) => a.box.top - b.box.top)) {
    above = above.filter(({ box }) => box.bottom >= next.box.top);
    for (const { topic, box } of above)
      if (box.isIntersecting(next.box) && areChangedByBoth(changed, [topic, next.topic]))
        pairs.push([topic, next.topic]);
    above.push(next);
  }
  return pairs;
}

/**
 * Pairs of a topic inside a boundary and one that doesn't belong there, but lies on its line or within it. Only those where one
 * side has changed the second topic, and the other side the branch of the first.
 */
function enclosedPairs({ boundaries, topics }: MindMap, changed: ChangedTopics, isMine: IsMine): Pair[] {
  if (boundaries.length === 0) return [];
  const concerned = topics
    .filter(({ id, isVisible }) => isConcerned(changed, id) && isVisible)
    .map((topic) => ({ topic, box: boxWithImage(topic) }));
  const around = ({ enclosed, callouts, boundaryShape }: Boundary, parent: Topic): Pair[] => {
    const area = parent.box.branchArea(boxWithImage).grownBy(MARGIN.branch);
    const near = concerned.filter(({ box }) => box.isIntersecting(area));
    // Most topics are far away.
    if (near.length === 0) return [];
    const inside = new Set([...enclosed, ...callouts].flatMap(branchWithCallouts));
    const line = boundaryCorners([parent], boundaryShape.getValue(), boxWithImage);
    const branch = branchWithCallouts(parent);
    const isPair = (other: Topic) =>
      branch.some((topic) => areChangedByBoth(changed, [topic, other]) && isMine([topic, other], false));
    return near
      .filter(({ topic, box }) => !inside.has(topic) && isThroughOrAround(line, box) && isPair(topic))
      .map(({ topic }) => [parent, topic]);
  };
  // Other topics may stand between siblings that share a boundary, so the boundary counts around each branch alone.
  return boundaries
    .filter(({ isVisible }) => isVisible)
    .flatMap((boundary) => boundary.enclosed.flatMap((parent) => around(boundary, parent)));
}
