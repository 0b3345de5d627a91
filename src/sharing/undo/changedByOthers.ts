/** Whether others have changed the columns of an undone step since, so that its places can't return exactly. */
import type { MapPoint } from '../../foundation/geometry/point.ts';
import type { Topic } from '../../model/live/items/topic.ts';
import type { MindMap } from '../../model/live/map.ts';
import type { MapChange } from '../../model/live/mapJournal.ts';
import { sideOf, sidesWith } from '../../model/live/placement/siblingOrder.ts';
import { ASPECT, MAP_ID, placeKeyOf, type SharedValues, textOfKey } from '../values.ts';
import type { PlaceToRestore } from './placeHistory.ts';
import { centersBefore } from './settleAmongOthers.ts';
import type { OrdersByParent } from './siblingOrders.ts';
import type { UndoneStep, UndoParts } from './undoneStep.ts';

/** Whether the topic has got another place since the step had put it there. */
export const isPlaceChanged = ({ to, from }: PlaceToRestore, values: SharedValues): boolean =>
  (values.get(to)?.text ?? from) !== from;

/** Each line is one way in which they may have done so. */
export function haveOthersChangedColumns(
  places: readonly PlaceToRestore[],
  orders: OrdersByParent,
  { records, isUndo, changes, keptItems }: UndoneStep,
  { map, values, placeHistory }: UndoParts,
): boolean {
  return (
    keptItems.length > 0 ||
    isMovedTopicGone(map, places) ||
    (placeHistory.mayBeReordered(records) && !areInOrder(map, orders)) ||
    wouldPassNewSiblings(map, places, orders, centersBefore(changes)) ||
    (isUndo && wouldMissReturned(map, places, orders, values)) ||
    isAnyPlaceChanged(map, places, changes, values)
  );
}

/** Whether others have deleted a topic that the user had moved: its siblings must not make room for it. */
const isMovedTopicGone = (map: MindMap, places: readonly PlaceToRestore[]): boolean =>
  places.some(({ to, isByHand }) => isByHand && map.getTopic(to.id) === null);

/** Whether others have moved a topic that still hangs where the step had put it. */
function isAnyPlaceChanged(
  map: MindMap,
  places: readonly PlaceToRestore[],
  changes: readonly MapChange[],
  values: SharedValues,
): boolean {
  const isRehung = changes.some(({ parents }) => parents.size > 0);
  // Two people have moved branches at the same time, this user to another parent: the places from before both are known.
  if (isRehung && places.some(({ isContested }) => isContested)) return false;
  const isShown = ({ to }: PlaceToRestore) => {
    const topic = map.getTopic(to.id);
    return topic !== null && textOfKey(placeKeyOf(topic)) === textOfKey(to);
  };
  return places.some((place) => isPlaceChanged(place, values) && isShown(place));
}

/** Whether siblings stand in these orders, on each side of their topic. */
const areInOrder = (map: MindMap, orders: OrdersByParent): boolean =>
  [...orders].every(([parent, order]) => {
    const ranks = new Map(order.map((id, rank) => [id, rank]));
    return [...sidesWith(map.getTopic(parent)?.children ?? [])].every((side) => {
      const shown = side
        .sort((a, b) => a.box.center.y - b.box.center.y)
        .flatMap(({ id }) => ranks.get(id) ?? []);
      return shown.every((rank, index) => index === 0 || rank > (shown[index - 1] ?? 0));
    });
  });

/**
 * Whether topics that had only made room in the step would go past siblings that others have added since. The history has moved them
 * back already, and `before` tells from where.
 */
function wouldPassNewSiblings(
  map: MindMap,
  places: readonly PlaceToRestore[],
  orders: OrdersByParent,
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
  orders: OrdersByParent,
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
