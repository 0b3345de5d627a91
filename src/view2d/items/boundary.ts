import { boundaryPath } from '../../foundation/boundaryOutlines.ts';
import type { PBoundary } from '../../model/live/boundary.ts';
import { inkOf } from '../ink.ts';
import type { Pen } from '../pen.ts';

export function drawBoundary(pen: Pen, boundary: PBoundary): void {
  const path = boundaryPath(boundary.outline, 10);
  if (!path) return;
  const line = inkOf(boundary.lineColor.getValue());
  const fill = inkOf(boundary.fillColor.getValue());
  pen.fade(boundary.alphas[2], line.alpha);
  pen.strokePath(path, line.web, 2);
  pen.fade(boundary.alphas[0], fill.alpha);
  pen.fillPath(path, fill.web);
  pen.resetAlpha();
}
