import { findClosestPoint } from '../../../foundation/geometry/hull.ts';
import type { MapPoint } from '../../../foundation/geometry/point.ts';
import { Guid } from '../../../foundation/guid.ts';
import { type BoundaryOutline, boundaryPath } from '../../../shapes/boundaryOutlines.ts';
import { isNearOutline, isOnFigure } from '../../../shapes/figureHit.ts';
import type { OutlinePath } from '../../../shapes/outlinePath.ts';
import { type CellsOf, defineCells, setUserValues, userValues } from '../../properties/cell.ts';
import { automaticValue, BOUNDARY_DEFAULTS } from '../../properties/defaults.ts';
import { ItemType } from '../../properties/editEnums.ts';
import type { Field } from '../../properties/fieldKinds.ts';
import { BOUNDARY_FIELDS } from '../../properties/fields.ts';
import type { BoundaryRecord } from '../../records/lineRecords.ts';
import { CalloutParent } from '../calloutParent.ts';
import type { TopicParent } from '../item.ts';
import type { MindMap } from '../map.ts';
import { outlineAround } from '../measures/boundaryOrder.ts';
import { lineWidth } from '../measures/penWidths.ts';
import { refreshVisibility } from '../visibility.ts';
import { removeFrom, unregister } from './lists.ts';
import type { Topic } from './topic.ts';

export interface Boundary extends CellsOf<typeof BOUNDARY_FIELDS> {}

/** An outline around a topic, or around siblings, and everything visible below them. */
export class Boundary extends CalloutParent implements TopicParent {
  /** As last calculated by `updateOutlines`. */
  outline: BoundaryOutline;
  /**
   * The enclosed topics; changed by `enclose` only. The first one decides the automatic colours, and whether the
   * boundary is shown at all.
   */
  enclosed: readonly Topic[] = [];

  /**
   * The topics have to be siblings, as `topicsToEnclose` returns them. `from` is the identifier of a new boundary, or a stored
   * record.
   */
  constructor(
    readonly map: MindMap,
    topics: readonly Topic[],
    from: Guid | BoundaryRecord = Guid.create(),
  ) {
    super();
    setUserValues(this, BOUNDARY_FIELDS, typeof from === 'string' ? { guid: from } : from);
    this.#setEnclosed(topics);
    // Lines and callouts may ask for it before the first frame.
    this.outline = outlineAround(this, ({ boundaries }) => boundaries.filter((other) => other !== this));
    this.changeNotes?.create(this);
    this.changeNotes?.list(map.boundaries);
    map.boundaries.push(this);
    map.boundariesById.set(this.id, this);
  }

  get id(): Guid {
    return this.guid.getValue();
  }

  override get itemType(): ItemType {
    return ItemType.boundary;
  }

  override automaticValue<T>(name: string, field: Field<T>): T {
    return automaticValue(BOUNDARY_DEFAULTS, this, name, field);
  }

  toRecord(): BoundaryRecord {
    return { ...userValues(this, BOUNDARY_FIELDS), parents: this.enclosed.map((topic) => topic.id) };
  }

  /** To be called before any field changes that is neither a cell nor a list. */
  noteFields(): void {
    const { enclosed, outline } = this;
    this.changeNotes?.fields<Boundary>(this, { enclosed, outline });
  }

  /** Encloses other topics, and follows the colours of the first one. What hangs on the boundary is visible only with that. */
  enclose(topics: readonly Topic[]): void {
    this.#setEnclosed(topics);
    this.fillColor.recompute();
    this.lineColor.recompute();
    refreshVisibility(this);
  }

  #setEnclosed(topics: readonly Topic[]): void {
    this.noteFields();
    for (const topic of [...this.enclosed, ...topics]) this.changeNotes?.list(topic.boundaries);
    for (const topic of this.enclosed) removeFrom(topic.boundaries, this);
    this.enclosed = [...topics];
    for (const topic of topics) topic.boundaries.push(this);
  }

  /** Everything attached to the boundary must have been deleted before. */
  override delete(): void {
    this.changeNotes?.delete(this);
    this.#setEnclosed([]);
    this.changeNotes?.list(this.map.boundaries);
    removeFrom(this.map.boundaries, this);
    unregister<Boundary>(this.map.boundariesById, this);
  }

  /** Width of the line, half of which lies outside the figure. */
  get lineThick(): number {
    return lineWidth(this.lineWidth.getValue());
  }

  /** The path that is drawn; null when there is nothing to surround. */
  get figure(): OutlinePath | null {
    return boundaryPath(this.outline, this.lineThick + 2);
  }

  /** A bracket is only hit on the bracket itself, not among the topics beside it. */
  isHit(point: MapPoint): boolean {
    const figure = this.isVisible ? this.figure : null;
    return figure !== null && isOnFigure(figure, point, this.lineThick);
  }

  isLineHit(point: MapPoint, reach: number): boolean {
    const figure = this.isVisible ? this.figure : null;
    return figure !== null && isNearOutline(figure, point, reach);
  }

  /** The point of the outline in a direction from its centre. */
  getClosestPoint(angle: number): MapPoint {
    return findClosestPoint(this.outline.center, angle, this.outline.polygon);
  }

  get #lookCells() {
    const { boundaryShape, lineColor, linePattern, lineWidth, fillColor } = this;
    return [boundaryShape, lineColor, linePattern, lineWidth, fillColor];
  }

  clearFormats(): void {
    for (const cell of this.#lookCells) cell.editToAutomatic();
  }

  /** Takes over the look of a new map style, as far as the user has not set it. */
  followStyle(): void {
    for (const cell of this.#lookCells) cell.recompute();
  }

  hasOutline(): boolean {
    return true;
  }

  getAnchor(): MapPoint {
    return this.outline.center.getCopy();
  }

  getOutgoingCenter(): MapPoint {
    return this.getAnchor();
  }

  getIncomingCenter(): MapPoint {
    return this.getAnchor();
  }

  getAnchorAt(angle: number): MapPoint {
    return this.getClosestPoint(angle);
  }

  getOutgoingPoint(angle: number): MapPoint {
    return this.getClosestPoint(angle);
  }

  getIncomingPoint(angle: number): MapPoint {
    return this.getClosestPoint(angle);
  }
}
defineCells(Boundary.prototype, BOUNDARY_FIELDS);

const areSiblings = (topics: readonly Topic[]) => topics.every((topic) => topic.parent === topics[0]?.parent);

/** A boundary goes around one topic or around siblings; the roots of all trees count as siblings. */
export function canCreateBoundary(topics: readonly Topic[]): boolean {
  return topics.length > 0 && areSiblings(topics);
}

/** Of topics that are no siblings, only the first gets the boundary. */
export function topicsToEnclose(topics: readonly Topic[]): readonly Topic[] {
  return areSiblings(topics) ? topics : topics.slice(0, 1);
}
