/** The figures at the ends of a relationship: dots, diamonds and arrows. */
import { Point } from '../../foundation/geometry/point.ts';
import { EndpointShape } from '../../model/properties/enums.ts';
import { circlePath, type OutlinePath, polygonPath, polylinePath } from '../../shapes/outlinePath.ts';
import type { Pen } from '../canvas/pen.ts';

/** The line ends in (0, 0) and comes from the right. The figures grow slower than its width. */
type EndFigure = (width: number) => OutlinePath;

const SIN60 = Math.sqrt(3) / 2;

const dot: EndFigure = (width) => {
  const diameter = 8 * Math.sqrt(width);
  // The rim runs through the corners of the line's end.
  return circlePath(Math.sqrt(diameter ** 2 - width ** 2) / 2, 0, diameter / 2);
};

const diamond: EndFigure = (width) => {
  const diagonal = 10 * Math.sqrt(width);
  const half = diagonal / 2;
  const start = -width / 2;
  return polygonPath([
    new Point(start, 0),
    new Point(start + half, half),
    new Point(start + diagonal, 0),
    new Point(start + half, -half),
  ]);
};

/** An arrow reaches a little beyond the line, so that the line does not blunt its tip. */
const arrowCorners = (width: number) => {
  const side = 10 * Math.sqrt(width);
  const tip = -width * SIN60;
  const base = tip + side * SIN60;
  return { tip: new Point(tip, 0), left: new Point(base, side / 2), right: new Point(base, -side / 2) };
};

const arrow: EndFigure = (width) => {
  const { tip, left, right } = arrowCorners(width);
  return polygonPath([tip, left, right]);
};

const shearedArrow: EndFigure = (width) => {
  const { tip, left, right } = arrowCorners(width);
  const notch = new Point(left.x - (left.x - tip.x) / 3, 0);
  return polygonPath([tip, left, notch, right]);
};

const openTriangle: EndFigure = (width) => {
  const { tip, left, right } = arrowCorners(width);
  return polylinePath([left, tip, right]);
};

const FIGURES: { readonly [S in EndpointShape]?: EndFigure } = {
  [EndpointShape.dotRelationshipEndpoint]: dot,
  [EndpointShape.diamondRelationshipEndpoint]: diamond,
  [EndpointShape.arrowRelationshipEndpoint]: arrow,
  [EndpointShape.shearedArrowRelationshipEndpoint]: shearedArrow,
  [EndpointShape.triangleRelationshipEndpoint]: openTriangle,
};

/** The cached figures by shape and width, of which there are only a few. */
const made = new Map<EndpointShape, Map<number, OutlinePath>>();

function figureOf(shape: EndpointShape, width: number): OutlinePath | undefined {
  const figure = FIGURES[shape];
  if (!figure) return undefined;
  const byWidth = made.get(shape) ?? new Map<number, OutlinePath>();
  const path = byWidth.get(width) ?? figure(width);
  made.set(shape, byWidth.set(width, path));
  return path;
}

/** Draws the end of a line that comes from `towards`. */
export function drawLineEnd(
  pen: Pen,
  shape: EndpointShape,
  { x, y }: Point,
  towards: Point,
  color: string,
  width: number,
): void {
  const path = figureOf(shape, width);
  if (!path) return;
  pen.turnAt(x, y, Math.atan2(towards.y - y, towards.x - x));
  if (path.isClosed) pen.drawPath(path, color, color, 1, x, y);
  else pen.strokePath(path, color, width, x, y);
  pen.inMap();
}
