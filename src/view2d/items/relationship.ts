import { polylinePath } from '../../foundation/outlinePath.ts';
import type { PRelationship } from '../../model/live/relationship.ts';
import { inkOf } from '../ink.ts';
import type { Pen } from '../pen.ts';

export function drawRelationship(pen: Pen, relationship: PRelationship): void {
  const line = inkOf(relationship.lineColor.getValue());
  pen.fade(relationship.alphas[2], line.alpha);
  pen.strokePath(polylinePath(relationship.getPolyLine()), line.web, 1);
  pen.resetAlpha();
}
