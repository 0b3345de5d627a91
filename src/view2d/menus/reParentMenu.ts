/** Two rings around the place where a topic was dropped on another: a tap in the inner one puts it under that topic. */
import type { MapPoint } from '../../foundation/point.ts';
import type { PMapDocument } from '../../model/live/map.ts';
import type { Pen } from '../pen.ts';
import { onScreen } from './menuScale.ts';

/** Width of each ring, and radius of the disc that they leave free. */
const widthOf = (map: PMapDocument) => onScreen(map, map.ports.settings.reParentMenuRadius);

export function hitTestReParentMenu(map: PMapDocument, point: MapPoint): boolean {
  const { reParentMenu } = map.overlays;
  if (!reParentMenu) return false;
  const rings = reParentMenu.distanceTo(point) / widthOf(map);
  return rings > 1 && rings < 2;
}

export function drawReParentMenu(pen: Pen, map: PMapDocument): void {
  const { reParentMenu: center } = map.overlays;
  if (!center) return;
  const width = widthOf(map);
  pen.setAlpha(0.6);
  pen.strokeCircle(center.x, center.y, 1.5 * width, '#E83A3A', width);
  pen.strokeCircle(center.x, center.y, 2.5 * width, '#009444', width);
  pen.resetAlpha();
}
