/**
 * The room for boundaries inside others: the line of each runs around those within it. The margin of a branch has room for one
 * line, so here the outermost never counts.
 */
import type { Rect } from '../../../foundation/geometry/rect.ts';
import { Thickness } from '../../../foundation/geometry/thickness.ts';
import { MAX_LINE_DISTANCE } from '../../../shapes/boundaryOutlines.ts';
import type { Topic } from '../items/topic.ts';
import type { MindMap } from '../map.ts';
import { boxOf } from '../measures/boxOf.ts';
import { ancestorsOf } from '../walks.ts';
import { TIE_SIDES } from './footprint.ts';

/**
 * The room for that many boundaries around the same branch. There is none at the sides: it would reach the parent, and the branch
 * would go up or down to keep off that.
 */
export function roomForBoundaries(count: number): Thickness {
  const height = Math.max(0, count - 1) * MAX_LINE_DISTANCE;
  return new Thickness(0, height, 0, height);
}

/** Returns a function for the present area of a branch, with the boundaries inside. */
export function areasWithBoundaries({ boundaries }: MindMap): (topic: Topic) => Rect {
  /** For each topic, the area of all boundaries below it. */
  const areasBelow = new Map<Topic, Rect>();
  const areaOf = (topic: Topic) => {
    const area = topic.box.branchArea(boxOf).grownBy(TIE_SIDES);
    const below = areasBelow.get(topic);
    if (below) area.include(below);
    return area.grownBy(roomForBoundaries(topic.boundaries.length));
  };
  const enclosed = new Set(boundaries.flatMap((boundary) => boundary.enclosed));
  const fromLeaves = [...enclosed]
    .map((topic) => ({ topic, hosts: ancestorsOf(topic) }))
    .sort((a, b) => b.hosts.length - a.hosts.length);
  for (const { topic, hosts } of fromLeaves) {
    const area = areaOf(topic).grownBy(MAX_LINE_DISTANCE);
    for (const parent of hosts) {
      // A folded branch takes no room for what it hides.
      if (parent.isVisible && !topic.isVisible) break;
      const below = areasBelow.get(parent);
      if (below) below.include(area);
      else areasBelow.set(parent, area.getCopy());
    }
  }
  return areaOf;
}
