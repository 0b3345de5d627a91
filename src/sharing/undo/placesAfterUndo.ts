/**
 * Where an undo or redo puts topics. If nobody has changed these places since the step, all return exactly. Otherwise only the topics
 * go back that the user had moved, made or deleted, and the others make room for them from where they stand now, as after an edit.
 */
import type { MapPoint } from '../../foundation/geometry/point.ts';
import type { Guid } from '../../foundation/guid.ts';
import { Past } from '../../model/live/clearance/past.ts';
import { noteChanges } from '../../model/live/clearance.ts';
import { isAlive, isTopic } from '../../model/live/item.ts';
import type { Topic } from '../../model/live/items/topic.ts';
import type { MindMap } from '../../model/live/map.ts';
import type { MapChange } from '../../model/live/mapJournal.ts';
import { boxWithImage } from '../../model/live/measures/boxWithImage.ts';
import { moveAside } from '../../model/live/placement/moveAside.ts';
import { mirrorAfterMove } from '../../model/live/placement/moveBranch.ts';
import { putBeside } from '../../model/live/placement/putBeside.ts';
import { isAtColumn } from '../../model/live/placement/settleMoved.ts';
import { sideOf } from '../../model/live/placement/siblingOrder.ts';
import type { OpenStep } from '../../model/live/ports.ts';
import { branchWithCallouts, withoutDescendants } from '../../model/live/walks.ts';
import { movesOrReparents } from '../../model/properties/edits.ts';
import { MoveType } from '../../model/properties/viewEnums.ts';
import type { OwnStep } from '../outgoing/ownSteps.ts';
import type { ValueDraft } from '../readStep.ts';
import { ASPECT, MAP_ID, NOT_BY_USER, placeKeyOf, type SharedValues, textOfKey } from '../values.ts';
import type { PlaceToRestore } from './placeHistory.ts';
import type { UndoParts } from './planUndo.ts';

/** The siblings to whose order the undo or redo leads, by what they hang on. */
type Orders = ReadonlyMap<Guid, readonly Guid[]>;

/** Returns the places to send, and apart from them those that stay as others have left them. */
export function placesAfterUndo(
  places: readonly PlaceToRestore[],
  orders: Orders,
  step: Pick<OwnStep, 'isUndo' | 'changes' | 'keptItems' | 'middlesBefore'>,
  { map, values }: UndoParts,
): Pick<OwnStep, 'toSend' | 'leftToOthers' | 'settle'> {
  const { isUndo, changes, keptItems, middlesBefore } = step;
  const [toSend, leftToOthers]: [ValueDraft[], ValueDraft[]] = [[], []];
  const isChanged = ({ to, from }: PlaceToRestore) => (values.get(to)?.text ?? from) !== from;
  const isShown = ({ to }: PlaceToRestore) => {
    const topic = map.getTopic(to.id);
    return topic !== null && textOfKey(placeKeyOf(topic)) === textOfKey(to);
  };
  // Where two people have moved branches at the same time, and this one to another parent, the places are known from before both.
  const isKnown =
    changes.some(({ parents }) => parents.size > 0) && places.some(({ isContested }) => isContested);
  // Others have deleted a topic that the user had moved: its siblings must not make room for it.
  const isGone = ({ to, isByHand }: PlaceToRestore) => isByHand && map.getTopic(to.id) === null;
  const isAmongOthers =
    keptItems.length > 0 ||
    places.some(isGone) ||
    wouldPassNewSiblings(map, places, orders, centersBefore(changes)) ||
    (isUndo && wouldMissReturned(map, places, orders, values)) ||
    (!isKnown && places.some((place) => isChanged(place) && isShown(place)));
  const movedByOthers = new Set<Guid>();
  for (const place of places) {
    const { to, isByHand } = place;
    const isTheirs = isChanged(place) && movesOrReparents(values.get(to)?.kind ?? NOT_BY_USER);
    if (isTheirs) movedByOthers.add(to.id);
    const hasStayed = to.content.text === place.from;
    const staysAside = isAmongOthers && !isByHand;
    if (isTheirs || hasStayed || staysAside) leftToOthers.push(to);
    else toSend.push({ ...to, kind: NOT_BY_USER });
  }
  const moved = map.getTopics(toSend.map(({ id }) => id)).filter((topic) => !isOnLine(topic));
  const settle = () => {
    // The callouts of these lines have not followed the undo yet.
    for (const [line, middle] of middlesBefore) if (isAlive(line)) line.rememberMiddle(middle);
    return settleAmongOthers(map, changes, moved, (topic) => putInOrder(topic, orders, movedByOthers));
  };
  return { toSend, leftToOthers, settle: isAmongOthers ? settle : undefined };
}

/**
 * Whether topics that had only made room in the step would go past siblings that others have added since. The history has moved them
 * back already, and `before` tells from where.
 */
function wouldPassNewSiblings(
  map: MindMap,
  places: readonly PlaceToRestore[],
  orders: Orders,
  before: ReadonlyMap<Topic, MapPoint>,
): boolean {
  const known = new Set([...orders.values()].flat().concat(places.map(({ to }) => to.id)));
  const isNew = ({ id }: Topic) => !known.has(id);
  const madeRoom = new Set(places.filter(({ isByHand }) => !isByHand).map(({ to }) => to.id));
  const newSiblings = map.getTopics([...orders.keys()]).flatMap(({ children }) => children.filter(isNew));
  return newSiblings.some((added) => {
    const isAbove = ({ y }: MapPoint) => y < added.box.center.y;
    return sideOf(added).some(
      (sibling) =>
        madeRoom.has(sibling.id) &&
        isAbove(sibling.box.center) !== isAbove(before.get(sibling) ?? sibling.box.center),
    );
  });
}

