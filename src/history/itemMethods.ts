/** Applies structural actions to items that are there: deletes them, moves them or hangs them elsewhere. */
import { readWhole } from '../foundation/coordinates.ts';
import { GuidD } from '../foundation/guid.ts';
import { Point } from '../foundation/point.ts';
import {
  positionFromMoveUndoRedoWith,
  positionFromReparentUndoRedoWith,
} from '../model/live/commands/moveBranch.ts';
import { canHangOn } from '../model/live/commands/reparent.ts';
import { type IMapItem, isBoundary, isTopic } from '../model/live/item.ts';
import type { PBoundary } from '../model/live/items/boundary.ts';
import { PCustomProperty } from '../model/live/items/customProperties.ts';
import type { PTopic } from '../model/live/items/topic.ts';
import { setParent } from '../model/live/items/topicTree.ts';
import { refreshVisibility } from '../model/live/visibility.ts';
import { isMapItem } from '../model/live/walks.ts';
import { TRMethodAliasEnum as Method } from '../model/properties/edits.ts';
import { ICON_METHODS } from './iconMethods.ts';
import type { Replay } from './replay.ts';

export type MethodOf<Item> = (item: Item, values: readonly string[], replay: Replay) => void;

/** Hangs a topic where an action says. When it hangs there already it still goes last, as it did in the first place. */
export function hang(topic: PTopic, parent: GuidD, topicType: number, replay: Replay): void {
  const host = replay.map.getMapItemByUID(parent);
  // Two people may have hung two topics on each other at the same moment.
  if (host && !canHangOn(topic, host)) return;
  setParent(topic, host, topicType);
  refreshVisibility(topic);
}

const reparent: MethodOf<PTopic> = (topic, [, , , center, type = '', parent = ''], replay) => {
  const place = Point.parseN(center);
  if (!place) return;
  const change = () => {
    hang(topic, GuidD.from(parent), readWhole(type), replay);
    replay.restoreOrder();
  };
  positionFromReparentUndoRedoWith(topic, place, { animate: !replay.isImmediate }, change);
};

const reattach: MethodOf<PTopic> = (topic, [, , type = '', parent = ''], replay) =>
  replay.changeInFade(topic, () => hang(topic, GuidD.from(parent), readWhole(type), replay));

const MOVES_ONE: ReadonlySet<number> = new Set([
  Method.method_Switch_Topic_Position,
  Method.method_SwitchBack_Topic_Position,
]);

const move: MethodOf<PTopic> = (topic, [oldCenter, moveType = '', center], replay) => {
  const [before, after] = [Point.parseN(oldCenter), Point.parseN(center)];
  if (!before || !after) return;
  // The places are cut to whole numbers, and the topic may have another size by now: only the way between them counts.
  const from = topic.box.center;
  const to = from.plus(after.minus(before));
  if (MOVES_ONE.has(replay.kind)) {
    positionFromMoveUndoRedoWith(topic, readWhole(moveType), from, to, { animate: !replay.isImmediate });
  } else replay.move(topic, { from, to, update: (place) => topic.box.setCenter(place) });
};

const TOPIC_METHODS: Readonly<Record<number, MethodOf<PTopic>>> = {
  ...ICON_METHODS,
  [Method.method_Switch_Topic_Parent]: reparent,
  [Method.method_SwitchBack_Topic_Parent]: reparent,
  [Method.method_Switch_Topic_Position]: move,
  [Method.method_SwitchBack_Topic_Position]: move,
  [Method.method_Switch_Topic_Detach]: reattach,
  [Method.method_SwitchBack_Topic_Reattach]: reattach,
};

const encloseOthers: MethodOf<PBoundary> = (boundary, [, parents], replay) => {
  const topics = replay.map.getTopicsByUID(GuidD.parseNGuids(parents));
  if (topics.length === 0) return;
  const change = () => boundary.setParentsP(topics);
  if (SWITCHES_BOUNDARY.has(replay.kind)) replay.changeInFade(boundary, change);
  else change();
};

const SWITCHES_BOUNDARY: ReadonlySet<number> = new Set([
  Method.method_Switch_Boundary_Parents,
  Method.method_SwitchBack_Boundary_Parents,
]);

const DELETES: ReadonlySet<number> = new Set([
  Method.method_Delete_Topic,
  Method.method_Delete_Relation,
  Method.method_Delete_Boundary,
]);

const DELETES_CREATED: ReadonlySet<number> = new Set([
  Method.method_DeleteCreated_Topic,
  Method.method_DeleteCreated_Relation,
  Method.method_DeleteCreated_Boundary,
]);

const DELETES_CUSTOM_PROPERTY: ReadonlySet<number> = new Set([
  Method.method_DeleteCreated_CustomProperty,
  Method.method_Delete_CustomProperty,
]);

/** A method that does not fit the item does nothing, and so does creating an item that is there. */
export function applyMethod(item: IMapItem, alias: number, values: readonly string[], replay: Replay): void {
  if (item instanceof PCustomProperty) {
    if (DELETES_CUSTOM_PROPERTY.has(alias)) item.delete();
  } else if (!isMapItem(item)) return;
  else if (DELETES.has(alias)) replay.delete(item);
  else if (DELETES_CREATED.has(alias)) replay.deleteCreated(item);
  else if (isTopic(item)) TOPIC_METHODS[alias]?.(item, values, replay);
  else if (isBoundary(item) && SWITCHES_BOUNDARY.has(alias)) encloseOthers(item, values, replay);
}
