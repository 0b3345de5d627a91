import { type MapPoint, Point, type Size } from '../../../foundation/geometry/point.ts';
import { type Side, topicShape } from '../../../shapes/topicShapes.ts';
import type { PTopic } from '../items/topic.ts';

/** The side of a topic on which ties leave it. */
export enum QPinSideEnum {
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
  readonly side: QPinSideEnum;
}

/** The sides of a topic beyond which all its subtopics lie. */
function sidesOfChildren({ children, box }: PTopic): ReadonlySet<Side> {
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
export function quadrantPin(topic: PTopic): Pin | null {
  const sides = sidesOfChildren(topic);
  const { left, right, top, bottom } = topic.box.rect;
  const { x, y } = topic.box.center;
  const pins: [Side, Pin][] = [
    ['left', { point: new Point(left, y), side: QPinSideEnum.l }],
    ['right', { point: new Point(right, y), side: QPinSideEnum.r }],
    ['top', { point: new Point(x, top), side: QPinSideEnum.t }],
    ['bottom', { point: new Point(x, bottom), side: QPinSideEnum.b }],
  ];
  const pin = pins.find(([side]) => sides.has(side))?.[1];
  if (!pin) return null;
  const { insets } = topicShape(topic.shape.getValue());
  const point = [...sides].reduce((moved, side) => moved.plus(insets?.[side] ?? new Point()), pin.point);
  return { point, side: pin.side };
}

/** From a pin to the left top corner of a small thing that stands at it, in widths and heights of that thing. */
const BESIDE: Readonly<Record<QPinSideEnum, readonly [x: number, y: number]>> = {
  [QPinSideEnum.any]: [-0.5, -0.5],
  [QPinSideEnum.l]: [-1, -0.5],
  [QPinSideEnum.r]: [0, -0.5],
  [QPinSideEnum.t]: [-0.5, -1],
  [QPinSideEnum.b]: [-0.5, 0],
  [QPinSideEnum.LB]: [-1, -1],
  [QPinSideEnum.RB]: [0, -1],
};

export function offsetBeside(side: QPinSideEnum, { width, height }: Size): Point {
  const [x, y] = BESIDE[side];
  return new Point(x * width, side === QPinSideEnum.b ? -5 : y * height);
}

export const isVertical = (side: QPinSideEnum): boolean => side === QPinSideEnum.t || side === QPinSideEnum.b;
