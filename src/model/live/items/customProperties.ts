/**
 * Fields that a topic has besides its own, each with a name, a type and a value. The editor shows that there are some;
 * hosts and other programs list and change them.
 */
import { GuidD } from '../../../foundation/guid.ts';
import { base64 } from '../../../foundation/texts/codecs.ts';
import { CUSTOM_PROPERTY_DEFAULTS } from '../../properties/defaults.ts';
import { TRItemTypeEnum } from '../../properties/editEnums.ts';
import { TRMainNameEnum } from '../../properties/edits.ts';
import { TRPropertyTypeEnum } from '../../properties/fieldKinds.ts';
import { CUSTOM_PROPERTY_FIELDS } from '../../properties/fields.ts';
import { PCustomPropertyTypeEnum } from '../../properties/viewEnums.ts';
import { toJsonText } from '../../records/schema.ts';
import { SimpleCP } from '../../records/simpleCP.ts';
import { customPropertySchema, type DCustomProperty } from '../../records/smallRecords.ts';
import { edit } from '../edit.ts';
import { type IMapItem, isAlive } from '../item.ts';
import type { PMapDocument } from '../map.ts';
import { storedItem } from '../storedItem.ts';
import { removeFrom, unregister } from './lists.ts';
import type { PTopic } from './topic.ts';

/** Registered in the map under its identifier, since change records refer to it. */
export class PCustomProperty extends storedItem(CUSTOM_PROPERTY_FIELDS, {
  itemType: TRItemTypeEnum.customProperty,
  defaults: CUSTOM_PROPERTY_DEFAULTS,
}) {
  constructor(
    override readonly map: PMapDocument,
    /** The list that it stands in. */
    readonly container: CustomizeProperties,
    record: DCustomProperty,
  ) {
    super(map, { ...record, guid: record.guid ?? GuidD.create() });
    map.dictTheOtherItems.set(this.guID, this);
  }

  /** Also leaves its topic's list. */
  override delete(): void {
    this.leaveMap();
    if (removeFrom(this.container.customProperties, this)) this.container.reBuildIndex();
  }

  leaveMap(): void {
    unregister<IMapItem>(this.map.dictTheOtherItems, this);
  }
}

/** Where a property goes: behind the one with this identifier, to the front (empty identifier) or to the end (null). */
type Place = GuidD | null;

/** The ordered custom properties of a topic. The methods from `createNew` on are edits by the user, which hosts offer. */
export class CustomizeProperties {
  readonly customProperties: PCustomProperty[] = [];

  constructor(readonly topic: PTopic) {}

  /** From the topic's record, in its order. */
  load(records: readonly DCustomProperty[]): void {
    for (const record of records)
      this.customProperties.push(new PCustomProperty(this.topic.map, this, record));
  }

  /** In the form that the page receives. */
  simpleCustomProperties(): SimpleCP[] {
    return this.customProperties.map((property) => SimpleCP.from(property.getDB()));
  }

  reBuildIndex(): void {
    for (const [index, property] of this.customProperties.entries()) property.orderIndex.setValue(index);
    this.topic.fireChangedCustomProperties();
  }

  /**
   * Called by undo and for changes by other users. Returns null if the list has the identifier already; a name may occur
   * twice.
   */
  method_Restore(record: DCustomProperty): PCustomProperty | null {
    if (this.find(record.guid)) return null;
    const { customProperties } = this;
    const property = new PCustomProperty(this.topic.map, this, record);
    const index = property.orderIndex.getValue();
    const fits = index >= 0 && index < customProperties.length;
    customProperties.splice(fits ? index : customProperties.length, 0, property);
    this.reBuildIndex();
    return property;
  }

  property_Move(id: GuidD, afterThis: Place | undefined): PCustomProperty | null {
    const property = this.find(id);
    return property && this.moveAfter(property, afterThis ?? null) ? property : null;
  }

