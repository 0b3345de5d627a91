/**
 * Topics are told by the corner that stays when they grow: on the left of their parent that is the right one. So they
 * stand well also where letters are wider, or where somebody else has just written more.
 */
import { Point } from '../../foundation/point.ts';
import type { PTopic } from '../../model/live/items/topic.ts';

const RIGHT = 'right';

/** Differences that only come from calculating in another order must not show in a stored whole number. */
const toGrid = (coordinate: number) => Math.round(coordinate * 64) / 64;

export function placeText({ box, isNormalTopic, pTarent }: PTopic): string {
  const { x, y, right } = box.rect;
  const isLeft = isNormalTopic && pTarent && right <= pTarent.box.center.x;
  return isLeft ? `${right},${y},${RIGHT}` : `${x},${y}`;
}

export function placeTopic({ box }: PTopic, text: string): void {
  const [corner = '', top = '', side] = text.split(',');
  const [x, y] = [Number(corner) - (side === RIGHT ? box.rect.width : 0), Number(top)].map(toGrid);
  if (x === undefined || y === undefined || !Number.isFinite(x + y)) return;
  if (x === box.rect.x && y === box.rect.y) return;
  box.setPosition(new Point(x, y));
}
