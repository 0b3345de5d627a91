/**
 * Fields that a topic has besides its own, each with a name, a type and a value. The editor shows that there are some;
 * hosts and other programs list and change them.
 */
import { Guid } from '../../../foundation/guid.ts';
import { base64 } from '../../../foundation/texts/codecs.ts';
import { CUSTOM_PROPERTY_DEFAULTS } from '../../properties/defaults.ts';
import { ItemType } from '../../properties/editEnums.ts';
import { EditKind } from '../../properties/edits.ts';
import { ValueType } from '../../properties/fieldKinds.ts';
import { CUSTOM_PROPERTY_FIELDS } from '../../properties/fields.ts';
import { CustomPropertyType } from '../../properties/viewEnums.ts';
import { toJsonText } from '../../records/schema.ts';
import { CustomPropertySummary } from '../../records/simpleCP.ts';
import { type CustomPropertyRecord, customPropertySchema } from '../../records/smallRecords.ts';
import { edit } from '../edit.ts';
import { isAlive, type MapObject } from '../item.ts';
import type { MindMap } from '../map.ts';
import { storedItem } from '../storedItem.ts';
import { removeFrom, unregister } from './lists.ts';
import type { Topic } from './topic.ts';

/** Registered in the map under its identifier, since change records refer to it. */
export class CustomProperty extends storedItem(CUSTOM_PROPERTY_FIELDS, {
  itemType: ItemType.customProperty,
  defaults: CUSTOM_PROPERTY_DEFAULTS,
}) {
  constructor(
    override readonly map: MindMap,
    /** The list that it stands in. */
    readonly list: CustomPropertyList,
    record: CustomPropertyRecord,
  ) {
    super(map, { ...record, guid: record.guid ?? Guid.create() });
    map.customPropertiesById.set(this.id, this);
  }

  /** Also leaves its topic's list. */
  override delete(): void {
    this.leaveMap();
    if (removeFrom(this.list.items, this)) this.list.updateIndexes();
  }

  leaveMap(): void {
    unregister<MapObject>(this.map.customPropertiesById, this);
  }
}

/** Where a property goes: behind the one with this identifier, to the front (empty identifier) or to the end (null). */
type Place = Guid | null;

/** The ordered custom properties of a topic. The methods from `create` on are edits by the user, which hosts offer. */
export class CustomPropertyList {
  readonly items: CustomProperty[] = [];

  constructor(readonly topic: Topic) {}

  /**
   * From the topic's record, in its order. Other programs may store properties without an identifier, or several under one: undo
   * would change the wrong one. The new identifiers depend on the place only, so everybody who has the map open gets the same.
   */
  load(records: readonly CustomPropertyRecord[]): void {
    const { map, id } = this.topic;
    for (const [row, record] of records.entries()) {
      const { guid = Guid.empty } = record;
      const isOwn = !Guid.isEmpty(guid) && !map.customPropertiesById.has(guid);
      const ownId = isOwn ? guid : Guid.from(`property ${row} of ${id}`);
      this.items.push(new CustomProperty(map, this, { ...record, guid: ownId }));
    }
  }

  /** In the form that the page receives. */
  forUi(): CustomPropertySummary[] {
    return this.items.map((property) => CustomPropertySummary.from(property.toRecord()));
  }

  updateIndexes(): void {
    for (const [index, property] of this.items.entries()) property.orderIndex.setValue(index);
    this.topic.notifyCustomProperties();
  }

  /**
   * Called by undo and for changes by other users. Returns null if the list has the identifier already; a name may occur
   * twice.
   */
  restore(record: CustomPropertyRecord): CustomProperty | null {
    if (this.#find(record.guid)) return null;
    const { items } = this;
    const property = new CustomProperty(this.topic.map, this, record);
    const index = property.orderIndex.getValue();
    const fits = index >= 0 && index < items.length;
    items.splice(fits ? index : items.length, 0, property);
    this.updateIndexes();
    return property;
  }

  move(id: Guid, afterThis: Place | undefined): CustomProperty | null {
    const property = this.#find(id);
    return property && this.#moveAfter(property, afterThis ?? null) ? property : null;
  }

  #moveAfter(property: CustomProperty, place: Place): boolean {
    if (place === property.id) return false;
    const { items } = this;
    removeFrom(items, property);
    const before = items.findIndex(({ id }) => id === place);
    const isLast = before < 0 && place !== Guid.empty;
    items.splice(isLast ? items.length : before + 1, 0, property);
    this.updateIndexes();
    return true;
  }

