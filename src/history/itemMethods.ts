/** Applies structural actions to items that are there: deletes them, moves them or hangs them elsewhere. */
import { readWhole } from '../foundation/geometry/coordinates.ts';
import { GuidD } from '../foundation/guid.ts';
import { canHangOn } from '../model/live/commands/reparent.ts';
import { type IMapItem, isBoundary, isTopic } from '../model/live/item.ts';
import type { PBoundary } from '../model/live/items/boundary.ts';
import { PCustomProperty } from '../model/live/items/customProperties.ts';
import type { PTopic } from '../model/live/items/topic.ts';
import { setParent } from '../model/live/items/topicTree.ts';
import { backupBeforeMove, move, moveTo } from '../model/live/placement/moveBranch.ts';
import { refreshVisibility } from '../model/live/visibility.ts';
import { isMapItem } from '../model/live/walks.ts';
import { TRMethodAliasEnum as Method } from '../model/properties/edits.ts';
import { PMoveTypeEnum } from '../model/properties/viewEnums.ts';
import { topicSchema } from '../model/records/topicRecord.ts';
import { readPlace } from './exactPlaces.ts';
import { ICON_METHODS } from './iconMethods.ts';
import { applyListChange, ID_LIST } from './lists.ts';
import { readStored } from './readStored.ts';
import { removeItem } from './removeItem.ts';
import type { Replay } from './replay.ts';

export type MethodOf<Item> = (item: Item, values: readonly string[], replay: Replay) => void;

/** Hangs a topic where an action says, as the last child. It also becomes the last one if it hangs there already. */
export function hang(topic: PTopic, parent: GuidD, topicType: number, replay: Replay): void {
  const host = replay.map.getMapItemByUID(parent);
  // Somebody else may have hung the parent on the topic meanwhile.
  if (host && !canHangOn(topic, host)) return;
  setParent(topic, host, topicType);
  refreshVisibility(topic);
}

const reparent: MethodOf<PTopic> = (topic, [, , oldCenter, center, type = '', parent = ''], replay) => {
  const [before, after] = [readPlace(oldCenter), readPlace(center)];
  if (!before || !after) return;
  const place = topic.box.center.plus(after.minus(before));
  // Topics may change their sizes with their look, but their centres keep their distances.
  const deltas = backupBeforeMove(topic);
  hang(topic, GuidD.from(parent), readWhole(type), replay);
  move(topic, place, PMoveTypeEnum.withCallouts, deltas);
};

const reattach: MethodOf<PTopic> = (topic, [, , type = '', parent = ''], replay) =>
  hang(topic, GuidD.from(parent), readWhole(type), replay);

/** Undo restores a deleted topic. If it still exists, as others have worked on it, only its parent is restored. */
const restoreParent: MethodOf<PTopic> = (topic, [text], replay) => {
  const { refId = GuidD.empty, topicType } = readStored(topicSchema, text) ?? {};
  if (topicType !== undefined) hang(topic, refId, topicType, replay);
};

/** The topic may have another size by now than when its centre was recorded, so it moves by the offset between both places. */
const goTo: MethodOf<PTopic> = (topic, [oldCenter, moveType = '', center]) => {
  const [before, after] = [readPlace(oldCenter), readPlace(center)];
  if (!before || !after) return;
  moveTo(topic, topic.box.center.plus(after.minus(before)), readWhole(moveType));
};

const TOPIC_METHODS: Readonly<Record<number, MethodOf<PTopic>>> = {
  ...ICON_METHODS,
  [Method.method_Restore_Topic]: restoreParent,
  [Method.method_Switch_Topic_Parent]: reparent,
  [Method.method_SwitchBack_Topic_Parent]: reparent,
  [Method.method_Switch_Topic_Position]: goTo,
  [Method.method_SwitchBack_Topic_Position]: goTo,
  [Method.method_Switch_Topic_Detach]: reattach,
  [Method.method_SwitchBack_Topic_Reattach]: reattach,
};

/** Changes which topics a boundary encloses. Others may have done so, too, so only what the step has changed is applied. */
const encloseOthers: MethodOf<PBoundary> = (boundary, [before = '', after = ''], replay) => {
  const parents = applyListChange(ID_LIST, boundary.parents.map(({ guID }) => guID).join(), before, after);
  const topics = replay.map.getTopicsByUID(GuidD.parseNGuids(parents));
  if (topics.length > 0) boundary.setParentsP(topics);
};

const SWITCHES_BOUNDARY: ReadonlySet<number> = new Set([
  Method.method_Switch_Boundary_Parents,
  Method.method_SwitchBack_Boundary_Parents,
]);

export const DELETING_METHODS: ReadonlySet<number> = new Set([
  Method.method_Delete_Topic,
  Method.method_Delete_Relation,
  Method.method_Delete_Boundary,
  Method.method_DeleteCreated_Topic,
  Method.method_DeleteCreated_Relation,
  Method.method_DeleteCreated_Boundary,
]);

const DELETES_CUSTOM_PROPERTY: ReadonlySet<number> = new Set([
  Method.method_DeleteCreated_CustomProperty,
  Method.method_Delete_CustomProperty,
]);

/** A method that does not fit the item does nothing, and so does one that creates an item which exists. */
export function applyMethod(item: IMapItem, alias: number, values: readonly string[], replay: Replay): void {
  if (item instanceof PCustomProperty && DELETES_CUSTOM_PROPERTY.has(alias)) item.delete();
  else if (isMapItem(item) && DELETING_METHODS.has(alias)) removeItem(item);
  else if (isTopic(item)) TOPIC_METHODS[alias]?.(item, values, replay);
  else if (isBoundary(item) && SWITCHES_BOUNDARY.has(alias)) encloseOthers(item, values, replay);
}
