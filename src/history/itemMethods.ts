/** Applies structural actions to items that are there: deletes them, moves them or hangs them elsewhere. */

import { readWhole } from '../foundation/geometry/coordinates.ts';
import { Guid } from '../foundation/guid.ts';
import { canHangOn } from '../model/live/commands/reparent.ts';
import { isBoundary, isMapItem, isTopic, type MapObject } from '../model/live/item.ts';
import type { Boundary } from '../model/live/items/boundary.ts';
import { CustomProperty } from '../model/live/items/customProperties.ts';
import type { Topic } from '../model/live/items/topic.ts';
import { setParent } from '../model/live/items/topicTree.ts';
import { moveTo, moveWithOffsets, offsetsFromRoot } from '../model/live/placement/moveBranch.ts';
import { refreshVisibility } from '../model/live/visibility.ts';
import { MethodId } from '../model/properties/edits.ts';
import { MoveType } from '../model/properties/viewEnums.ts';
import { readStored } from '../model/records/schema.ts';
import { applyListChange, ID_LIST } from '../model/records/storedLists.ts';
import { topicSchema } from '../model/records/topicRecord.ts';
import type { ApplyContext } from './applyContext.ts';
import { readPlace } from './exactPlaces.ts';
import { ICON_METHODS } from './iconMethods.ts';
import { removeItem } from './removeItem.ts';
import { HistoryMode } from './undoRedoStack.ts';

export type MethodOf<Item> = (item: Item, values: readonly string[], context: ApplyContext) => void;

/** Hangs a topic where an action says, as the last child. It also becomes the last one if it hangs there already. */
export function hang(topic: Topic, parentId: Guid, topicType: number, context: ApplyContext): void {
  const parent = context.map.getItem(parentId);
  // Somebody else may have hung the parent on the topic meanwhile.
  if (parent && !canHangOn(topic, parent)) return;
  setParent(topic, parent, topicType);
  refreshVisibility(topic);
}

const reparent: MethodOf<Topic> = (topic, [, , oldCenter, center, type = '', parent = ''], context) => {
  const [before, after] = [readPlace(oldCenter), readPlace(center)];
  if (!before || !after) return;
  const place = topic.box.center.plus(after.minus(before));
  // Topics may change their sizes with their look, but their centres keep their distances.
  const deltas = offsetsFromRoot(topic);
  hang(topic, Guid.from(parent), readWhole(type), context);
  moveWithOffsets(topic, place, MoveType.branchWithCallouts, deltas);
};

const reattach: MethodOf<Topic> = (topic, [, , type = '', parent = ''], context) =>
  hang(topic, Guid.from(parent), readWhole(type), context);

/**
 * Undo restores a deleted topic. If it still exists, as others have worked on it, only its parent is restored, and its line
 * colour: a paste may have given it that of a new branch. A record from elsewhere changes nothing of a topic that exists.
 */
const restoreParent: MethodOf<Topic> = (topic, [text], context) => {
  if (context.mode === HistoryMode.replay) return;
  const { refId = Guid.empty, topicType, lineColor } = readStored(topicSchema, text) ?? {};
  if (topicType === undefined) return;
  // Computes an automatic colour first: the journal leaves out values that were never shown, so others would miss the change.
  topic.lineColor.getValue();
  topic.lineColor.setUserValue(lineColor);
  hang(topic, refId, topicType, context);
};

/** The topic may have another size by now than when its centre was recorded, so it moves by the offset between both places. */
const goTo: MethodOf<Topic> = (topic, [oldCenter, moveType = '', center]) => {
  const [before, after] = [readPlace(oldCenter), readPlace(center)];
  if (!before || !after) return;
  moveTo(topic, topic.box.center.plus(after.minus(before)), readWhole(moveType));
};

const TOPIC_METHODS: Readonly<Record<number, MethodOf<Topic>>> = {
  ...ICON_METHODS,
  [MethodId.method_Restore_Topic]: restoreParent,
  [MethodId.method_Switch_Topic_Parent]: reparent,
  [MethodId.method_SwitchBack_Topic_Parent]: reparent,
  [MethodId.method_Switch_Topic_Position]: goTo,
  [MethodId.method_SwitchBack_Topic_Position]: goTo,
  [MethodId.method_Switch_Topic_Detach]: reattach,
  [MethodId.method_SwitchBack_Topic_Reattach]: reattach,
};

/** Changes which topics a boundary encloses. Others may have done so, too, so only what the step has changed is applied. */
const encloseOthers: MethodOf<Boundary> = (boundary, [before = '', after = ''], context) => {
  const parents = applyListChange(ID_LIST, boundary.enclosed.map(({ id }) => id).join(), before, after);
  const topics = context.map.getTopics(Guid.parseNGuids(parents));
  if (topics.length > 0) boundary.enclose(topics);
};

const SWITCHES_BOUNDARY: ReadonlySet<number> = new Set([
  MethodId.method_Switch_Boundary_Parents,
  MethodId.method_SwitchBack_Boundary_Parents,
]);

export const DELETING_METHODS: ReadonlySet<number> = new Set([
  MethodId.method_Delete_Topic,
  MethodId.method_Delete_Relation,
  MethodId.method_Delete_Boundary,
  MethodId.method_DeleteCreated_Topic,
  MethodId.method_DeleteCreated_Relation,
  MethodId.method_DeleteCreated_Boundary,
]);

const DELETES_CUSTOM_PROPERTY: ReadonlySet<number> = new Set([
  MethodId.method_DeleteCreated_CustomProperty,
  MethodId.method_Delete_CustomProperty,
]);

/** A method that does not fit the item does nothing, and so does one that creates an item which exists. */
export function applyMethod(
  item: MapObject,
  kind: number,
  values: readonly string[],
  context: ApplyContext,
): void {
  if (item instanceof CustomProperty && DELETES_CUSTOM_PROPERTY.has(kind)) item.delete();
  else if (isMapItem(item) && DELETING_METHODS.has(kind)) removeItem(item);
  else if (isTopic(item)) TOPIC_METHODS[kind]?.(item, values, context);
  else if (isBoundary(item) && SWITCHES_BOUNDARY.has(kind)) encloseOthers(item, values, context);
}
