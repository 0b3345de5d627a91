/** The frame around a picture that is being resized: its right and bottom edges can be dragged. */
import type { MapPoint } from '../../foundation/geometry/point.ts';
import { Rect } from '../../foundation/geometry/rect.ts';
import type { MindMap } from '../../model/live/map.ts';
import type { Pen } from '../canvas/pen.ts';
import { onScreen } from './menuScale.ts';

const widthOf = (map: MindMap) => onScreen(map, map.ports.settings.resizeImageMenuD);

/** The four edges, `d` thick, in pieces that don't overlap. */
function layout({ left, top, right, bottom }: Rect, d: number) {
  const h = d / 2;
  return {
    left: Rect.ofEdges(left - h, top + h, left + h, bottom - h),
    top: Rect.ofEdges(left - h, top - h, right - h, top + h),
    right: Rect.ofEdges(right - h, top - h, right + h, bottom + h),
    bottom: Rect.ofEdges(left - h, bottom - h, right - h, bottom + h),
    corner: Rect.ofEdges(right - h, bottom - h, right + h, bottom + h),
  };
}

export function hitTestResizeImageMenu(map: MindMap, point: MapPoint): boolean {
  const { resizeImageMenu } = map.overlays;
  if (!resizeImageMenu) return false;
  const { right, bottom } = layout(resizeImageMenu, widthOf(map));
  return right.contains(point) || bottom.contains(point);
}

export function drawResizeImageMenu(pen: Pen, map: MindMap): void {
  const { resizeImageMenu } = map.overlays;
  if (!resizeImageMenu) return;
  const { left, top, right, bottom, corner } = layout(resizeImageMenu, widthOf(map));
  pen.setAlpha(0.3);
  for (const edge of [left, top]) pen.fillRect(edge, '#0000FF');
  pen.setAlpha(0.6);
  for (const edge of [right, bottom]) pen.fillRect(edge, '#0000FF');
  pen.fillRect(corner, '#FF0000');
  pen.resetAlpha();
}
