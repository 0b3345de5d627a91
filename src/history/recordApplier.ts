import { Guid } from '../foundation/guid.ts';
import { isAlive, isTopic, type MapObject } from '../model/live/item.ts';
import type { Topic } from '../model/live/items/topic.ts';
import { setParent } from '../model/live/items/topicTree.ts';
import type { MindMap } from '../model/live/map.ts';
import type { MapChange } from '../model/live/mapJournal.ts';
import { updateSiblingOrder } from '../model/live/placement/siblingOrder.ts';
import { cellByNumber } from '../model/live/propertyCells.ts';
import { ItemType } from '../model/properties/editEnums.ts';
import { invertKind, PropertyId } from '../model/properties/edits.ts';
import { TopicType } from '../model/properties/enums.ts';
import { NO_PROPERTY_ID } from '../model/properties/fieldKinds.ts';
import { LIST_PROPERTIES } from '../model/records/storedLists.ts';
import { ApplyContext } from './applyContext.ts';
import {
  type EditAction,
  type EditRecord,
  getCopy,
  isMethod,
  isProperty,
  type PropertyAction,
  type ValueChange,
} from './changeRecords.ts';
import type { Deletions, SharingChannel } from './channel.ts';
import { exactText } from './exactPlaces.ts';
import { inverseOf } from './inversion.ts';
import { changeProperty } from './itemChanges.ts';
import { CREATIONS } from './itemCreations.ts';
import { applyMethod, DELETING_METHODS } from './itemMethods.ts';
import { applyMapMethod, changeMap } from './mapChanges.ts';
import type { RememberedOrder } from './rememberedOrder.ts';
import { HistoryMode, noteLastUser } from './undoRedoStack.ts';

const CAUSES: Readonly<Record<HistoryMode, MapChange['cause']>> = {
  [HistoryMode.none]: 'edit',
  [HistoryMode.undo]: 'undo',
  [HistoryMode.redo]: 'redo',
  [HistoryMode.replay]: 'edit',
};

/** Properties by which other programs may move a topic. */
const PLACES: ReadonlySet<number> = new Set([
  PropertyId.property_Change_Topic_Position,
  PropertyId.property_Change_Topic_Parent,
]);
const tellsPlace = (action: EditAction) =>
  isProperty(action) && PLACES.has(action.value?.kind ?? NO_PROPERTY_ID);

/** Whether the property has several entries or lines, of which others may have changed some since the step. */
const hasEntries = (property: number) =>
  property in LIST_PROPERTIES || property === PropertyId.property_Change_Topic_note_html;

/** Applies change records to the live map: backward for undo, forward for redo and edits made elsewhere. Records nothing. */
export class RecordApplier {
  /** By action, the text of a list before and after its undo. */
  readonly #undone = new Map<Guid | undefined, Pick<ValueChange, 'value' | 'oldValue'>>();

  constructor(
    private readonly map: MindMap,
    private readonly order: RememberedOrder,
    private readonly channel: () => SharingChannel,
  ) {}

  /** Returns what was applied: the inverse record for undo, with lists as they are now. */
  apply(mode: HistoryMode, record: EditRecord): EditRecord {
    const isUndo = mode === HistoryMode.undo;
    const applied = isUndo ? inverseOf(record) : getCopy(record);
    this.showAsOne(mode, record, () => {
      const { central } = this.map;
      const touched = this.#applyActions(applied, mode);
      // Records don't have the order of siblings. For own steps it is remembered; otherwise subtopics are listed as they stand.
      if (mode === HistoryMode.replay) {
        keepCentral(this.map, central);
        updateSiblingOrder(touched.filter(isTopic).filter(isAlive));
      } else this.order.restore(record, isUndo ? 'undo' : 'redo');
    });
    return applied;
  }

  /** Returns the items that were created, moved or deleted, or have got other icons. */
  #applyActions(record: EditRecord, mode: HistoryMode): MapObject[] {
    const context = new ApplyContext(this.map, mode);
    const touched: MapObject[] = [];
    const isOwn = mode !== HistoryMode.replay;
    const deletions = deletionsIn(record);
    const staying = isOwn ? this.#stayingAfter(deletions) : undefined;
    for (const action of record.actions) {
      if (staying && action.itemGuid === staying) continue;
      if (isOwn && this.#isLeftToOthers(action, deletions)) continue;
      const item = this.#applyAction(action, context);
      if (!item) continue;
      noteLastUser(item, record, action, this.channel());
      if (isMethod(action) || tellsPlace(action)) touched.push(item);
    }
    context.finish();
    return touched;
  }

