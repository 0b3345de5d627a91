/**
 * The map doesn't show what others do while the user drags something, so topics may be dropped in a column that others have sorted
 * meanwhile. Their order comes first: the column takes it over, and the dropped topics join it where they belong among the others.
 */
import { type MapPoint, Point } from '../../foundation/geometry/point.ts';
import { Past } from '../../model/live/clearance/past.ts';
import { noteChanges } from '../../model/live/clearance.ts';
import { isTopic } from '../../model/live/item.ts';
import type { Topic } from '../../model/live/items/topic.ts';
import type { MindMap } from '../../model/live/map.ts';
import type { MapChange } from '../../model/live/mapJournal.ts';
import { moveAside } from '../../model/live/placement/moveAside.ts';
import { moveBy } from '../../model/live/placement/placement.ts';
import { coversAny, isAtColumn } from '../../model/live/placement/settleMoved.ts';
import { sideOf, sidesWith, sortedByHeight } from '../../model/live/placement/siblingOrder.ts';
import { branchWithCallouts } from '../../model/live/walks.ts';
import { movesOrReparents } from '../../model/properties/edits.ts';
import { idsOf } from '../overlaps/placed.ts';
import type { TopicPlaces } from '../places/topicPlaces.ts';
import { putInOrder } from '../undo/putInOrder.ts';
import { centersBefore, isOnLine, NOT_RECORDED } from '../undo/settleAmongOthers.ts';
import { MAP_ID, NOT_BY_USER, placeKeyOf, type SharedValues } from '../values.ts';

interface Drop {
  readonly kind: number;
  readonly changes: readonly MapChange[];
  /** The topics that the user has dropped, without what hangs on them. */
  readonly dropped: readonly Topic[];
  /** All others that have moved, to make room or to close a gap. */
  readonly madeRoom: readonly Topic[];
}

interface DropParts {
  readonly map: MindMap;
  readonly values: SharedValues;
  readonly places: TopicPlaces;
}

/** Returns the topics that this has moved: none if others have not sorted the columns in which topics have made room for the drop. */
export function dropAmongOthers(drop: Drop, parts: DropParts): ReadonlySet<Topic> {
  const { kind, changes, dropped, madeRoom } = drop;
  const { map, places, values } = parts;
  const parents = new Set(madeRoom.map(({ parentTopic }) => parentTopic).filter(isTopic));
  // Those that others have deleted are still on the map.
  const siblings = [...parents]
    .flatMap(({ children }) => children)
    .filter((each) => !dropped.includes(each) && !values.isDeleted(each.id));
  if (!isSortedByOthers(siblings, places)) return new Set();
  const before = formerCenters(drop, places);
  return map.journal.record(kind, 'sync', () => {
    const past = new Past();
    takeOverOrder(drop, siblings, past, parts);
    for (const topic of dropped) past.noteMoved(topic, before);
    for (const each of changes) noteChanges(past, each);
    const { changesSoFar } = map.journal;
    const centers = changesSoFar ? centersBefore([changesSoFar]) : new Map<Topic, MapPoint>();
    moveAside(NOT_RECORDED, map, past, new Map([...centers].filter(([topic]) => !isOnLine(topic))));
    return new Set(map.journal.changesSoFar?.boxes.keys());
  });
}

/** Whether the siblings have another order by the shared values than the map shows. */
const isSortedByOthers = (siblings: readonly Topic[], places: TopicPlaces): boolean =>
  siblings.some((topic) => places.isOutdated(topic)) &&
  [...sidesWith(siblings)].some((side) => {
    const shown = sortedByHeight(side.filter((topic) => siblings.includes(topic)));
    const heights = shown.map((topic) => (centerAmongOthers(topic, places) ?? topic.box.center).y);
    return heights.some((y, index) => index > 0 && y < (heights[index - 1] ?? y));
  });

const centerAmongOthers = (topic: Topic, places: TopicPlaces, parent = topic.parentTopic) =>
  parent ? places.centerBeside(topic, parent) : undefined;

/** Where the dropped topics stood in the column that others have sorted. */
function formerCenters({ dropped, changes }: Drop, places: TopicPlaces): ReadonlyMap<Topic, MapPoint> {
  const formerParentOf = (topic: Topic) => changes.map(({ parents }) => parents.get(topic)).find(isTopic);
  return new Map(
    dropped.flatMap((topic) => {
      const center = centerAmongOthers(topic, places, formerParentOf(topic));
      return center ? [[topic, center]] : [];
    }),
  );
}

/** Puts the siblings where others have put them, and the dropped topics among them. Those that are far from any column stay there. */
function takeOverOrder(
  { dropped, madeRoom }: Drop,
  siblings: readonly Topic[],
  past: Past,
  { map, values, places }: DropParts,
): void {
  const movedByOthers = idsOf(
    siblings.filter(
      (topic) =>
        places.isOutdated(topic) && movesOrReparents(values.get(placeKeyOf(topic))?.kind ?? NOT_BY_USER),
    ),
  );
  const { draggedTopics } = map.overlays;
  // Subtopics of selected topics stay behind. Without a drag, the topics have moved by keys, with all that hangs on them.
  const movedWith = (topic: Topic) =>
    branchWithCallouts(topic).filter((each) => draggedTopics.size === 0 || draggedTopics.has(each));
  const isWhole = (topic: Topic) => movedWith(topic).length === branchWithCallouts(topic).length;
  const ways = dropped.map((topic) => [topic, wayFromParent(topic)] as const);
  const groups = neighboursAmong(dropped.filter(isWhole)).map((group) => {
    const [{ parentTopic }] = group;
    const others = sideOf(group[0]).filter((topic) => !dropped.includes(topic));
    return {
      group,
      others,
      order: new Map([[parentTopic?.id ?? MAP_ID, parentTopic?.children.map(({ id }) => id) ?? []]]),
      isJoining: group.some((topic) => isAtColumn(topic, others)),
    };
  });
  places.noteOthersPlaces(dropped);
  places.place([...madeRoom, ...siblings]);
  // The parent may have made room for the drop, too.
  for (const [topic, way] of ways) moveBy(movedWith(topic), way.minus(wayFromParent(topic)));
  const pinned = new Set(dropped);
  for (const { group, others, order, isJoining } of groups) {
    if (isJoining) putInOrder(group, order, movedByOthers);
    // Topics that were dropped further out, among the subtopics of their siblings, get room there.
    if (isJoining || coversAny(group, others.flatMap(branchWithCallouts)))
      for (const topic of group) pinned.delete(topic);
  }
  for (const topic of pinned) past.pin(topic);
}

/** Groups of dropped topics that stand right below each other: they stay together among the others. */
function neighboursAmong(dropped: readonly Topic[]): [Topic, ...Topic[]][] {
  const groups: [Topic, ...Topic[]][] = [];
  for (const topic of sortedByHeight(dropped)) {
    const side = sortedByHeight(sideOf(topic));
    const above = side[side.indexOf(topic) - 1];
    const group = groups.find((each) => above && each.includes(above));
    if (group) group.push(topic);
    else groups.push([topic]);
  }
  return groups;
}

const wayFromParent = ({ box, parentTopic }: Topic): Point =>
  box.center.minus(parentTopic?.box.center ?? new Point());