  /** Returns null when the topic has a property of that name, or has been deleted. */
  create(name: string): CustomProperty | null {
    const { topic, items } = this;
    if (!isAlive(topic)) return null;
    if (items.some((property) => property.name.getValue() === name)) return null;
    const type = CustomPropertyType.text;
    const record = { name, type, listItems: '', basic: true, editable: true };
    const property = new CustomProperty(topic.map, this, record);
    edit(topic.map, EditKind.method_Create_CustomProperty, (step) => {
      items.push(property);
      this.updateIndexes();
      step.addMethod(property, this.#recorded(property));
    });
    return property;
  }

  remove(id: Guid): boolean {
    const property = this.#find(id);
    if (!property) return false;
    edit(this.topic.map, EditKind.method_Delete_CustomProperty, (step) => {
      step.addMethod(property, this.#recorded(property));
      property.delete();
    });
    return true;
  }

  /** The arguments with which the history can restore the property. */
  #recorded(property: CustomProperty): string[] {
    return [this.topic.id, toJsonText(customPropertySchema, property.toRecord())];
  }

  changeName(id: Guid, name: string): boolean {
    return this.#change(id, EditKind.property_Change_CustomProperty_name, (property) =>
      property.name.editValue(name),
    );
  }

  changeType(id: Guid, type: CustomPropertyType): boolean {
    return this.#change(id, EditKind.property_Change_CustomProperty_type, (property) =>
      property.type.editValue(type),
    );
  }

  changeValue(id: Guid, value: string | null): boolean {
    return this.#change(id, EditKind.property_Change_CustomProperty_data, (property) =>
      property.data.editValue(base64.encode(value ?? '')),
    );
  }

  #change(id: Guid, kind: EditKind, work: (property: CustomProperty) => void): boolean {
    const property = this.#find(id);
    if (!property) return false;
    edit(this.topic.map, kind, () => work(property));
    return true;
  }

  movePositionBeforeOrAfter(id: Guid, other: Guid, up: boolean): boolean {
    return id !== other && this.#moveByUser(id, up ? this.#idBefore(other) : other);
  }

  /** One place up or down. */
  movePosition(id: Guid, up: boolean): boolean {
    const neighbour = up ? this.#idBefore(id) : this.#idAfter(id);
    if (!neighbour || neighbour === Guid.empty) return false;
    return this.#moveByUser(id, up ? this.#idBefore(neighbour) : neighbour);
  }

  #moveByUser(id: Guid, place: Guid): boolean {
    const property = this.#find(id);
    if (!property || place === id) return false;
    edit(this.topic.map, EditKind.property_Change_CustomProperty_index, (step) => {
      const oldValue = this.#idBefore(id);
      this.#moveAfter(property, place);
      step.addProperty(property, {
        kind: EditKind.property_Change_CustomProperty_index,
        propertyType: ValueType.guid,
        oldValue,
        oldIsAuto: false,
        value: place,
        isAuto: false,
      });
    });
    return true;
  }

  #find(id: Guid | undefined): CustomProperty | undefined {
    return this.items.find((item) => item.id === id);
  }

  /** The identifier of the property before this one; the empty identifier if it is the first. */
  #idBefore(id: Guid): Guid {
    const index = this.items.findIndex((item) => item.id === id);
    return this.items[index - 1]?.id ?? Guid.empty;
  }

  #idAfter(id: Guid): Guid | undefined {
    const index = this.items.findIndex((item) => item.id === id);
    return index < 0 ? undefined : this.items[index + 1]?.id;
  }
}
