import { RectF } from '../foundation/rect.ts';
import type { PMapDocument } from '../model/live/map.ts';
import { inkOf } from './ink.ts';
import type { Pen } from './pen.ts';
import type { Pane } from './surface.ts';

export function drawBackground(pen: Pen, map: PMapDocument, { width, height }: Pane): void {
  pen.inPage();
  pen.fade(map.alphas[0]);
  pen.fillRect(new RectF(0, 0, width, height), inkOf(map.bgColor.getValue()).web);
  pen.resetAlpha();
  pen.inMap();
}