  /** Shows all that `work` applies as one change. Otherwise an undo of several records would be seen half done. */
  showAsOne<T>(mode: HistoryMode, { kind = 0 }: EditRecord, work: () => T): T {
    const shownKind = mode === HistoryMode.undo ? invertKind(kind) : kind;
    return this.map.journal.record(shownKind, CAUSES[mode], work);
  }

  /**
   * If the record deletes a single item, but others have worked on it: that item. No action of the record is applied to it then,
   * so that it also keeps the colour of its branch.
   */
  #stayingAfter(deletions: Deletions): Guid | undefined {
    const [deletion, ...more] = deletions.values();
    const isStaying = deletion && more.length === 0 && this.#isLeftToOthers(deletion, deletions);
    return isStaying ? deletion.itemGuid : undefined;
  }

  #isLeftToOthers(action: EditAction, deletions: Deletions): boolean {
    const item = this.#find(action.itemType, action.itemGuid ?? Guid.empty);
    return item !== null && this.channel().leavesToOthers?.(item, action, deletions) === true;
  }

  /** Returns the item that the action has changed. */
  #applyAction(action: EditAction, context: ApplyContext): MapObject | null | undefined {
    const id = action.itemGuid ?? Guid.empty;
    const item = this.#find(action.itemType, id);
    if (isMethod(action)) {
      const { kind = 0, exactValues = action.values, exactPlace } = action;
      const values = exactValues.map(exactText);
      if (item === this.map) applyMapMethod(this.map, kind, values);
      else if (item) applyMethod(item, kind, values, context);
      // Other programs may name an existing item by a wrong type. Made anew, it would be on the map twice.
      else if (!this.map.getItem(id)) {
        const made = CREATIONS[kind]?.(context, values, id);
        if (exactPlace && isTopic(made)) made.box.setPosition(exactPlace);
        return made;
      }
    } else if (isProperty(action) && action.value && item) {
      if (item === this.map) changeMap(this.map, action.value, context);
      else if (hasEntries(action.value.kind ?? 0)) this.#changeList(item, action, action.value, context);
      else changeProperty(item, action.value, context);
    }
    return item;
  }

  /** Changes a list. Redo brings back what undo has removed, but nothing that others had changed before the undo. */
  #changeList(
    item: MapObject,
    { guid: id }: PropertyAction,
    change: ValueChange,
    context: ApplyContext,
  ): void {
    const cell = cellByNumber(item, change.kind ?? 0);
    if (!cell) return;
    const found = String(cell.getValue());
    // The edit may be the latest change only, without those before it. So all of its value counts, not just what it has added.
    if (context.mode === HistoryMode.replay) change.oldValue = found;
    const undone = context.mode === HistoryMode.redo ? this.#undone.get(id) : undefined;
    changeProperty(item, { ...change, ...undone }, context);
    // Others may have changed the list since, and whoever gets only the latest change needs all of it.
    change.value = String(cell.getValue());
    if (context.mode === HistoryMode.redo) this.#undone.delete(id);
    // A redo has changed nothing while the item was deleted: then the next one brings back what the undo before it has removed.
    else if (context.mode === HistoryMode.undo && !this.#undone.has(id))
      this.#undone.set(id, { value: found, oldValue: change.value });
  }

  #find(type: number | undefined, id: Guid): MapObject | null {
    switch (type) {
      case ItemType.map:
        return this.map;
      case ItemType.topic:
        return this.map.getTopic(id);
      case ItemType.relation:
        return this.map.getRelationship(id);
      case ItemType.boundary:
        return this.map.getBoundary(id);
      case ItemType.customProperty:
        return this.map.getCustomProperty(id);
      default:
        return null;
    }
  }
}

function deletionsIn({ actions }: EditRecord): Deletions {
  const deletions = actions.filter(isMethod).filter(({ kind = 0 }) => DELETING_METHODS.has(kind));
  return new Map(deletions.map((deletion) => [deletion.itemGuid, deletion]));
}

/** An edit that was made in another copy of the map may bring a second central topic: that one floats. */
function keepCentral(map: MindMap, before: Topic | null): void {
  const { central } = map;
  if (!central || !before?.isCentral || central === before || !isAlive(before)) return;
  setParent(central, null, TopicType.floatingElement);
  setParent(before, null, TopicType.centralElement);
}
