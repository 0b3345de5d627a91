/** Reads what a step has changed, as shared values. They come from the map; `CollectedStep` only says where to look. */
import { readWhole } from '../foundation/geometry/coordinates.ts';
import type { MapPoint } from '../foundation/geometry/point.ts';
import { Guid } from '../foundation/guid.ts';
import {
  type EditAction,
  type EditRecord,
  isMethod,
  isProperty,
  type MethodAction,
} from '../history/changeRecords.ts';
import { WHOLE_PARTS } from '../history/mapChanges.ts';
import { jsonOf, recordOf } from '../model/live/commands/itemRecords.ts';
import { isAlive, isBoundary, isMapItem, isTopic, type MapItem, MapObject } from '../model/live/item.ts';
import type { Boundary } from '../model/live/items/boundary.ts';
import { CustomProperty } from '../model/live/items/customProperties.ts';
import type { Relationship } from '../model/live/items/relationship.ts';
import type { Topic } from '../model/live/items/topic.ts';
import type { MindMap } from '../model/live/map.ts';
import type { MapChange } from '../model/live/mapJournal.ts';
import { movingWith } from '../model/live/placement/moveBranch.ts';
import { cellByNumber } from '../model/live/propertyCells.ts';
import type { Cell } from '../model/properties/cell.ts';
import { ItemType, MethodType } from '../model/properties/editEnums.ts';
import { MethodId, PropertyId } from '../model/properties/edits.ts';
import { NO_PROPERTY_ID } from '../model/properties/fieldKinds.ts';
import { MoveType } from '../model/properties/viewEnums.ts';
import { iconSchema, imageSchema } from '../model/records/pictureRecords.ts';
import { readStored, toJsonText } from '../model/records/schema.ts';
import { customPropertySchema } from '../model/records/smallRecords.ts';
import { topicSchema } from '../model/records/topicRecord.ts';
import { ASPECT, idsText, MAP_ID, type SharedValue, textOfKey, type ValueKey } from './values.ts';

/** All that was done on this page since the last step was read, as the journal and the history have reported it. */
export interface CollectedStep {
  readonly kind: number;
  readonly isUndo: boolean;
  readonly isUndoOrRedo: boolean;
  readonly changes: readonly MapChange[];
  readonly records: readonly EditRecord[];
  /** The items that the step has made, or made again. */
  readonly made: ReadonlySet<Guid>;
  /** Items that an undo or redo would have taken away, or given another text, had others not worked there since. */
  readonly keptItems: readonly MapItem[];
  /** Where relationships with callouts had their middles before an undo or redo. */
  readonly middlesBefore: ReadonlyMap<Relationship, MapPoint>;
}

/** A value that is to be written. `Outgoing` adds the page and the time. */
export interface ValueDraft extends ValueKey {
  readonly content: Omit<SharedValue, 'time' | 'page' | 'kind' | 'made'>;
  /** The kind of edit, where it is not that of the whole step. */
  readonly kind?: number;
}

export const isDeletion = ({ aspect, content }: ValueDraft): boolean =>
  aspect === ASPECT.record && content.text === undefined;

const ICON_METHODS: ReadonlySet<number> = new Set([
  MethodId.method_Add_Topic_Icon,
  MethodId.method_Remove_Topic_Icon,
  MethodId.method_Switch_Topic_Icon,
  MethodId.method_SwitchBack_Topic_Icon,
]);

const POSITION_METHODS: ReadonlySet<number> = new Set([
  MethodId.method_Switch_Topic_Position,
  MethodId.method_SwitchBack_Topic_Position,
]);

/** By method, how to read the new parent of its topic, and the topic's type there, from the method's values. */
const READ_NEW_PARENT: Readonly<Record<number, (values: readonly string[]) => readonly unknown[]>> = {
  [MethodId.method_Create_Topic]: ([parent, type]) => [parent, type],
  [MethodId.method_Restore_Topic]: ([text]) => {
    const record = readStored(topicSchema, text);
    return [record?.refId, record?.topicType];
  },
  [MethodId.method_Switch_Topic_Parent]: ([, , , , type, parent]) => [parent, type],
  [MethodId.method_SwitchBack_Topic_Parent]: ([, , , , type, parent]) => [parent, type],
  [MethodId.method_SwitchBack_Topic_Reattach]: ([, , type, parent]) => [parent, type],
};

/** Whether the method gives its topic another parent. Its first two values are the former parent and the topic's type there. */
export const changesParent = ({ kind = 0, methodType }: MethodAction): boolean =>
  kind in READ_NEW_PARENT && methodType === MethodType.switch;

