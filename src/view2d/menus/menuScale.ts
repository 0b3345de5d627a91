import type { Point } from '../../foundation/geometry/point.ts';
import { Rect } from '../../foundation/geometry/rect.ts';
import type { MindMap } from '../../model/live/map.ts';

/**
 * Map units for a length in page pixels: menus keep their size on screen at every zoom, and are twice as large for
 * fingers.
 */
export function onScreen(map: MindMap, pixels: number): number {
  const { actionWasFinger, fingerScaleFactor } = map.ports.settings;
  return pixels / (map.viewport.scale * (actionWasFinger ? fingerScaleFactor : 1));
}

export const squareAround = ({ x, y }: Point, half: number): Rect =>
  new Rect(x - half, y - half, 2 * half, 2 * half);
