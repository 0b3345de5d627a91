/*
 * Draws a topic from back to front: selection mark, line, fill and text. The order matters, as
 * each step may cover part of those before.
 */
import type { PTopic } from '../../model/live/topic.ts';
import { inkOf } from '../ink.ts';
import type { Pen } from '../pen.ts';

/** A selected item has this colour around it. */
export const SELECTION = '#6A76FF';

export function drawTopic(pen: Pen, topic: PTopic): void {
  const { box, alphas } = topic;
  const { path, lineThick } = box.outline;
  const { x, y } = box.center;
  const line = inkOf(topic.lineColor.getValue());
  const fill = inkOf(topic.fillColor.getValue());
  if (topic.isSelected) {
    pen.fade(alphas[3]);
    pen.strokePath(path, SELECTION, 2 * lineThick + 3, x, y);
  }
  if (lineThick > 0) {
    pen.fade(alphas[2], line.alpha);
    pen.strokePath(path, line.web, 2 * lineThick, x, y);
  }
  pen.fade(alphas[0], fill.alpha);
  pen.fillPath(path, fill.web, x, y);
  const text = inkOf(topic.fontColor.getValue());
  pen.fade(alphas[4], text.alpha);
  pen.alignText('center', 'middle');
  pen.fillText(topic.text.getValue(), x, y, text.web, '16px Arial');
  pen.resetAlpha();
}
