import { Bezier } from '../../../foundation/geometry/bezier.ts';
import { Line } from '../../../foundation/geometry/line.ts';
import { type MapPoint, Point, type PolarPoint } from '../../../foundation/geometry/point.ts';
import { closestPoint } from '../../../foundation/geometry/polyline.ts';
import type { Rect } from '../../../foundation/geometry/rect.ts';
import { drawnRunEnd, orthogonalMiddle } from '../../../shapes/connector.ts';
import { type Cell, type CellsOf, defineCells } from '../../properties/cell.ts';
import { RelationshipShape } from '../../properties/enums.ts';
import { RELATIONSHIP_FIELDS } from '../../properties/fields.ts';
import { storedHandle } from '../../records/positions.ts';
import { CalloutParent } from '../calloutParent.ts';
import { type Connectable, isBoundary } from '../item.ts';
import type { MindMap } from '../map.ts';
import { updateOutlines } from '../measures/boundaryOrder.ts';
import { middleOfEnds } from '../placement/offsetWithLine.ts';
import type { LabelSpot } from './labelSpot.ts';
import {
  cornersOf,
  type Ends,
  flattenElbow,
  lineAngle,
  type Offsets,
  placeAtOutlines,
} from './relationshipLine.ts';
import { isSameRoute, offsetsOn, type RelationshipRoute } from './relationshipRoute.ts';
import { areSameInputs, type RouteInputs, routeAround, routeInputsOf } from './routeAround.ts';

/** The shapes that consist of straight pieces. */
const CORNERED: ReadonlySet<RelationshipShape> = new Set([
  RelationshipShape.straightLineShape,
  RelationshipShape.elbowLineShape,
  RelationshipShape.angledLineShape,
  RelationshipShape.normalAngledLineShape,
]);

/** The pointer hits a line that passes nearer than this, in map units. */
const HIT_DISTANCE = 5;

export interface RelationshipGeometry extends CellsOf<typeof RELATIONSHIP_FIELDS> {}

/**
 * The course of a relationship's line. Its two control points are stored as offsets from the ends, which turn with the line
 * between them. `recalculate` computes all other points from these and from where the ends are now.
 */
export abstract class RelationshipGeometry extends CalloutParent {
  readonly bezier = new Bezier();
  /** Stand in for the ends while the line is shown growing. */
  forcedStartPoint: MapPoint | null = null;
  forcedEndPoint: MapPoint | null = null;
  /** Whether a control point is placed automatically: the user has not moved it, and is not dragging it. */
  readonly #isPointAutomatic = { 1: true, 2: true };
  /** How the line is led around texts; null if it isn't. Not updated during a drag, so that the line does not jump. */
  route: RelationshipRoute | null = null;
  /** Where the label has room. Not updated during a drag either. */
  labelSpot: LabelSpot | null = null;
  #middleBefore: MapPoint | undefined;
  /** The same, but as an offset from halfway between the ends. */
  #middleFromEnds: Point | undefined;
  /** The ends and the shape for which `route` was found, and the area in which a changed text can affect it. */
  #routedFor: RouteInputs | undefined;
  #affectedArea: Rect | undefined;

  /** 0 without a label. */
  protected abstract get labelWidth(): number;

  constructor(
    readonly map: MindMap,
    readonly ref1: Connectable,
    readonly ref2: Connectable,
  ) {
    super();
  }

  /** Both ends are the same item: the line is a loop. */
  get isLoop(): boolean {
    return this.ref1 === this.ref2;
  }

  /** Runs for every visible relationship in every frame. */
  recalculate(ends: Ends = this): void {
    this.#followEnds(ends);
    this.#placeAtCenters(ends);
    const { startPoint, endPoint } = this.bezier;
    const shape = this.relationshipShape.getValue();
    const angle = lineAngle(startPoint, endPoint, shape);
    if (this.ref1.hasOutline() || this.ref2.hasOutline()) {
      placeAtOutlines(this.bezier, ends, angle);
      this.#placeForced();
    }
    this.bezier.recalculate(angle);
    if (shape === RelationshipShape.elbowLineShape && this.isBentAutomatically) flattenElbow(this.bezier);
  }

