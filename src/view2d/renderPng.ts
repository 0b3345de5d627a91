import { canReadCanvas } from '../foundation/browser/canvasReading.ts';
import type { MindMap } from '../model/live/map.ts';
import { type Area, Surface, windowPane } from './canvas/surface.ts';
import { drawMap, type FrameView } from './frame/painter.ts';
import { matrixToFit } from './frame/sight.ts';

/**
 * Returns the whole map as a PNG of exactly this size in pixels, as a data URL. Without a size, which hosts may leave out, it
 * shows what the window shows, with all marks. Synchronous, since it becomes part of stored maps. Returns an empty string if
 * the browser lacks the memory for it or doesn't allow reading it. `type` may name another format.
 */
export function renderPng(map: MindMap, size?: Area, type?: string): string {
  if (!canReadCanvas()) return '';
  const surface = new Surface(document.createElement('canvas'));
  const draw = (view: FrameView) => {
    surface.resize(view.pane);
    drawMap(surface.pen, map, { ...view, isForPng: true });
  };
  if (size) {
    const pane = { width: Math.trunc(size.width), height: Math.trunc(size.height), ratio: 1 };
    withoutMarks(map, () => draw({ pane, matrix: matrixToFit(map, pane) }));
  } else {
    const { settings } = map.ports;
    draw({
      pane: windowPane(settings),
      matrix: map.viewport.getCurrentMatrix(),
      rest: map.viewport.restingOrigin,
    });
  }
  const address = surface.canvas.toDataURL(type);
  return address.startsWith('data:image/') ? address : '';
}

/** Calls `draw` while no item is marked as selected, dragged or under the pointer, for PNGs and prints. */
export function withoutMarks(map: MindMap, draw: () => void): void {
  const { hoveredTopic, draggedTopics, dropTarget } = map.overlays;
  Object.assign(map.overlays, { hoveredTopic: null, draggedTopics: new Set(), dropTarget: null });
  for (const item of map.selectedItems) item.isSelected = false;
  try {
    draw();
  } finally {
    Object.assign(map.overlays, { hoveredTopic, draggedTopics, dropTarget });
    for (const item of map.selectedItems) item.isSelected = true;
  }
}
