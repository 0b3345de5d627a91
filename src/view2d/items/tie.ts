import { tiePath } from '../../foundation/ties.ts';
import type { PTopic } from '../../model/live/topic.ts';
import { inkOf } from '../ink.ts';
import type { Pen } from '../pen.ts';

/** The line from a topic to its parent. */
export function drawTie(pen: Pen, topic: PTopic): void {
  const { parent, box, alphas } = topic;
  if (!parent) return;
  const angle = parent.getRefCenter().angle(box.center);
  const from = parent.getRefPointPinOut(angle, topic, box.center);
  const to = box.getClosestPoint(angle + Math.PI);
  const line = inkOf(topic.lineColor.getValue());
  const path = tiePath(parent.tieShapeOfChildren, { from, to, angle, vertical: false }, 1);
  if (!path) return;
  pen.fade(alphas[1], line.alpha);
  pen.drawPath(path, path.close ? line.web : null, path.close ? null : line.web, 1);
  pen.resetAlpha();
}
