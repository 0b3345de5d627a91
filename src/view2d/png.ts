import { canReadCanvas } from '../foundation/canvasReading.ts';
import type { PMapDocument } from '../model/live/map.ts';
import { drawMap } from './painter.ts';
import { matrixToFit } from './sight.ts';
import { type Area, Surface } from './surface.ts';

/**
 * The whole map as a PNG of exactly this size in pixels, at any density of the display; a data address. Answers at once,
 * since it goes into stored maps. Empty when the browser has no room for it, or lets nobody read it.
 */
export function renderPng(map: PMapDocument, { width, height }: Area): string {
  if (!canReadCanvas()) return '';
  const pane = { width: Math.trunc(width), height: Math.trunc(height), ratio: 1 };
  const surface = new Surface(document.createElement('canvas'));
  surface.resize(pane);
  withoutMarks(map, () =>
    drawMap(surface.pen, map, { matrix: matrixToFit(map, pane), pane, isForPng: true }),
  );
  const address = surface.canvas.toDataURL();
  return address.startsWith('data:image/') ? address : '';
}

/** Pictures and paper show the map, not what is selected or under the pointer on the screen just now. */
export function withoutMarks(map: PMapDocument, draw: () => void): void {
  const { hoveredTopic } = map.overlays;
  map.overlays.hoveredTopic = null;
  for (const item of map.selectedItems) item.isSelected = false;
  try {
    draw();
  } finally {
    map.overlays.hoveredTopic = hoveredTopic;
    for (const item of map.selectedItems) item.isSelected = true;
  }
}