/**
 * Whether topics that the user had moved would return to the wrong side of siblings that others have brought back since. These were
 * gone during the step, so its undo knows where they belong, but its redo does not.
 */
function wouldMissReturned(
  map: MindMap,
  places: readonly PlaceToRestore[],
  orders: Orders,
  values: SharedValues,
): boolean {
  const known = new Set(places.map(({ to }) => to.id));
  const isReturned = ({ id }: Topic) =>
    !known.has(id) && [ASPECT.record, ASPECT.parent].some((aspect) => values.get({ id, aspect })?.isBack);
  const byHand = map.getTopics(places.filter(({ isByHand }) => isByHand).map(({ to }) => to.id));
  return byHand.some((topic) => {
    const order = orders.get(topic.parentTopic?.id ?? MAP_ID) ?? [];
    const rank = order.indexOf(topic.id);
    const isOnWrongSide = ({ id, box }: Topic) =>
      order.includes(id) && order.indexOf(id) < rank !== box.center.y < topic.box.center.y;
    return rank >= 0 && sideOf(topic).filter(isReturned).some(isOnWrongSide);
  });
}

/** Where the topics stood before the undo or redo. */
const centersBefore = (changes: readonly MapChange[]): Map<Topic, MapPoint> =>
  new Map(
    changes
      .toReversed()
      .flatMap(({ boxes }) => Array.from(boxes, ([topic, box]) => [topic, box.getCenter()] as const)),
  );

/** Callouts of relationships and boundaries stand in no column, but follow their lines. */
const isOnLine = (topic: Topic | null) => topic?.isCallout === true && !isTopic(topic.parent);

/** For moves that are no part of an edit. */
const NOT_RECORDED: OpenStep = { addMethod() {}, addProperty() {}, flush() {} };

/** Makes room for what the undo or redo has put back or changed. `moved` are the topics that the user had moved in the step. */
function settleAmongOthers(
  map: MindMap,
  changes: readonly MapChange[],
  moved: readonly Topic[],
  restoreOrder: (topic: Topic) => void,
): ReadonlySet<Topic> {
  const made = new Set(changes.flatMap((each) => [...each.created]).filter(isTopic));
  const rehung = changes.flatMap(({ parents }) => [...parents.keys()]);
  const centers = centersBefore(changes);
  const past = new Past();
  past.haveSubtopicsFollowed = true;
  for (const topic of withoutDescendants([...new Set([...made, ...rehung, ...moved])].filter(isAlive))) {
    const { top } = boxWithImage(topic);
    restoreOrder(topic);
    const oldCenter = centers.get(topic);
    // Its subtopics stand as they did beside it, which may be on the wrong side now.
    if (oldCenter && !made.has(topic))
      mirrorAfterMove(NOT_RECORDED, { root: topic, oldCenter, moveType: MoveType.branchWithCallouts });
    if (made.has(topic))
      past.notePasted(new Map(branchWithCallouts(topic).map((each) => [each, boxWithImage(each)])));
    else if (topic.parentTopic) past.noteMoved(topic, centers);
    past.returned.set(topic, top);
  }
  for (const each of changes) noteChanges(past, each);
  moveAside(NOT_RECORDED, map, past, new Map([...centers].filter(([topic]) => !isOnLine(topic))));
  return new Set(map.journal.changesSoFar?.boxes.keys());
}

/**
 * Puts a topic where the fewest siblings are on its wrong side by their order. Of several such places, siblings that others have moved
 * since count less; then it is the one right below the nearest sibling that was above it.
 */
function putInOrder(topic: Topic, orders: Orders, movedByOthers: ReadonlySet<Guid>): void {
  const order = orders.get(topic.parentTopic?.id ?? MAP_ID) ?? [];
  const ranks = new Map(order.map((id, rank) => [id, rank]));
  const rankOf = ({ id }: Topic) => ranks.get(id) ?? -1;
  if (rankOf(topic) < 0) return;
  const side = sideOf(topic).sort((a, b) => boxWithImage(a).top - boxWithImage(b).top);
  const siblings = side.filter((each) => each !== topic && rankOf(each) >= 0);
  let above: Topic | undefined;
  // How many more are on the wrong side than if the topic stood above all of them, times the number of siblings.
  let [wrong, fewest] = [0, 0];
  for (const each of siblings) {
    const weight = siblings.length + (movedByOthers.has(each.id) ? 0 : 1);
    wrong += rankOf(each) < rankOf(topic) ? -weight : weight;
    if (wrong > fewest || (wrong === fewest && above && rankOf(each) < rankOf(above))) continue;
    fewest = wrong;
    above = each;
  }
  const sibling = above ?? siblings[0];
  if (!sibling) return;
  const isInOrder = side[side.indexOf(topic) + (above ? -1 : 1)] === sibling;
  const [first = 0, last] = [topic, sibling].map(rankOf).sort((a, b) => a - b);
  const present = new Set(topic.parentTopic?.children.map(({ id }) => id));
  const isGapClosed = order.slice(first + 1, last).some((id) => !present.has(id));
  // One that had been put further away stays there, unless that was the room of siblings that others have taken away.
  if (!isInOrder || isGapClosed || isAtColumn(topic, side)) putBeside(NOT_RECORDED, [topic], sibling, !above);
}
