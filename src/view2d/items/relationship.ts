/*
 * Draws a finished relationship, or the preview of one, as a line one unit wide along its points.
 */
import type { Bezier } from '../../foundation/bezier.ts';
import { polylinePath } from '../../foundation/outlinePath.ts';
import type { MRelationshipStyle } from '../../model/live/creationStyle.ts';
import type { PRelationship } from '../../model/live/relationship.ts';
import { inkOf } from '../ink.ts';
import type { Pen } from '../pen.ts';

export function drawRelationship(pen: Pen, relationship: PRelationship): void {
  const line = inkOf(relationship.lineColor.getValue());
  // Combines the item's own opacity with that of its colour. It would stay on the pen, hence the
  // reset at the end.
  pen.fade(relationship.alphas[2], line.alpha);
  pen.strokePath(polylinePath(relationship.getPolyLine()), line.web, 1);
  pen.resetAlpha();
}

/** One that is being drawn out, in the look that it will have. */
export function drawRelationshipPreview(pen: Pen, bezier: Bezier, style: MRelationshipStyle): void {
  // Takes just the colour's `web` part: its alpha is not applied, and the pen's present opacity
  // holds.
  pen.strokePath(polylinePath(bezier.get101Points()), inkOf(style.lineColor.getValue()).web, 1);
}