/** Whether a topic floats only because its parent was deleted. It still belongs there, so others get no new parent. */
const hasLostParent = (topic: Topic, before: unknown) =>
  topic.parent === null && before instanceof MapObject && isMapItem(before) && !isAlive(before);

class Drafts {
  readonly #drafts = new Map<string, ValueDraft>();
  readonly #read = new Set<MapItem>();
  /** Topics that may have moved. */
  readonly moved = new Set<Topic>();
  /** Topics that float until their deleted parent is back. */
  readonly waiting = new Set<Topic>();

  constructor(private readonly map: MindMap) {}

  get all(): ValueDraft[] {
    return [...this.#drafts.values()];
  }

  #put(id: Guid, aspect: string, content: ValueDraft['content']): void {
    this.#drafts.set(textOfKey({ id, aspect }), { id, aspect, content });
  }

  /** Reads whether an item exists, and its record. Each item is read once, although a step names new ones several times. */
  addItem(item: MapItem): void {
    if (this.#read.has(item)) return;
    this.#read.add(item);
    const { id, itemType } = item;
    if (!isAlive(item)) {
      // Undo may have made a new item with the same identifier.
      if (!this.map.getItem(id)) this.#put(id, ASPECT.record, { itemType });
      return;
    }
    const stored = recordOf(item);
    // Custom properties have values of their own.
    if (stored.kind === 'topic') stored.record.customProperties = [];
    this.#put(id, ASPECT.record, { itemType, text: jsonOf(stored) });
    if (isTopic(item)) {
      this.addParent(item);
      this.moved.add(item);
      for (const property of item.customProperties) this.addCustomProperty(property);
    } else if (isBoundary(item)) this.#addEnclosed(item);
  }

  #addEnclosed({ id, enclosed }: Boundary): void {
    this.#put(id, ASPECT.enclosed, { text: idsText(enclosed) });
  }

  addCustomProperty(property: CustomProperty): void {
    const { id, itemType, list } = property;
    const text = toJsonText(customPropertySchema, property.toRecord());
    this.#put(id, ASPECT.record, { itemType, text, owner: list.topic.id });
  }

  addParent(topic: Topic): void {
    const { id, parent, topicType } = topic;
    this.#put(id, ASPECT.parent, { text: `${parent?.id ?? MAP_ID};${topicType.getValue()}` });
  }

  /** Others may have deleted the parent on which an undo hangs a topic. The topic belongs there, and floats until it is back. */
  #addDeletedParent(topic: Topic, { kind = 0, values }: MethodAction): void {
    const [parent, type] = READ_NEW_PARENT[kind]?.(values) ?? [];
    const id = Guid.from(String(parent ?? ''));
    if (topic.parent || Guid.isEmpty(id) || this.map.getItem(id)) return;
    this.waiting.add(topic);
    this.#put(topic.id, ASPECT.parent, { text: `${id};${type}` });
  }

  addCell(cell: Cell<unknown>): void {
    const { field, owner } = cell;
    const item = owner.recordOwner ?? owner;
    if (field.id === NO_PROPERTY_ID || !(item instanceof MapObject)) return;
    const topic = item instanceof CustomProperty ? item.list.topic.id : undefined;
    const content = { text: String(cell.getValue()), isAuto: cell.isAutomatic(), owner: topic };
    if (item === this.map) this.#put(MAP_ID, String(field.id), content);
    else if (isMapItem(item) ? isAlive(item) : this.map.getCustomProperty(item.id) === item) {
      this.#put(item.id, String(field.id), content);
    }
  }

  /** Reads what an action names. It may have changed before the step began, as in a drag, or unnoticed by the journal. */
  addNamedBy(action: EditAction): void {
    const id = action.itemGuid ?? MAP_ID;
    if (isProperty(action)) this.addProperty(id, action.value?.kind ?? 0);
    else if (isMethod(action)) this.#addNamedByMethod(id, action);
  }

  #addNamedByMethod(id: Guid, method: MethodAction): void {
    const { kind = 0, itemType, methodType, values } = method;
    const item = this.map.getItem(id);
    // Methods of the map itself are about slides, which `SharedSlides` reads.
    if (itemType === ItemType.map) return;
    if (itemType === ItemType.customProperty) this.#addNamedCustomProperty(id);
    else if (ICON_METHODS.has(kind)) this.addIcons(id);
    else if (methodType !== MethodType.switch) {
      if (item) this.addItem(item);
      else this.#put(id, ASPECT.record, { itemType });
    } else if (isBoundary(item)) this.#addEnclosed(item);
    else if (isTopic(item)) {
      if (!POSITION_METHODS.has(kind)) this.addParent(item);
      const moveType = POSITION_METHODS.has(kind) ? readWhole(values[1] ?? '') : MoveType.branchWithCallouts;
      for (const topic of movingWith(item, moveType)) this.moved.add(topic);
    }
    if (isTopic(item)) this.#addDeletedParent(item, method);
  }

  addIcons(id: Guid): void {
    const topic = this.map.getTopic(id);
    if (topic) this.#put(id, ASPECT.icons, { text: idsText(topic.icons) });
  }

  addProperty(id: Guid, number: number): void {
    const { map } = this;
    const item = id === map.id ? map : (map.getItem(id) ?? map.getCustomProperty(id));
    const part = WHOLE_PARTS[number];
    if (part) this.#put(MAP_ID, String(number), { text: part.read(map) });
    else if (number === PropertyId.property_Change_CustomProperty_index && item instanceof CustomProperty) {
      const { topic, items } = item.list;
      this.#put(topic.id, ASPECT.properties, { text: idsText(items) });
    } else if (item) {
      const cell = cellByNumber(item, number);
      if (cell) this.addCell(cell);
    }
  }

  #addNamedCustomProperty(id: Guid): void {
    const property = this.map.getCustomProperty(id);
    if (property instanceof CustomProperty) this.addCustomProperty(property);
    else this.#put(id, ASPECT.record, { itemType: ItemType.customProperty });
  }
}

