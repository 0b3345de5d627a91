import { type MapPoint, Point, type Size } from '../../../foundation/geometry/point.ts';
import type { Side } from '../../../shapes/outlinePath.ts';
import { topicShape } from '../../../shapes/topicShapes.ts';
import type { Topic } from '../items/topic.ts';

/** The side of a topic on which ties leave it. */
export enum PinSide {
  any = 0,
  l = 1,
  r = 2,
  t = 3,
  b = 4,
  LB = 5,
  RB = 6,
}

export interface Pin {
  readonly point: MapPoint;
  readonly side: PinSide;
}

/** The sides of a topic beyond which all its subtopics lie. */
function sidesOfChildren({ children, box }: Topic): ReadonlySet<Side> {
  const { x, y } = box.center;
  const sides = new Set<Side>(children.length > 0 ? ['left', 'right', 'top', 'bottom'] : []);
  for (const child of children) {
    const { center } = child.box;
    const [dx, dy] = [center.x - x, center.y - y];
    sides.delete(dx < 0 ? 'right' : 'left');
    sides.delete(dy < 0 ? 'bottom' : 'top');
    // A single one lies on the side that it is farther away on, and on none when it is on a diagonal.
    if (children.length > 1) continue;
    if (Math.abs(dx) >= Math.abs(dy)) sides.delete(dy < 0 ? 'top' : 'bottom');
    if (Math.abs(dy) >= Math.abs(dx)) sides.delete(dx < 0 ? 'left' : 'right');
  }
  return sides;
}

/** Where all straight ties leave a topic whose subtopics lie to one side; nothing when they are around it. */
export function commonPin(topic: Topic): Pin | null {
  const sides = sidesOfChildren(topic);
  const { left, right, top, bottom } = topic.box.rect;
  const { x, y } = topic.box.center;
  const pins: [Side, Pin][] = [
    ['left', { point: new Point(left, y), side: PinSide.l }],
    ['right', { point: new Point(right, y), side: PinSide.r }],
    ['top', { point: new Point(x, top), side: PinSide.t }],
    ['bottom', { point: new Point(x, bottom), side: PinSide.b }],
  ];
  const pin = pins.find(([side]) => sides.has(side))?.[1];
  if (!pin) return null;
  const { insets } = topicShape(topic.shape.getValue());
  const point = [...sides].reduce((moved, side) => moved.plus(insets?.[side] ?? new Point()), pin.point);
  return { point, side: pin.side };
}

/** From a pin to the left top corner of a small thing that stands at it, in widths and heights of that thing. */
const BESIDE: Readonly<Record<PinSide, readonly [x: number, y: number]>> = {
  [PinSide.any]: [-0.5, -0.5],
  [PinSide.l]: [-1, -0.5],
  [PinSide.r]: [0, -0.5],
  [PinSide.t]: [-0.5, -1],
  [PinSide.b]: [-0.5, 0],
  [PinSide.LB]: [-1, -1],
  [PinSide.RB]: [0, -1],
};

export function offsetBeside(side: PinSide, { width, height }: Size): Point {
  const [x, y] = BESIDE[side];
  return new Point(x * width, side === PinSide.b ? -5 : y * height);
}

export const isVertical = (side: PinSide): boolean => side === PinSide.t || side === PinSide.b;
