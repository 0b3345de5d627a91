import { findClosestPoint } from '../../../foundation/geometry/hull.ts';
import type { MapPoint } from '../../../foundation/geometry/point.ts';
import { Guid } from '../../../foundation/guid.ts';
import { type BoundaryOutline, boundaryPath } from '../../../shapes/boundaryOutlines.ts';
import { isNearOutline, isOnFigure } from '../../../shapes/figureHit.ts';
import type { OutlinePath } from '../../../shapes/outlinePath.ts';
import { automaticValue, BOUNDARY_DEFAULTS } from '../../properties/defaults.ts';
import { ItemType } from '../../properties/editEnums.ts';
import type { Field } from '../../properties/fieldKinds.ts';
import { BOUNDARY_FIELDS } from '../../properties/fields.ts';
import { type CellsOf, defineCells, setUserValues, userValues } from '../../properties/property.ts';
import type { BoundaryRecord } from '../../records/lineRecords.ts';
import { CalloutHost } from '../calloutHost.ts';
import type { TopicHost } from '../item.ts';
import type { MindMap } from '../map.ts';
import { outlineAround } from '../measures/boundaryOrder.ts';
import { lineWidth } from '../measures/penWidths.ts';
import { removeFrom, unregister } from './lists.ts';
import type { Topic } from './topic.ts';

export interface Boundary extends CellsOf<typeof BOUNDARY_FIELDS> {}

/** An outline around a topic, or around siblings, and everything visible below them. */
export class Boundary extends CalloutHost implements TopicHost {
  /** As last calculated by `calcBoundaries`. */
  outline: BoundaryOutline;
  /**
   * The enclosed topics; changed by `setParentsP` only. The first one decides the automatic colours, and whether the
   * boundary is shown at all.
   */
  parents: readonly Topic[] = [];

  /** `from` is the identifier of a new boundary, or a stored record. `parents` are topics that `filteredParents` returned. */
  constructor(
    readonly map: MindMap,
    parents: readonly Topic[],
    from: Guid | BoundaryRecord = Guid.create(),
  ) {
    super();
    setUserValues(this, BOUNDARY_FIELDS, typeof from === 'string' ? { guid: from } : from);
    this.setParents(parents);
    // Lines and callouts may ask for it before the first frame.
    this.outline = outlineAround(this, ({ boundaries }) => boundaries.filter((other) => other !== this));
    this.changeNotes?.create(this);
    this.changeNotes?.list(map.boundaries);
    map.boundaries.push(this);
    map.dictBoundaries.set(this.guID, this);
  }

  get guID(): Guid {
    return this.guid.getValue();
  }

  override get itemType(): ItemType {
    return ItemType.boundary;
  }

  override automaticValue<T>(name: string, field: Field<T>): T {
    return automaticValue(BOUNDARY_DEFAULTS, this, name, field);
  }

  getDB(): BoundaryRecord {
    return { ...userValues(this, BOUNDARY_FIELDS), parents: this.parents.map((topic) => topic.guID) };
  }

  /** To be called before any field changes that is neither a cell nor a list. */
  noteFields(): void {
    const { parents, outline } = this;
    this.changeNotes?.fields<Boundary>(this, { parents, outline });
  }

  /** Encloses other topics, and follows the colours of the first one. */
  setParentsP(parents: readonly Topic[]): void {
    this.setParents(parents);
    this.fillColor.polish();
    this.lineColor.polish();
  }

  private setParents(parents: readonly Topic[]): void {
    this.noteFields();
    for (const topic of [...this.parents, ...parents]) this.changeNotes?.list(topic.boundaries);
    for (const topic of this.parents) removeFrom(topic.boundaries, this);
    this.parents = [...parents];
    for (const topic of parents) topic.boundaries.push(this);
  }

  /** Everything attached to the boundary must have been deleted before. */
  override delete(): void {
    this.changeNotes?.delete(this);
    this.setParents([]);
    this.changeNotes?.list(this.map.boundaries);
    removeFrom(this.map.boundaries, this);
    unregister<Boundary>(this.map.dictBoundaries, this);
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
  isIntersected(point: MapPoint): boolean {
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

  private get look() {
    const { boundaryShape, lineColor, linePattern, lineWidth, fillColor } = this;
    return [boundaryShape, lineColor, linePattern, lineWidth, fillColor];
  }

  clearFormats(): void {
    for (const cell of this.look) cell.changeToAutomatic();
  }

  /** Takes over the look of a new map style, as far as the user has not set it. */
  polish(): void {
    for (const cell of this.look) cell.polish();
  }

  useAdditionalRelCalc(): boolean {
    return true;
  }

  getRefCenter(): MapPoint {
    return this.outline.center.getCopy();
  }

  getRef1Center(): MapPoint {
    return this.getRefCenter();
  }

  getRef2Center(): MapPoint {
    return this.getRefCenter();
  }

  getRefPoint(angle: number): MapPoint {
    return this.getClosestPoint(angle);
  }

  getRef1Point(angle: number): MapPoint {
    return this.getClosestPoint(angle);
  }

  getRef2Point(angle: number): MapPoint {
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
export function filteredParents(topics: readonly Topic[]): readonly Topic[] {
  return areSiblings(topics) ? topics : topics.slice(0, 1);
}
