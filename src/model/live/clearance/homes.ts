/** Topics that are in the way go aside, and come back when there is room again, whoever makes it. */
import { Point } from '../../../foundation/geometry/point.ts';
import type { Rect } from '../../../foundation/geometry/rect.ts';
import type { Guid } from '../../../foundation/guid.ts';
import type { Topic } from '../items/topic.ts';
import { boxWithImage } from '../measures/boxWithImage.ts';
import { isSamePlace } from './footprint.ts';

type BoxAt = (topic: Topic) => Rect;

/** Where a topic belongs. */
interface Home {
  /** Top left corner, measured from that of the topic's parent. */
  readonly place: Point;
  /** The program has found the place, not a user, so no lines may run there either. */
  readonly isClearOfLines?: boolean;
}

/** So many places of a topic are known from which it comes home. */
const MAX_BOXES = 8;

/** The size of a topic may have changed, so either upper corner counts. */
const isSameUpperCorner = (a: Rect, b: Rect) =>
  isSamePlace(a.topLeft, b.topLeft) || isSamePlace(a.topRight, b.topRight);

export class Homes {
  /** By the topic's identifier, as undo and redo make topics anew; with its latest boxes, as an undo brings back earlier ones. */
  readonly #known = new Map<Guid, { readonly home: Home; readonly boxes: readonly Rect[] }>();

  /** Undefined if nobody has noted it, or if a user has moved the topic since. */
  of(topic: Topic): Home | undefined {
    const known = this.#known.get(topic.id);
    const now = boxBeside(topic, boxWithImage);
    return known?.boxes.some((then) => isSameUpperCorner(then, now)) ? known.home : undefined;
  }

  /** How far the topic has to go to be where it belongs. */
  wayHome(topic: Topic, boxAt: BoxAt = boxWithImage): Point {
    const now = boxBeside(topic, boxAt).topLeft;
    const { x, y } = (this.of(topic)?.place ?? now).minus(now);
    // Beside a parent, it only goes up and down. To the side, it moves with the parent's edge.
    return new Point(topic.parentTopic ? 0 : x, y);
  }

  /** `boxAt` can give the boxes that topics are about to have. */
  set(topic: Topic, home: Home | undefined, boxAt: BoxAt = boxWithImage): void {
    if (!home) {
      this.#known.delete(topic.id);
      return;
    }
    const known = this.#known.get(topic.id);
    const box = boxBeside(topic, boxAt);
    const earlier = known && isSamePlace(known.home.place, home.place) ? known.boxes : [];
    const others = earlier.filter((each) => !isSameUpperCorner(each, box));
    this.#known.set(topic.id, { home, boxes: [box, ...others].slice(0, MAX_BOXES) });
  }
}

export function boxBeside(topic: Topic, boxAt: BoxAt): Rect {
  const box = boxAt(topic).getCopy();
  if (topic.parentTopic) box.setPosition(box.topLeft.minus(boxAt(topic.parentTopic).topLeft));
  return box;
}

/** Moves something, but not to where it would be in the way. Returns false if it stays. */
export function moveIfFree(
  moving: { moveBy(offset: Point): void },
  offset: Point,
  isFree: () => boolean,
): boolean {
  if (isSamePlace(offset, new Point())) return false;
  moving.moveBy(offset);
  if (isFree()) return true;
  moving.moveBy(offset.times(-1));
  return false;
}
