/*
 * Paints a small box with a bar or a cross at the place that the topic's box gives for it, and
 * nothing if the topic has no children or no such place.
 */
import { ITEM_LAYER } from '../../animation/fades.ts';
import { Rect } from '../../foundation/geometry/rect.ts';
import type { Topic } from '../../model/live/items/topic.ts';
import { FoldSign } from '../../model/properties/viewEnums.ts';
import { roundedRectPath } from '../../shapes/outlinePath.ts';
import { inkOf } from '../canvas/ink.ts';
import type { Pen } from '../canvas/pen.ts';

/**
 * Built once at the origin and shifted by x and y at each drawing. The strokes rely on its side of
 * 10: they cross at 5.
 */
const BOX = roundedRectPath(new Rect(0, 0, 10, 10), 1);

/** Draws the fold sign of a topic: a plus if its subtopics are hidden, else a minus. */
export function drawFoldSign(pen: Pen, topic: Topic): void {
  const { box, opacities } = topic;
  if (topic.children.length === 0) return;
  const area = box.getFoldSignRect();
  if (!area) return;
  const { left: x, top: y } = area;
  pen.fade(opacities[ITEM_LAYER.outline], inkOf(topic.lineColor.getValue()).alpha);
  pen.drawPath(BOX, 'white', 'gray', 1, x, y);
  pen.strokeLine(x + 1.5, y + 5, x + 8.5, y + 5, 'gray', 2);
  if (box.foldSign === FoldSign.plus) {
    pen.strokeLine(x + 5, y + 1.5, x + 5, y + 8.5, 'gray', 2);
  }
}
