import { GuidD } from '../foundation/guid.ts';
import { type IMapItem, isAlive, isTopic } from '../model/live/item.ts';
import type { PTopic } from '../model/live/items/topic.ts';
import { setParent } from '../model/live/items/topicTree.ts';
import type { Changes } from '../model/live/journal.ts';
import type { PMapDocument } from '../model/live/map.ts';
import { updateSiblingOrder } from '../model/live/placement/siblingOrder.ts';
import { TRItemTypeEnum } from '../model/properties/editEnums.ts';
import { invertKind, TRPropertyNameEnum } from '../model/properties/edits.ts';
import { ETopicType } from '../model/properties/enums.ts';
import { NO_PROPERTY_ID } from '../model/properties/fieldKinds.ts';
import {
  isMethod,
  isProperty,
  type TRAction,
  type TRMain,
  type TRProperty,
  type TRPropertyValue,
} from './changeRecords.ts';
import type { Deletions, SharingChannel } from './channel.ts';
import { exactText } from './exactPlaces.ts';
import { inverseOf } from './inversion.ts';
import { changeProperty } from './itemChanges.ts';
import { CREATIONS } from './itemCreations.ts';
import { applyMethod, DELETING_METHODS } from './itemMethods.ts';
import { applyMapMethod, changeMap } from './mapChanges.ts';
import { cellByNumber } from './propertyCells.ts';
import { Replay } from './replay.ts';
import type { SiblingOrder } from './siblingOrder.ts';
import { noteLastUser, UndoRedoEnum } from './undoRedoStack.ts';

const CAUSES: Readonly<Record<UndoRedoEnum, Changes['cause']>> = {
  [UndoRedoEnum.NO]: 'edit',
  [UndoRedoEnum.undo]: 'undo',
  [UndoRedoEnum.redo]: 'redo',
  [UndoRedoEnum.replay]: 'edit',
};

/** Properties by which other programs may move a topic. */
const PLACES: ReadonlySet<number> = new Set([
  TRPropertyNameEnum.property_Change_Topic_Position,
  TRPropertyNameEnum.property_Change_Topic_Parent,
]);
const tellsPlace = (action: TRAction) =>
  isProperty(action) && PLACES.has(action.value?.propertyName ?? NO_PROPERTY_ID);

/** Properties with several entries or lines, of which others may have changed some since the step. */
const LISTS: ReadonlySet<number> = new Set([
  TRPropertyNameEnum.property_Change_Topic_link,
  TRPropertyNameEnum.property_Change_Topic_note_html,
]);

/** Applies change records to the live map: backward for undo, forward for redo and edits made elsewhere. Records nothing. */
export class Materializer {
  /** By action, the text of a list before and after its undo. */
  readonly #undone = new Map<GuidD | undefined, Pick<TRPropertyValue, 'value' | 'oldValue'>>();

  constructor(
    private readonly map: PMapDocument,
    private readonly order: SiblingOrder,
    private readonly channel: () => SharingChannel,
  ) {}

  /** Returns what was applied: the inverse record for undo. */
  apply(mode: UndoRedoEnum, record: TRMain): TRMain {
    const isUndo = mode === UndoRedoEnum.undo;
    const applied = isUndo ? inverseOf(record) : record;
    this.showAsOne(mode, record, () => {
      const { central } = this.map;
      const touched = this.#applyActions(applied, mode);
      // Records don't have the order of siblings. For own steps it is remembered; otherwise subtopics are listed as they stand.
      if (mode === UndoRedoEnum.replay) {
        keepCentral(this.map, central);
        updateSiblingOrder(touched.filter(isTopic).filter(isAlive));
      } else this.order.restore(record, isUndo ? 'undo' : 'redo');
    });
    return applied;
  }

  /** Returns the items that were created, moved or deleted, or have got other icons. */
  #applyActions(record: TRMain, mode: UndoRedoEnum): IMapItem[] {
    const replay = new Replay(this.map, mode);
    const touched: IMapItem[] = [];
    const isOwn = mode !== UndoRedoEnum.replay;
    const deletions = deletionsIn(record);
    const staying = isOwn ? this.#stayingAfter(deletions) : undefined;
    for (const action of record.actions) {
      if (staying && action.itemGuid === staying) continue;
      if (isOwn && this.#isLeftToOthers(action, deletions)) continue;
      const item = this.#applyAction(action, replay);
      if (!item) continue;
      noteLastUser(item, record, action, this.channel());
      if (isMethod(action) || tellsPlace(action)) touched.push(item);
    }
    replay.finish();
    return touched;
  }