  private moveAfter(property: PCustomProperty, place: Place): boolean {
    if (place === property.guID) return false;
    const { customProperties } = this;
    removeFrom(customProperties, property);
    const before = customProperties.findIndex(({ guID }) => guID === place);
    const isLast = before < 0 && place !== GuidD.empty;
    customProperties.splice(isLast ? customProperties.length : before + 1, 0, property);
    this.reBuildIndex();
    return true;
  }

  /** Returns null when the topic has a property of that name, or has been deleted. */
  createNew(name: string): PCustomProperty | null {
    const { topic, customProperties } = this;
    if (!isAlive(topic)) return null;
    if (customProperties.some((property) => property.name.getValue() === name)) return null;
    const type = PCustomPropertyTypeEnum.text;
    const record = { name, type, listItems: '', basic: true, editable: true };
    const property = new PCustomProperty(topic.map, this, record);
    edit(topic.map, TRMainNameEnum.method_Create_CustomProperty, (step) => {
      customProperties.push(property);
      this.reBuildIndex();
      step.addMethod(property, this.recorded(property));
    });
    return property;
  }

  deleteMe(id: GuidD): boolean {
    const property = this.find(id);
    if (!property) return false;
    edit(this.topic.map, TRMainNameEnum.method_Delete_CustomProperty, (step) => {
      step.addMethod(property, this.recorded(property));
      property.delete();
    });
    return true;
  }

  /** The arguments with which the history can restore the property. */
  private recorded(property: PCustomProperty): string[] {
    return [this.topic.guID, toJsonText(customPropertySchema, property.getDB())];
  }

  changeName(id: GuidD, name: string): boolean {
    return this.change(id, TRMainNameEnum.property_Change_CustomProperty_name, (property) =>
      property.name.changeValue(name),
    );
  }

  changeType(id: GuidD, type: PCustomPropertyTypeEnum): boolean {
    return this.change(id, TRMainNameEnum.property_Change_CustomProperty_type, (property) =>
      property.type.changeValue(type),
    );
  }

  changeValue(id: GuidD, value: string | null): boolean {
    return this.change(id, TRMainNameEnum.property_Change_CustomProperty_data, (property) =>
      property.data.changeValue(base64.encode(value ?? '')),
    );
  }

  private change(id: GuidD, kind: number, work: (property: PCustomProperty) => void): boolean {
    const property = this.find(id);
    if (!property) return false;
    edit(this.topic.map, kind, () => work(property));
    return true;
  }

  movePositionBeforeOrAfter(id: GuidD, other: GuidD, up: boolean): boolean {
    return id !== other && this.moveByUser(id, up ? this.beforeMe(other) : other);
  }

  /** One place up or down. */
  movePosition(id: GuidD, up: boolean): boolean {
    const neighbour = up ? this.beforeMe(id) : this.afterMe(id);
    if (!neighbour || neighbour === GuidD.empty) return false;
    return this.moveByUser(id, up ? this.beforeMe(neighbour) : neighbour);
  }

  private moveByUser(id: GuidD, place: GuidD): boolean {
    const property = this.find(id);
    if (!property || place === id) return false;
    edit(this.topic.map, TRMainNameEnum.property_Change_CustomProperty_index, (step) => {
      const oldValue = this.beforeMe(id);
      this.moveAfter(property, place);
      step.addProperty(property, {
        propertyName: TRMainNameEnum.property_Change_CustomProperty_index,
        propertyType: TRPropertyTypeEnum.guid,
        oldValue,
        oldIsAuto: false,
        value: place,
        isAuto: false,
      });
    });
    return true;
  }

  private find(id: GuidD | undefined): PCustomProperty | undefined {
    return this.customProperties.find(({ guID }) => guID === id);
  }

  /** The identifier of the property before this one; the empty identifier if it is the first. */
  private beforeMe(id: GuidD): GuidD {
    const index = this.customProperties.findIndex(({ guID }) => guID === id);
    return this.customProperties[index - 1]?.guID ?? GuidD.empty;
  }

  private afterMe(id: GuidD): GuidD | undefined {
    const index = this.customProperties.findIndex(({ guID }) => guID === id);
    return index < 0 ? undefined : this.customProperties[index + 1]?.guID;
  }
}
