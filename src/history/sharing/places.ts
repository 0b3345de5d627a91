/**
 * Topics are told by the corner that stays when they grow: on the left of their parent that is the right one. So they
 * stand well also where letters are wider, or where somebody else has just written more.
 */
import { GuidD } from '../../foundation/guid.ts';
import { type MapPoint, Point } from '../../foundation/point.ts';
import type { PTopic } from '../../model/live/items/topic.ts';

/** Differences that only come from calculating in another order must not show in a stored whole number. */
const toGrid = (coordinate: number) => Math.round(coordinate * 64) / 64;

/** Grows to its size only when the picture comes, and then to the right. */
const waitsForPicture = ({ imageId, myIImage }: PTopic) =>
  !GuidD.isEmpty(imageId.getValue()) && !myIImage?.picture;

/** On the left of its parent, the right edge stays. */
export function staysRight(topic: PTopic): boolean {
  const { box, isNormalTopic, pTarent } = topic;
  if (!isNormalTopic || !pTarent) return false;
  return box.rect.right <= pTarent.box.center.x && !waitsForPicture(topic);
}

/** Left and top, and the right edge where that one stays. */
export function placeText(topic: PTopic): string {
  const { x, y, right } = topic.box.rect;
  return (staysRight(topic) ? [x, y, right] : [x, y]).join(',');
}

/** The left top corner that the text gives the topic. */
export function cornerOf(topic: PTopic, text: string): MapPoint {
  const [left = Number.NaN, top = Number.NaN, right] = text.split(',').map(Number);
  const isGrowing = right === undefined || waitsForPicture(topic);
  return new Point(toGrid(isGrowing ? left : right - topic.box.rect.width), toGrid(top));
}

export function placeTopic(topic: PTopic, text: string): void {
  const { rect } = topic.box;
  const place = cornerOf(topic, text);
  const isThere = place.x === rect.x && place.y === rect.y;
  if (!isThere && Number.isFinite(place.x + place.y)) topic.box.setPosition(place);
}
