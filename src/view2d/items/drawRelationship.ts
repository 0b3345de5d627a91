import { ITEM_LAYER } from '../../animation/fades.ts';
import type { Bezier } from '../../foundation/geometry/bezier.ts';
import type { Point } from '../../foundation/geometry/point.ts';
import type { Relationship } from '../../model/live/items/relationship.ts';
import { lineDash, lineWidth } from '../../model/live/measures/penWidths.ts';
import { cornersOf } from '../../model/live/relationships/relationshipLine.ts';
import type { NextRelationshipStyle } from '../../model/live/styles/nextRelationshipStyle.ts';
import { OutlinePath, polygonPath, polylinePath } from '../../shapes/outlinePath.ts';
import { inkOf } from '../canvas/ink.ts';
import type { FigureTarget, Pen } from '../canvas/pen.ts';
import { drawLineEnd } from './drawLineEnd.ts';
import { showsSelected } from './selectionMarks.ts';

/** The colour of everything that can be dragged. */
const HANDLES = '#009444';

export function drawRelationship(pen: Pen, relationship: Relationship): void {
  const { opacities, bezier, ref1, ref2, label } = relationship;
  pen.castShadow();
  pen.fade(opacities[ITEM_LAYER.outline], inkOf(relationship.lineColor.getValue()).alpha);
  drawLine(pen, bezier, relationship, ref1.getHeightRatio(), ref2.getHeightRatio());
  if (label.text !== '') drawLabel(pen, relationship);
  if (showsSelected(relationship)) {
    pen.fade(opacities[ITEM_LAYER.selection]);
    drawHandles(pen, bezier, HANDLES);
  }
  pen.resetAlpha();
  pen.endShadow();
}

/** A relationship that is being dragged to its other end, in the look that it will have. */
export function drawRelationshipPreview(pen: Pen, bezier: Bezier, style: NextRelationshipStyle): void {
  pen.castShadow();
  drawLine(pen, bezier, style, 1, 1);
  pen.endShadow();
}

/** Draws the line only, for the 3D scene, which gives it depth. */
export function strokeRelationship(
  target: FigureTarget,
  { bezier, ref1, ref2, relationshipShape, lineWidth: penWidth }: Relationship,
  color: string,
): void {
  const points = cornersOf(
    relationshipShape.getValue(),
    bezier,
    ref1.getHeightRatio(),
    ref2.getHeightRatio(),
  );
  target.strokePath(points ? polylinePath(points) : curvePath(bezier), color, lineWidth(penWidth.getValue()));
}

type LineLook = Pick<
  Relationship & NextRelationshipStyle,
  'lineColor' | 'lineWidth' | 'linePattern' | 'relationshipShape' | 'ref1PointShape' | 'ref2PointShape'
>;

/** The slopes are height by width of the items at the ends. They decide on which side an angled line leaves the items. */
function drawLine(pen: Pen, bezier: Bezier, look: LineLook, slope1: number, slope2: number): void {
  const color = inkOf(look.lineColor.getValue()).web;
  const width = lineWidth(look.lineWidth.getValue());
  const points = cornersOf(look.relationshipShape.getValue(), bezier, slope1, slope2);
  pen.setDash(lineDash(look.linePattern.getValue()));
  pen.strokePath(points ? polylinePath(points) : curvePath(bezier), color, width);
  pen.setDash();

  const line = points ?? bezier.get4Points();
  drawEnd(pen, look.ref1PointShape.getValue(), line, color, width);
  drawEnd(pen, look.ref2PointShape.getValue(), line.toReversed(), color, width);
}

const curvePath = ({ startPoint, controlPoint1, controlPoint2, endPoint }: Bezier) =>
  new OutlinePath()
    .moveTo(startPoint.x, startPoint.y)
    .bezierCurveTo(
      controlPoint1.x,
      controlPoint1.y,
      controlPoint2.x,
      controlPoint2.y,
      endPoint.x,
      endPoint.y,
    );

type EndShape = ReturnType<LineLook['ref1PointShape']['getValue']>;

/** Draws the figure at the first of the points. */
function drawEnd(pen: Pen, shape: EndShape, points: readonly Point[], color: string, width: number): void {
  const [end] = points;
  // A control point may be exactly at the end. Then the next point gives the line's direction.
  const towards = end && points.find((point) => !point.equals(end));
  if (towards) drawLineEnd(pen, shape, end, towards, color, width);
}

function drawLabel(pen: Pen, relationship: Relationship): void {
  const { label, labelSpot, opacities, map, textNode } = relationship;
  if (labelSpot?.hasBackground) {
    const ground = inkOf(map.bgColor.getValue());
    pen.fade(opacities[ITEM_LAYER.text], ground.alpha);
    pen.drawPath(polygonPath(label.area()), ground.web, null, 0);
  }
  if (showsSelected(relationship)) {
    pen.fade(opacities[ITEM_LAYER.selection], 0.5);
    pen.strokePath(polygonPath(label.area()), HANDLES, 1);
  }
  const { web, alpha } = inkOf(textNode.fontColor.getValue());
  const { font, characters } = label.measure();
  const line = label.lineAt();
  const write = (text: string, { x, y }: Point, angle: number, lift = 0) => {
    pen.turnAt(x, y, angle);
    pen.fillText(text, x, y + lift, web, font);
    pen.inMap();
  };
  pen.fade(opacities[ITEM_LAYER.text], alpha);
  // Along a curve each character starts at its own point.
  const isCurved = label.isCurved && !labelSpot?.beside;
  pen.alignText(isCurved ? 'start' : line.align, line.baseline);
  if (isCurved) {
    const { points, angles } = label.curve();
    const lift = line.baseline === 'top' ? label.distanceFromLine : -label.distanceFromLine;
    characters.forEach((character, i) => {
      const point = points[i];
      if (point) write(character, point, angles[i] ?? 0, lift);
    });
  } else write(label.text, line.anchor, line.angle);
}

const HANDLE_SIZE = 5;

/** Draws the handles that bend a curve. */
export function drawHandles(pen: Pen, bezier: Bezier, color: string): void {
  drawHandle(pen, bezier.startPoint, bezier.controlPoint1, color);
  drawHandle(pen, bezier.endPoint, bezier.controlPoint2, color);
}

/** The line from an end to its control point, and the diamond by which that one is dragged. */
function drawHandle(pen: Pen, end: Point, point: Point, color: string): void {
  pen.strokePath(polylinePath([end, point]), color, 1);
  pen.drawPath(HANDLE, 'white', color, 1, point.x, point.y);
}

const HANDLE = new OutlinePath()
  .moveTo(HANDLE_SIZE, 0)
  .lineTo(0, -HANDLE_SIZE)
  .lineTo(-HANDLE_SIZE, 0)
  .lineTo(0, HANDLE_SIZE)
  .closePath();
