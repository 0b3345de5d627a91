/*
 * Draws the tie of a topic, and keeps the path it worked out so that later frames can use it
 * again. A path is made anew when the tie's geometry or width differs from what was kept.
 */
import type { BBPath } from '../../foundation/outlinePath.ts';
import { tiePath } from '../../foundation/ties.ts';
import { lineWidth } from '../../model/live/penWidths.ts';
import type { TopicTie } from '../../model/live/tiePins.ts';
import type { PTopic } from '../../model/live/topic.ts';
import { inkOf } from '../ink.ts';
import type { Pen } from '../pen.ts';

interface Band {
  readonly tie: TopicTie;
  readonly width: number;
  readonly path: BBPath | null;
}

/** While the map is only moved and zoomed, and while other topics are dragged, a tie keeps its figure. */
const bands = new WeakMap<PTopic, Band>();

/** The line from a topic to its parent. */
export function drawTie(pen: Pen, topic: PTopic): void {
  const { tie } = topic.box;
  if (!tie) return;
  const width = lineWidth(topic.tieWidth.getValue());
  const path = pathOf(topic, tie, width);
  // Leaves before the pen is changed, so the shadow, cap and opacity set below are always undone
  // at the end.
  if (!path) return;
  const { web, alpha } = inkOf(topic.lineColor.getValue());
  pen.castShadow();
  pen.setCap('round');
  pen.fade(topic.alphas[1], alpha);
  // A closed path is an area that already contains the width; an open one gets it from the stroke.
  if (path.close) pen.fillPath(path, web);
  else pen.strokePath(path, web, width);
  pen.resetAlpha();
  pen.setCap();
  pen.endShadow();
}

function pathOf(topic: PTopic, tie: TopicTie, width: number): BBPath | null {
  const known = bands.get(topic);
  // A kept null counts too, so a tie without a path isn't worked out again.
  if (known && known.width === width && isSameLine(known.tie, tie)) return known.path;
  const path = tiePath(tie.shape, tie, width);
  bands.set(topic, { tie, width, path });
  return path;
}

const isSameLine = (a: TopicTie, b: TopicTie) =>
  a === b ||
  (a.from.equals(b.from) &&
    a.to.equals(b.to) &&
    a.angle === b.angle &&
    a.shape === b.shape &&
    a.vertical === b.vertical);
