import type { MindMap } from '../model/live/map.ts';
import { type Pane, Surface } from './canvas/surface.ts';
import { drawMap } from './frame/painter.ts';
import { matrixToFit } from './frame/sight.ts';
import { withoutMarks } from './renderPng.ts';

/** The size of paper without its margins. `ratio` makes prints sharp in browsers that print a canvas as pixels. */
const PAPER: Pane = { width: 1040, height: 720, ratio: 3 };

/**
 * Draws the whole map for printing, on a canvas of its own: the one in the window keeps changing while the browser prepares
 * the print.
 */
export function drawForPrint(map: MindMap): HTMLCanvasElement {
  const { width, height, ratio } = PAPER;
  const canvas = document.createElement('canvas');
  Object.assign(canvas, { className: 'sheet', width: width * ratio, height: height * ratio });
  // Keeps the pixels off the graphics card: WebKit on Linux prints a black page otherwise.
  const { pen } = new Surface(canvas, { willReadFrequently: true });
  withoutMarks(map, () => drawMap(pen, map, { matrix: matrixToFit(map, PAPER), pane: PAPER }));
  return canvas;
}