  /** The user has not placed its control points, and it is no loop. */
  get isBentAutomatically(): boolean {
    return !this.isLoop && this.control1polar.isAutomatic() && this.control2polar.isAutomatic();
  }

  #followEnds(ends: Ends): void {
    const { bezier } = this;
    const isPointAutomatic = this.#isPointAutomatic;
    if (!isPointAutomatic[1] && !isPointAutomatic[2]) return;
    const [offset1, offset2] = this.#automaticOffsets(ends);
    if (isPointAutomatic[1]) bezier.setOffset(1, offset1);
    if (isPointAutomatic[2]) bezier.setOffset(2, offset2);
  }

  /** Whether a change in one of these areas can affect how the line is led. */
  isRouteNear(areas: readonly Rect[]): boolean {
    return areas.some((area) => this.#affectedArea?.isIntersecting(area));
  }

  /** Leads the line around texts. Searches for a route only if an end of the line has changed, or a text near it. */
  findRoute(
    textsNear: (area: Rect) => readonly Rect[],
    labelsNear: (area: Rect) => readonly Rect[],
    changed: readonly Rect[],
  ): void {
    if (!this.#isPointAutomatic[1] || !this.#isPointAutomatic[2]) {
      // A line that the user has bent keeps its course, even through texts.
      this.#routedFor = undefined;
      this.#setRoute(null);
      return;
    }
    const inputs = routeInputsOf(this, this.relationshipShape.getValue(), this.labelWidth);
    const isSame = this.#routedFor !== undefined && areSameInputs(inputs, this.#routedFor);
    if (isSame && !this.isRouteNear(changed)) return;
    const { route, affectedArea } = routeAround(inputs, textsNear(inputs.near), labelsNear(inputs.near));
    this.#routedFor = inputs;
    this.#affectedArea = affectedArea;
    this.#setRoute(route);
  }

  #setRoute(route: RelationshipRoute | null): void {
    if (isSameRoute(route, this.route)) return;
    this.noteRoute();
    this.route = route;
  }

  /** From here, its callouts follow it. To be called after `findRoute` and `recalculate`, or for a copy with the original's middle. */
  rememberMiddle(middle = this.getPoint50()): void {
    this.#middleBefore = middle;
    this.#middleFromEnds = middle.minus(this.#betweenEnds);
  }

  /** For a hidden line: it has no course, so its callouts follow the ends. */
  moveMiddleWithEnds(): void {
    this.#middleBefore = this.#middleFromEnds?.plus(this.#betweenEnds);
  }

  /** Where the middle was after the last change. Undefined for a line that was not shown since the map was opened. */
  get middleBefore(): MapPoint | undefined {
    return this.#middleBefore;
  }

  get #betweenEnds(): MapPoint {
    return middleOfEnds([this.ref1, this.ref2]);
  }

  protected noteRoute(): void {
    const { route, labelSpot } = this;
    this.changeNotes?.fields<RelationshipGeometry>(this, { route, labelSpot });
  }

  /** Computes the line anew, after the lines and boundaries at its ends, instead of waiting for the next frame to do so. */
  #recalculateFromEnds(): void {
    const lines = new Set<RelationshipGeometry>([this]);
    // Iterating over a set also visits the items that are added meanwhile.
    for (const { ref1, ref2 } of lines) {
      for (const end of [ref1, ref2]) if (end instanceof RelationshipGeometry) lines.add(end);
    }
    if ([...lines].some(({ ref1, ref2 }) => isBoundary(ref1) || isBoundary(ref2))) updateOutlines(this.map);
    if (lines.size > 1) for (const line of this.map.relationships) if (lines.has(line)) line.recalculate();
    this.recalculate();
  }

  /** Moves a control point to a place on the map; false when there is no such control point. */
  setControlPoint(cp: number, point: MapPoint): boolean {
    if (cp !== 1 && cp !== 2) return false;
    const { bezier } = this;
    this.#noteOffsets();
    this.#placeAtCenters();
    const center = bezier.getEnd(cp);
    const isOrthogonal = this.relationshipShape.getValue() === RelationshipShape.normalAngledLineShape;
    const angle = bezier.setControlPoint(cp, point, !isOrthogonal) ?? 0;
    this.#isPointAutomatic[cp] = false;
    if (this.#endOf(cp).hasOutline()) {
      placeAtOutlines(bezier, this, angle);
      bezier.updateOffset(cp, center);
    }
    this.#storeOffset(cp);
    return true;
  }

  /** Sets a control point's offset; without one it goes to its default place. */
  setControlOffset(cp: 1 | 2, offset?: PolarPoint | null): void {
    this.#noteOffsets();
    this.bezier.setOffset(cp, offset ?? this.#automaticOffsets()[cp - 1]);
    this.#isPointAutomatic[cp] = !offset;
    this.#storeOffset(cp);
  }

  #noteOffsets(): void {
    const { bezier, changeNotes } = this;
    const isPointAutomatic = this.#isPointAutomatic;
    changeNotes?.fields(bezier, { controlOffset1: bezier.getOffset(1), controlOffset2: bezier.getOffset(2) });
    changeNotes?.fields(isPointAutomatic, { ...isPointAutomatic });
  }

  /** An automatic control point is not stored, and follows the ends and the shape. */
  setControlPointAutomatic(cp: 1 | 2, isAutomatic: boolean): void {
    if (isAutomatic) this.setControlOffset(cp);
    this.#storeOffset(cp, isAutomatic);
  }

  refreshAutomaticControlPoints(): void {
    for (const cp of [1, 2] as const) if (this.#offsetCell(cp).isAutomatic()) this.setControlOffset(cp);
  }

  /** The line along which a control point moves from one offset to another. The relationship itself is left unchanged. */
  getControlPointPath(cp: 1 | 2, from: PolarPoint | null, to: PolarPoint | null): Line {
    const kept = this.#isPointAutomatic[cp] ? null : this.bezier.getOffset(cp);
    const pointAt = (offset: PolarPoint | null) => {
      this.setControlOffset(cp, offset);
      this.recalculate();
      return this.bezier.getControlPoint(cp);
    };
    const line = new Line(pointAt(from), pointAt(to));
    pointAt(kept);
    return line;
  }

  /** Where relationships start that begin at this one. */
  getPoint25(): MapPoint {
    return this.#quarterFrom(1) ?? this.bezier.middlePoint25.getCopy();
  }

  /** Where callouts hang. */
  getPoint50(): MapPoint {
    const { bezier } = this;
    const shape = this.relationshipShape.getValue();
    if (shape === RelationshipShape.straightLineShape) return onLine(bezier, 0.5);
    if (shape === RelationshipShape.angledLineShape)
      return bezier.controlPoint1.plus(bezier.controlPoint2).dividedBy(2);
    const middle = shape === RelationshipShape.normalAngledLineShape && orthogonalMiddle(this.getPolyLine());
    return middle || bezier.middlePoint50.getCopy();
  }

  /** Where relationships end that run to this one. */
  getPoint75(): MapPoint {
    return this.#quarterFrom(2) ?? this.bezier.middlePoint75.getCopy();
  }

  /** The point after the quarter of the line that begins at end 1 or 2; none for a curve. */
  #quarterFrom(cp: 1 | 2): MapPoint | null {
    const { bezier } = this;
    const shape = this.relationshipShape.getValue();
    if (shape === RelationshipShape.straightLineShape) return onLine(bezier, cp === 1 ? 0.25 : 0.75);
    if (shape === RelationshipShape.angledLineShape) return bezier.getControlPoint(cp);
    if (shape !== RelationshipShape.normalAngledLineShape) return null;
    return drawnRunEnd(bezier, cp, this.#endOf(cp).getHeightRatio());
  }

  /** The corners of the line; of a curve 101 points along it. */
  getPolyLine(): MapPoint[] {
    const { bezier, ref1, ref2 } = this;
    const shape = this.relationshipShape.getValue();
    return cornersOf(shape, bezier, ref1.getHeightRatio(), ref2.getHeightRatio()) ?? bezier.get101Points();
  }

  isLineHit(point: MapPoint, distance = HIT_DISTANCE): boolean {
    if (!this.bezier.isNear(point, distance)) return false;
    const hit = CORNERED.has(this.relationshipShape.getValue())
      ? closestPoint(this.getPolyLine(), point, distance)
      : this.bezier.closestHit(point, distance);
    return hit !== null;
  }

  /** The control point that a pointer grabs there, 0 for none. */
  controlPointAt(point: MapPoint, radius?: number): 0 | 1 | 2 {
    return this.bezier.controlPointAt(point, radius);
  }

  /** Takes over the stored control points, once the ends stand where they belong. */
  protected loadControlPoints(): void {
    this.#loadControlPoint(1, this.control1polar, this.control1, this.ref1.getOutgoingCenter());
    this.#loadControlPoint(2, this.control2polar, this.control2, this.ref2.getIncomingCenter());
  }

  #loadControlPoint(cp: 1 | 2, polar: Cell<string>, offset: Cell<string>, center: MapPoint): void {
    const stored = storedHandle(polar.getUserValue(), offset.getUserValue());
    if (stored && 'fromCenter' in stored) this.setControlPoint(cp, center.plus(stored.fromCenter));
    else if (stored) this.setControlOffset(cp, stored.polar);
    this.setControlPointAutomatic(cp, !stored);
  }

  /** The control points as offsets from the centres of the ends, for programs that know no polar ones. */
  protected storedOffsets(): { control1?: string | undefined; control2?: string | undefined } {
    const { control1polar, control2polar, ref1, ref2 } = this;
    if (!control1polar.isAutomatic() || !control2polar.isAutomatic()) this.#recalculateFromEnds();
    const { controlPoint1, controlPoint2 } = this.bezier;
    const text = (place: MapPoint, center: MapPoint) => place.minus(center).toString();
    return {
      control1: control1polar.isAutomatic() ? undefined : text(controlPoint1, ref1.getOutgoingCenter()),
      control2: control2polar.isAutomatic() ? undefined : text(controlPoint2, ref2.getIncomingCenter()),
    };
  }

  #endOf(cp: 1 | 2): Connectable {
    return cp === 1 ? this.ref1 : this.ref2;
  }

  #offsetCell(cp: 1 | 2): Cell<string> {
    return cp === 1 ? this.control1polar : this.control2polar;
  }

  /**
   * Offsets change only in `setControlPoint` and `setControlOffset`, so their text is kept up to date here and not in every
   * frame.
   */
  #storeOffset(cp: 1 | 2, isAutomatic = this.#offsetCell(cp).isAutomatic()): void {
    this.map.changedSinceRouting.add(this);
    this.#offsetCell(cp).setValue(this.bezier.getOffset(cp).toString(), isAutomatic, false);
  }

  #automaticOffsets(ends: Ends = this): Offsets {
    return offsetsOn(this.route, ends, this.relationshipShape.getValue());
  }

  #placeAtCenters({ ref1, ref2 }: Ends = this): void {
    const { bezier } = this;
    bezier.startPoint = ref1.getOutgoingCenter().getCopy();
    bezier.endPoint = ref2.getIncomingCenter().getCopy();
    this.#placeForced();
    if (!this.isLoop) return;
    // A loop needs a direction too: from left to right.
    bezier.startPoint.x -= 2;
    bezier.endPoint.x += 2;
  }

  #placeForced(): void {
    if (this.forcedStartPoint) this.bezier.startPoint = this.forcedStartPoint.getCopy();
    if (this.forcedEndPoint) this.bezier.endPoint = this.forcedEndPoint.getCopy();
  }
}
defineCells(RelationshipGeometry.prototype, RELATIONSHIP_FIELDS);

function onLine({ startPoint: a, endPoint: b }: Bezier, part: number): MapPoint {
  return new Point(a.x + part * (b.x - a.x), a.y + part * (b.y - a.y));
}

/**
 * Updates every visible relationship; called before a frame is drawn, after the boundaries have been updated. The map lists
 * a relationship after those that it ends at.
 */
export function updateRelationships(map: MindMap): void {
  for (const relationship of map.relationships) if (relationship.isVisible) relationship.recalculate();
}
