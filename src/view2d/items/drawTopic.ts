import { ITEM_LAYER } from '../../animation/fades.ts';
import { degToRad } from '../../foundation/geometry/numbers.ts';
import type { Topic } from '../../model/live/items/topic.ts';
import { lineWidth } from '../../model/live/measures/penWidths.ts';
import type { TopicOutline } from '../../shapes/topicOutline.ts';
import type { OverStroke } from '../../shapes/topicShapes.ts';
import { inkOf } from '../canvas/ink.ts';
import type { FigureTarget, Pen } from '../canvas/pen.ts';
import { drawFoldSign } from './drawFoldSign.ts';
import { drawNotice } from './drawNotice.ts';
import { drawIcons, drawImage, drawIndicators } from './drawTopicPictures.ts';
import { drawText } from './drawTopicText.ts';
import { markSelected, showsSelected } from './selectionMarks.ts';

/** Fills with a lower opacity cast no shadow: the outline casts it instead. */
const SOLID = 0.5;

/** Draws everything but the tie, from the bottom up. The fill covers the inner half of the line. */
export function drawTopic(pen: Pen, topic: Topic): void {
  const angle = degToRad(topic.rotation.getValue());
  const isTurned = Math.abs(angle) > 0.001;
  if (isTurned) {
    const { x, y } = topic.box.center;
    pen.turnAt(x, y, -angle);
  }
  drawNotice(pen, topic);
  drawFigure(pen, topic);
  drawFoldSign(pen, topic);
  drawText(pen, topic);
  drawImage(pen, topic);
  drawIcons(pen, topic);
  drawIndicators(pen, topic);
  pen.resetAlpha();
  if (isTurned) pen.inMap();
}

function drawFigure(pen: Pen, topic: Topic): void {
  const { opacities } = topic;
  const { outline, rect } = topic.box;
  const { path, lineThick, shape } = outline;
  const x = (rect.left + rect.right) / 2;
  const y = (rect.top + rect.bottom) / 2;
  const line = inkOf(topic.lineColor.getValue());
  const fill = inkOf(topic.fillColor.getValue());
  const lineCastsShadow = opacities[ITEM_LAYER.fill] != null || fill.alpha < SOLID;

  if (showsSelected(topic)) markSelected(pen, topic);
  if (!shape.unlined) {
    if (lineCastsShadow) pen.castShadow();
    if (shape.roundJoins) pen.setJoin('round');
    pen.fade(opacities[ITEM_LAYER.outline], line.alpha);
    pen.strokePath(path, line.web, 2 * lineThick, x, y);
    if (shape.roundJoins) pen.setJoin();
    if (lineCastsShadow) pen.endShadow();
  }
  if (fill.alpha > 0) {
    if (!lineCastsShadow) pen.castShadow();
    pen.fade(opacities[ITEM_LAYER.fill], fill.alpha);
    pen.fillPath(path, fill.web, x, y);
    if (!lineCastsShadow) pen.endShadow();
  }
  drawMarks(pen, topic, lineCastsShadow);
}

/** Lines, bars and dots that some shapes have besides their outline. */
function drawMarks(pen: Pen, topic: Topic, castShadow: boolean): void {
  if (!topic.box.outline.shape.overStroke) return;
  const { web, alpha } = inkOf(topic.lineColor.getValue());
  if (castShadow) pen.castShadow();
  pen.fade(topic.opacities[ITEM_LAYER.outline], alpha);
  markTopic(pen, topic, web);
  if (castShadow) pen.endShadow();
}

/** Draws these lines, bars and dots only, also for the 3D scene. */
export function markTopic(target: FigureTarget, topic: Topic, color: string): void {
  const { outline, center } = topic.box;
  const marks = outline.shape.overStroke ? marksOf(topic, outline) : null;
  if (!marks) return;
  const { path, width } = marks;
  if (path.isClosed) target.fillPath(path, color, center.x, center.y);
  target.strokePath(path, color, width, center.x, center.y);
}

/** The cached marks of each outline. A topic keeps its outline as long as its size doesn't change. */
const knownMarks = new WeakMap<TopicOutline, { tieWidth: number; marks: OverStroke | null }>();

function marksOf(topic: Topic, outline: TopicOutline): OverStroke | null {
  const tieWidth = lineWidth(topic.tieWidth.getValue());
  const known = knownMarks.get(outline);
  if (known?.tieWidth === tieWidth) return known.marks;
  const marks = outline.overStroke(tieWidth);
  knownMarks.set(outline, { tieWidth, marks });
  return marks;
}

/** Fills the figure only, for the 3D scene, which gives it depth. */
export function fillTopic(target: FigureTarget, { box }: Topic, color: string): void {
  const { x, y } = box.center;
  target.fillPath(box.outline.path, color, x, y);
}
