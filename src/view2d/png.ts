import { canReadCanvas } from '../foundation/canvasReading.ts';
import type { MatrixF } from '../foundation/matrix.ts';
import type { PMapDocument } from '../model/live/map.ts';
import { drawMap } from './painter.ts';
import { matrixToFit } from './sight.ts';
import { type Area, type Pane, Surface, windowPane } from './surface.ts';

/**
 * The whole map as a PNG of exactly this size in pixels, at any density of the display; a data address. Hosts that give no size get
 * what the window shows, with all marks. Answers at once, since it goes into stored maps. Empty when the browser has no room for it,
 * or lets nobody read it.
 */
export function renderPng(map: PMapDocument, size?: Area): string {
  if (!canReadCanvas()) return '';
  const surface = new Surface(document.createElement('canvas'));
  const draw = (pane: Pane, matrix: MatrixF) => {
    surface.resize(pane);
    drawMap(surface.pen, map, { matrix, pane, isForPng: true });
  };
  if (size) {
    const pane = { width: Math.trunc(size.width), height: Math.trunc(size.height), ratio: 1 };
    withoutMarks(map, () => draw(pane, matrixToFit(map, pane)));
  } else draw(windowPane(map.ports.settings), map.screen.getCurrentMatrix());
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
