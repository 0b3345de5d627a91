import type { MapPoint } from '../../../foundation/geometry/point.ts';
import type { Rect } from '../../../foundation/geometry/rect.ts';
import { Guid } from '../../../foundation/guid.ts';
import { setUserValues, userValues } from '../../properties/cell.ts';
import { automaticValue, RELATIONSHIP_DEFAULTS } from '../../properties/defaults.ts';
import { ItemType } from '../../properties/editEnums.ts';
import { PropertyId } from '../../properties/edits.ts';
import type { Field } from '../../properties/fieldKinds.ts';
import { RELATIONSHIP_FIELDS } from '../../properties/fields.ts';
import type { RelationshipRecord } from '../../records/lineRecords.ts';
import type { Connectable, TopicParent } from '../item.ts';
import type { MindMap } from '../map.ts';
import { aroundLabel, boxesAlong, findSpot, isSameSpot } from '../relationships/labelSpot.ts';
import { RelationshipGeometry } from '../relationships/relationshipGeometry.ts';
import { RelationshipLabel } from '../relationships/relationshipLabel.ts';
import { removeFrom, unregister } from './lists.ts';
import { CHANGES_TEXT_SIZE, clearTextFormats, TextNode } from './textParts.ts';

/** A line that the user drew between two items, or from an item to itself. */
export class Relationship extends RelationshipGeometry implements TopicParent {
  readonly textNode: TextNode;
  readonly label = new RelationshipLabel(this);
  /** Shape, label size and line for which `findLabelSpot` last looked for a spot. */
  #labelSeen: readonly unknown[] | undefined;
  /** The boxes that the label covers at its spot; empty without a text. */
  labelBoxes: readonly Rect[] = [];

  /** `from` is the identifier of a new relationship, or a stored record. Its ends are always `ref1` and `ref2`. */
  constructor(
    map: MindMap,
    ref1: Connectable,
    ref2: Connectable,
    from: Guid | RelationshipRecord = Guid.create(),
  ) {
    super(map, ref1, ref2);
    const record = typeof from === 'string' ? { guid: from } : from;
    this.textNode = new TextNode(map, this, record.textNode);
    setUserValues(this, RELATIONSHIP_FIELDS, record);
    if (map.relationshipsById.has(this.id)) throw new Error(`The map has a relationship ${this.id}`);
    this.changeNotes?.create(this);
    this.#noteLists();
    map.relationships.push(this);
    map.relationshipsById.set(this.id, this);
    // A loop stands twice in the list of its item.
    ref1.relationships.push(this);
    ref2.relationships.push(this);
    this.loadControlPoints();
    this.recalculate();
  }

  get id(): Guid {
    return this.guid.getValue();
  }

  override get itemType(): ItemType {
    return ItemType.relation;
  }

  override automaticValue<T>(name: string, field: Field<T>): T {
    return automaticValue(RELATIONSHIP_DEFAULTS, this, name, field);
  }

  toRecord(): RelationshipRecord {
    return {
      ...userValues(this, RELATIONSHIP_FIELDS),
      ...this.storedOffsets(),
      ref1Id: this.ref1.id,
      ref2Id: this.ref2.id,
      textNode: this.textNode.isAutomatic() ? undefined : this.textNode.toRecord(),
    };
  }

  /** Everything attached to the relationship must have been deleted before. */
  override delete(): void {
    this.changeNotes?.delete(this);
    this.#noteLists();
    removeFrom(this.ref1.relationships, this);
    removeFrom(this.ref2.relationships, this);
    removeFrom(this.map.relationships, this);
    unregister<Relationship>(this.map.relationshipsById, this);
  }

  #noteLists(): void {
    const { changeNotes, map, ref1, ref2 } = this;
    for (const owner of [map, ref1, ref2]) changeNotes?.list(owner.relationships);
  }

  override propertyChanged(_name: string, id: number): void {
    this.map.changedSinceRouting.add(this);
    const isText = id === PropertyId.property_Change_Relation_Text;
    if (isText || CHANGES_LABEL.has(id)) this.label.invalidateMeasures();
    if (isText) this.map.ports.ui.onSelectionChanged();
  }

  get hasText(): boolean {
    return this.label.text !== '';
  }

  protected override get labelWidth(): number {
    return this.hasText ? this.label.measure().width : 0;
  }

  /** Finds a place for the label if anything has changed that it depends on. To be called after `findRoute`. */
  findLabelSpot(
    textsNear: (area: Rect) => readonly Rect[],
    drawnBefore: readonly Relationship[],
    hasChangesIn: (area: Rect) => boolean,
  ): void {
    const { startPoint, controlPoint1, controlPoint2, endPoint } = this.bezier;
    const line = [startPoint, controlPoint1, controlPoint2, endPoint];
    const around = this.hasText ? aroundLabel(this, line) : undefined;
    const seen = around && [this.relationshipShape.getValue(), this.label.measure(), ...line.map(String)];
    const isSame = this.#labelSeen?.every((value, i) => value === seen?.[i]) ?? !seen;
    if (isSame && !(around && hasChangesIn(around))) return;
    this.#labelSeen = seen;
    const spot = around ? findSpot(this, textsNear(around), drawnBefore) : null;
    if (!isSameSpot(spot, this.labelSpot)) {
      this.noteRoute();
      this.labelSpot = spot;
    }
    this.labelBoxes = around ? boxesAlong(this) : [];
  }

  /** Whether a point lies on the line or its label. */
  isHit(point: MapPoint, reach?: number): boolean {
    return this.isVisible && (this.isLineHit(point, reach) || this.label.isHit(point));
  }

  clearTextFormats(): void {
    clearTextFormats(this.textNode);
  }

  /** The cells that set the look of the line. The fill colour is not among them. */
  get #lookCells() {
    const { relationshipShape, lineColor, linePattern, lineWidth, ref1PointShape, ref2PointShape } = this;
    return [relationshipShape, lineColor, linePattern, lineWidth, ref1PointShape, ref2PointShape];
  }

  clearOtherFormats(): void {
    for (const cell of this.#lookCells) cell.editToAutomatic();
    // The shape may have changed from straight to curved, which has its control points elsewhere.
    this.refreshAutomaticControlPoints();
  }

  clearFormats(): void {
    this.clearTextFormats();
    this.clearOtherFormats();
  }

  /** Takes over the look of a new map style, as far as the user has not set it. */
  followStyle(): void {
    for (const cell of [this.textNode.fontColor, this.fillColor, ...this.#lookCells]) cell.recompute();
    this.refreshAutomaticControlPoints();
  }

  /** Relationships that end here meet a fixed point on this line, not an outline. */
  hasOutline(): boolean {
    return false;
  }

  getOutgoingCenter(): MapPoint {
    return this.getPoint25();
  }

  getIncomingCenter(): MapPoint {
    return this.getPoint75();
  }

  getOutgoingPoint(): MapPoint {
    return this.getPoint25();
  }

  getIncomingPoint(): MapPoint {
    return this.getPoint75();
  }

  getAnchor(): MapPoint {
    return this.getPoint50();
  }

  getAnchorAt(): MapPoint {
    return this.getPoint50();
  }
}

const CHANGES_LABEL: ReadonlySet<number> = new Set([
  PropertyId.property_Change_Relation_relationshipShape,
  ...CHANGES_TEXT_SIZE,
]);

/** Whether the text of all these relationships can be edited: they need to have one. */
export function canEditText(relationships: readonly Relationship[]): boolean {
  return relationships.length > 0 && relationships.every((relationship) => relationship.hasText);
}
