import type { PBoundary } from '../../model/live/items/boundary.ts';
import { lineDash } from '../../model/live/measures/penWidths.ts';
import { ITEM_LAYER } from '../../presentation/liveliness/fades.ts';
import { inkOf } from '../ink.ts';
import type { FigureTarget, Pen } from '../pen.ts';
import { markSelectedBoundary } from './selection.ts';

/** The fill covers the inner half of the line. */
export function drawBoundary(pen: Pen, boundary: PBoundary): void {
  const { alphas, isSelected, lineThick, figure: path } = boundary;
  if (!path) return;
  if (isSelected) markSelectedBoundary(pen, boundary);
  // A boundary has no tie: that layer fades only when the whole boundary comes or goes, and the line casts the shadow then.
  const lineCastsShadow = alphas[ITEM_LAYER.tie] != null;

  const line = inkOf(boundary.lineColor.getValue());
  if (lineCastsShadow) pen.castShadow();
  pen.fade(alphas[ITEM_LAYER.outline], line.alpha);
  pen.setDash(lineDash(boundary.linePattern.getValue()));
  pen.strokePath(path, line.web, 2 * lineThick);
  pen.setDash();
  if (lineCastsShadow) pen.endShadow();

  const fill = inkOf(boundary.fillColor.getValue());
  if (!lineCastsShadow) pen.castShadow();
  pen.fade(alphas[ITEM_LAYER.fill], fill.alpha);
  pen.fillPath(path, fill.web);
  if (!lineCastsShadow) pen.endShadow();
  pen.resetAlpha();
}

/** The figure alone, as the 3D scene gives it depth. */
export function fillBoundary(target: FigureTarget, boundary: PBoundary, color: string): void {
  if (boundary.figure) target.fillPath(boundary.figure, color);
}
