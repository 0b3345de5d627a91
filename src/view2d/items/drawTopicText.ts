import { ITEM_LAYER } from '../../animation/fades.ts';
import { type MapPoint, Point } from '../../foundation/geometry/point.ts';
import type { Rect } from '../../foundation/geometry/rect.ts';
import { isRightToLeft } from '../../foundation/texts/textDirection.ts';
import type { Topic } from '../../model/live/items/topic.ts';
import type { TextLine } from '../../model/live/measures/textLines.ts';
import { inkOf } from '../canvas/ink.ts';
import type { Pen } from '../canvas/pen.ts';

/** How far a text is moved down, in line heights: letters have more room below them than above. */
const DROP = 0.05;

/** The left top corner of the first line. */
function textPosition({ box }: Topic): MapPoint {
  const { text, lineHeight } = box.measures;
  return box.position.plus(new Point(text.left, text.top + DROP * lineHeight));
}

/** Right-to-left lines are aligned to the right. */
const indentOf = ({ text, width }: TextLine, area: Rect) => (isRightToLeft(text) ? area.width - width : 0);

export function drawText(pen: Pen, topic: Topic): void {
  const { lines, lineStep, font, text: area } = topic.box.measures;
  const { web, alpha } = inkOf(topic.shownFontColor);
  const { x, y } = textPosition(topic);
  pen.fade(topic.opacities[ITEM_LAYER.text], alpha);
  pen.alignText('start', 'top');
  let row = 0;
  for (const line of lines) {
    if (line.text) pen.fillText(line.text, x + indentOf(line, area), y + row * lineStep, web, font);
    row += 1;
  }
}

/** Called for each line of a topic's text. `offset` leads from the text's left top corner to the line's left bottom corner. */
type TextRunner = (offset: Point, text: string, width: number) => void;

/** For the 3D scene. Returns the left top corner of the text, and the width of its widest line. */
export function runTextRunner(topic: Topic, runOne: TextRunner): { start: MapPoint; width: number } {
  const { lines, lineHeight, lineStep, text } = topic.box.measures;
  lines.forEach((line, row) => {
    runOne(new Point(indentOf(line, text), row * lineStep + lineHeight), line.text, line.width);
  });
  return { start: textPosition(topic), width: text.width };
}
