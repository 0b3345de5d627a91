import type { PMapDocument } from '../model/live/map.ts';
import { drawMap } from './painter.ts';
import { withoutMarks } from './png.ts';
import { matrixToFit } from './sight.ts';
import { type Pane, Surface } from './surface.ts';

/** Paper without its margins. Browsers print what is drawn on an empty canvas now as letters and lines, others its pixels. */
const PAPER: Pane = { width: 1040, height: 720, ratio: 3 };

/**
 * The whole map, for paper. It has a canvas of its own, which the page shows nowhere else: the one in the window goes on
 * while the browser prepares the print.
 */
export function drawSheet(map: PMapDocument): HTMLCanvasElement {
  const { width, height, ratio } = PAPER;
  const canvas = document.createElement('canvas');
  Object.assign(canvas, { className: 'sheet', width: width * ratio, height: height * ratio });
  const { pen } = new Surface(canvas);
  withoutMarks(map, () => drawMap(pen, map, { matrix: matrixToFit(map, PAPER), pane: PAPER }));
  return canvas;
}
