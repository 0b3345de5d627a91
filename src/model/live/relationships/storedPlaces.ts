/**
 * Places are stored in whole units. Relationships have to look the same when the map is opened again, so they are led around
 * texts as if all topics were at their stored places already.
 */
import { wholePart } from '../../../foundation/geometry/coordinates.ts';
import { Point } from '../../../foundation/geometry/point.ts';
import type { Rect } from '../../../foundation/geometry/rect.ts';
import { type Connectable, isTopic } from '../item.ts';
import type { Topic } from '../items/topic.ts';
import { boxWithImage } from '../measures/boxWithImage.ts';
import type { Ends } from './relationshipLine.ts';

export function storedBox(topic: Topic): Rect {
  const box = boxWithImage(topic);
  box.x = wholePart(box.x);
  box.y = wholePart(box.y);
  return box;
}

/** The offset from the topic's current place to its stored one. */
export function offsetToStored({ box }: Topic): Point {
  const { x, y } = box.position;
  return new Point(wholePart(x) - x, wholePart(y) - y);
}

export function storedEnds({ ref1, ref2 }: Ends): Ends {
  const start = storedEnd(ref1);
  return { ref1: start, ref2: ref2 === ref1 ? start : storedEnd(ref2) };
}

function storedEnd(end: Connectable): Connectable {
  if (!isTopic(end)) return end;
  const offset = offsetToStored(end);
  const moved: Partial<Connectable> = {
    getOutgoingCenter: () => end.getOutgoingCenter().plus(offset),
    getIncomingCenter: () => end.getIncomingCenter().plus(offset),
    getOutgoingPoint: (angle) => end.getOutgoingPoint(angle).plus(offset),
    getIncomingPoint: (angle) => end.getIncomingPoint(angle).plus(offset),
  };
  return Object.assign(Object.create(end), moved);
}
