/** Topics that are in the way go aside, and come back when there is room again, whoever makes it. */
import { Point } from '../../../foundation/geometry/point.ts';
import type { Rect } from '../../../foundation/geometry/rect.ts';
import type { Guid } from '../../../foundation/guid.ts';
import type { Topic } from '../items/topic.ts';
import { boxOf } from '../measures/boxOf.ts';
import { isSamePlace } from './footprint.ts';

type BoxAt = (topic: Topic) => Rect;

/** Where a topic belongs. */
interface Home {
  /** Top left corner, measured from that of the topic's parent. */
  readonly place: Point;
  /** The program has found the place, not a user, so no lines may run there either. */
  readonly isClearOfLines?: boolean;
}

export class Homes {
  /** By the topic's identifier, as undo and redo make topics anew. */
  readonly #known = new Map<Guid, { readonly home: Home; readonly box: Rect }>();

  /** Undefined if nobody has noted it, or if a user has moved the topic since. */
  of(topic: Topic): Home | undefined {
    const known = this.#known.get(topic.id);
    if (!known) return undefined;
    const [then, now] = [known.box, boxBeside(topic, boxOf)];
    // Its size may have changed since, so either upper corner counts.
    const isThere = isSamePlace(then.topLeft, now.topLeft) || isSamePlace(then.topRight, now.topRight);
    return isThere ? known.home : undefined;
  }

  /** How far the topic has to go to be where it belongs. */
  wayHome(topic: Topic, boxAt: BoxAt = boxOf): Point {
    const now = boxBeside(topic, boxAt).topLeft;
    const { x, y } = (this.of(topic)?.place ?? now).minus(now);
    // Beside a parent, it only goes up and down. To the side, it moves with the parent's edge.
    return new Point(topic.parentTopic ? 0 : x, y);
  }

  /** `boxAt` can give the boxes that topics are about to have. */
  set(topic: Topic, home: Home | undefined, boxAt: BoxAt = boxOf): void {
    if (home) this.#known.set(topic.id, { home, box: boxBeside(topic, boxAt) });
    else this.#known.delete(topic.id);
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
