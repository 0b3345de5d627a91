/**
 * Two rings around the place where a topic was dropped on another. A tap on the inner one, or in the middle, makes it a child of that
 * topic: people click once more where the mouse rests, to say yes.
 */
import { type MapPoint, Point } from '../../foundation/geometry/point.ts';
import type { MindMap } from '../../model/live/map.ts';
import type { Pen } from '../canvas/pen.ts';
import { onScreen } from './menuScale.ts';
import { BESIDE, drawSign, HANG } from './menuSigns.ts';

/** Width of each ring, and radius of the disc that they leave free. */
const widthOf = (map: MindMap) => onScreen(map, map.ports.settings.reParentMenuRadius);

/** The distance of a point from the middle, in widths of a ring. */
const ringsTo = (map: MindMap, point: MapPoint): number =>
  (map.overlays.reParentMenu?.distanceTo(point) ?? Number.POSITIVE_INFINITY) / widthOf(map);

export const hitTestReParentMenu = (map: MindMap, point: MapPoint): boolean => ringsTo(map, point) < 2;

/** The tip for a place in the menu: what a tap there does. */
export function labelOfReParentMenu(map: MindMap, point: MapPoint): string {
  if (hitTestReParentMenu(map, point)) return 'Make it a subtopic';
  return ringsTo(map, point) < 3 ? 'Only move it here' : '';
}

export function drawReParentMenu(pen: Pen, map: MindMap): void {
  const { reParentMenu: center } = map.overlays;
  if (!center) return;
  const width = widthOf(map);
  pen.setAlpha(0.6);
  pen.strokeCircle(center.x, center.y, 1.5 * width, '#E83A3A', width);
  pen.strokeCircle(center.x, center.y, 2.5 * width, '#009444', width);
  pen.resetAlpha();
  drawSign(pen, HANG, center.plus(new Point(0, -1.5 * width)), width);
  drawSign(pen, BESIDE, center.plus(new Point(0, -2.5 * width)), width);
}