interface StepValues {
  /** New items come first, in the order in which they were made. */
  readonly drafts: ValueDraft[];
  /** Topics that may have moved. `TopicPlaces` reads their new places. */
  readonly moved: ReadonlySet<Topic>;
  /** Topics that float until their deleted parent is back. */
  readonly waiting: ReadonlySet<Topic>;
}

export function readStep(
  map: MindMap,
  { changes, records }: Pick<CollectedStep, 'changes' | 'records'>,
): StepValues {
  const drafts = new Drafts(map);
  for (const { created, deleted } of changes) {
    for (const item of [...deleted, ...created]) drafts.addItem(item);
  }
  for (const { setCells, parents, boxes } of changes) {
    // Automatic values are not sent, as every page computes them itself.
    for (const cell of setCells.keys()) drafts.addCell(cell);
    for (const [topic, before] of parents) {
      if (isAlive(topic) && !hasLostParent(topic, before)) drafts.addParent(topic);
    }
    for (const topic of boxes.keys()) drafts.moved.add(topic);
  }
  for (const { actions } of records) for (const action of actions) drafts.addNamedBy(action);
  return { drafts: drafts.all, moved: drafts.moved, waiting: drafts.waiting };
}

/** Everything about these items but their places, as if they were new. */
export function readItems(map: MindMap, ids: readonly Guid[]): ValueDraft[] {
  const drafts = new Drafts(map);
  for (const id of ids) {
    const item = map.getItem(id) ?? map.getCustomProperty(id);
    if (isMapItem(item)) drafts.addItem(item);
    else if (item instanceof CustomProperty) drafts.addCustomProperty(item);
  }
  return drafts.all;
}

/** The present values of these properties and lists of icons. */
export function readProperties(map: MindMap, valueKeys: Iterable<ValueKey>): ValueDraft[] {
  const drafts = new Drafts(map);
  for (const { id, aspect } of valueKeys) {
    if (Number(aspect) > 0) drafts.addProperty(id, Number(aspect));
    else if (aspect === ASPECT.icons) drafts.addIcons(id);
  }
  return drafts.all;
}

/** The icons and images in the map's libraries that others don't have yet. */
export function readPictures(map: MindMap, isKnown: (id: Guid) => boolean): ValueDraft[] {
  const icons = map.mapIcons.icons.filter(({ id }) => !isKnown(id));
  const images = map.mapImages.images.filter(({ id }) => !isKnown(id));
  return [
    ...icons.map((icon) => ({
      id: icon.id,
      aspect: ASPECT.icon,
      content: { text: toJsonText(iconSchema, icon.toRecord()) },
    })),
    ...images.map((image) => ({
      id: image.id,
      aspect: ASPECT.image,
      content: { text: toJsonText(imageSchema, image.toRecord()) },
    })),
  ];
}