  /** Shows all that `work` applies as one change. Otherwise an undo of several records would be seen half done. */
  showAsOne<T>(mode: UndoRedoEnum, { mainName = 0 }: TRMain, work: () => T): T {
    const kind = mode === UndoRedoEnum.undo ? invertKind(mainName) : mainName;
    return this.map.journal.record(kind, CAUSES[mode], work);
  }

  /**
   * If the record deletes a single item, but others have worked on it: that item. No action of the record is applied to it then,
   * so that it also keeps the colour of its branch.
   */
  #stayingAfter(deletions: Deletions): GuidD | undefined {
    const [deletion, ...more] = deletions.values();
    const isStaying = deletion && more.length === 0 && this.#isLeftToOthers(deletion, deletions);
    return isStaying ? deletion.itemGuid : undefined;
  }

  #isLeftToOthers(action: TRAction, deletions: Deletions): boolean {
    const item = this.#find(action.itemType, action.itemGuid ?? GuidD.empty);
    return item !== null && this.channel().leavesToOthers?.(item, action, deletions) === true;
  }

  /** Returns the item that the action has changed. */
  #applyAction(action: TRAction, replay: Replay): IMapItem | null | undefined {
    const id = action.itemGuid ?? GuidD.empty;
    const item = this.#find(action.itemType, id);
    if (isMethod(action)) {
      const { alias = 0, exactValues = action.values, exactPlace } = action;
      const values = exactValues.map(exactText);
      if (item === this.map) applyMapMethod(this.map, alias, values);
      else if (item) applyMethod(item, alias, values, replay);
      else {
        const made = CREATIONS[alias]?.(replay, values, id);
        if (exactPlace && isTopic(made)) made.box.setPosition(exactPlace);
        return made;
      }
    } else if (isProperty(action) && action.value && item) {
      if (item === this.map) changeMap(this.map, action.value, replay);
      else if (LISTS.has(action.value.propertyName ?? 0))
        this.#changeList(item, action, action.value, replay);
      else changeProperty(item, action.value, replay);
    }
    return item;
  }

  /** Changes a list. Redo brings back what undo has removed, but nothing that others had changed before the undo. */
  #changeList(item: IMapItem, { guid: id }: TRProperty, change: TRPropertyValue, replay: Replay): void {
    const cell = cellByNumber(item, change.propertyName ?? 0);
    const found = String(cell?.getValue());
    const undone = replay.mode === UndoRedoEnum.redo ? this.#undone.get(id) : undefined;
    changeProperty(item, { ...change, ...undone }, replay);
    if (replay.mode === UndoRedoEnum.undo)
      this.#undone.set(id, { value: found, oldValue: String(cell?.getValue()) });
  }

  #find(type: number | undefined, id: GuidD): IMapItem | null {
    switch (type) {
      case TRItemTypeEnum.map:
        return this.map;
      case TRItemTypeEnum.topic:
        return this.map.getTopicByUID(id);
      case TRItemTypeEnum.relation:
        return this.map.getRelationshipByUID(id);
      case TRItemTypeEnum.boundary:
        return this.map.getBoundaryByUID(id);
      case TRItemTypeEnum.customProperty:
        return this.map.getOtherItemByUID(id);
      default:
        return null;
    }
  }
}

function deletionsIn({ actions }: TRMain): Deletions {
  const deletions = actions.filter(isMethod).filter(({ alias = 0 }) => DELETING_METHODS.has(alias));
  return new Map(deletions.map((deletion) => [deletion.itemGuid, deletion]));
}

/** An edit that was made in another copy of the map may bring a second central topic: that one floats. */
function keepCentral(map: PMapDocument, before: PTopic | null): void {
  const { central } = map;
  if (!central || !before?.isCentral || central === before || !isAlive(before)) return;
  setParent(central, null, ETopicType.floatingElement);
  setParent(before, null, ETopicType.centralElement);
}
