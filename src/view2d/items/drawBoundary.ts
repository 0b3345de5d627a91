import { ITEM_LAYER } from '../../animation/fades.ts';
import type { Rect } from '../../foundation/geometry/rect.ts';
import type { Boundary } from '../../model/live/items/boundary.ts';
import { lineDash } from '../../model/live/measures/penWidths.ts';
import { inkOf } from '../canvas/ink.ts';
import type { FigureTarget, Pen } from '../canvas/pen.ts';
import { markSelectedBoundary, showsSelected } from './selectionMarks.ts';

/** The fill covers the inner half of the line. */
export function drawBoundary(pen: Pen, boundary: Boundary): void {
  const { opacities, lineThick, figure: path } = boundary;
  if (!path) return;
  if (showsSelected(boundary)) markSelectedBoundary(pen, boundary);
  // Ties have an opacity only while the whole boundary fades. Its line casts the shadow then, and otherwise its fill.
  const isFading = opacities[ITEM_LAYER.tie] != null;

  const line = inkOf(boundary.lineColor.getValue());
  if (isFading) pen.castShadow();
  pen.fade(opacities[ITEM_LAYER.outline], line.alpha);
  pen.setDash(lineDash(boundary.linePattern.getValue()));
  pen.strokePath(path, line.web, 2 * lineThick);
  pen.setDash();
  if (isFading) pen.endShadow();

  if (!isFading) pen.castShadow();
  fill(pen, boundary, (color) => pen.fillPath(path, color));
  if (!isFading) pen.endShadow();
  pen.resetAlpha();
}

/** Draws an area that lies inside a boundary. Faster than the whole figure, which may have thousands of corners. */
export function drawInside(pen: Pen, boundary: Boundary, area: Rect): void {
  fill(pen, boundary, (color) => pen.fillRect(area, color));
}

function fill(pen: Pen, { opacities, fillColor }: Boundary, paint: (color: string) => void): void {
  const { web, alpha } = inkOf(fillColor.getValue());
  if (alpha === 0) return;
  pen.fade(opacities[ITEM_LAYER.fill], alpha);
  paint(web);
  pen.resetAlpha();
}

/** Fills the figure only, for the 3D scene, which gives it depth. */
export function fillBoundary(target: FigureTarget, boundary: Boundary, color: string): void {
  if (boundary.figure) target.fillPath(boundary.figure, color);
}
