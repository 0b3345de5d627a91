import { ITEM_LAYER } from '../../animation/fades.ts';
import { readableOn, rgbOf } from '../../foundation/colors/contrast.ts';
import type { Topic } from '../../model/live/items/topic.ts';
import { inkOf } from '../canvas/ink.ts';
import type { Pen } from '../canvas/pen.ts';
import { showsSelected } from './selectionMarks.ts';

const FONT = '10px Arial';
const BLACK = '0x000000';

/** The gap between a topic and its notice, and the one below the frame of a selected topic. In map units. */
const GAP = 4;
const GAP_SELECTED = 7;

/** Set by the page while the map is shared with others. */
export const isShared = () =>
  (globalThis as { orvella?: { global_CollaborationOngoing?: boolean } }).orvella
    ?.global_CollaborationOngoing === true;

/** Writes who changed the topic last, and how, in one line below the topic. */
export function drawNotice(pen: Pen, topic: Topic): void {
  if (!topic.showsNotice || !isShared()) return;
  const { rect, tie, isTieOnLeft } = topic.box;
  const x = isTieOnLeft ? rect.left : rect.right;
  const y = rect.bottom + (showsSelected(topic) ? GAP_SELECTED : GAP);
  const startX = tie ? tie.to.x : rect.left;
  const startY = tie ? tie.to.y : rect.bottom - 1;
  pen.fade(topic.opacities[ITEM_LAYER.fill]);
  pen.strokeLine(startX, startY, x, y, 'gray', 1);
  pen.strokeLine(x, y, x, y + 10, 'gray', 1);
  // The text extends away from the parent, whose ties are on the other side.
  pen.alignText(isTieOnLeft ? 'start' : 'end', 'top');
  const color = readableOn(topic.lastUserColor || BLACK, rgbOf(topic.map.bgColor.getValue()));
  pen.fillText(
    `${topic.lastUser}: ${topic.lastUserAction}`,
    isTieOnLeft ? x + 2 : x - 2,
    y,
    inkOf(color).web,
    FONT,
  );
}
