import type { Point } from '../../../foundation/geometry/point.ts';
import type { Rect } from '../../../foundation/geometry/rect.ts';
import { boundaryOutline } from '../../../shapes/boundaryOutlines.ts';
import type { Topic } from '../items/topic.ts';
import { branchWithCallouts } from '../walks.ts';

/** The corners that a boundary of that shape would have around these topics and all that hangs on them. */
export function boundaryCorners(
  topics: readonly Topic[],
  shape: number,
  boxAt: (topic: Topic) => Rect,
): Point[] {
  const inside = topics.flatMap(branchWithCallouts).filter(({ isVisible }) => isVisible);
  return boundaryOutline(
    shape,
    inside.flatMap((topic) => boxAt(topic).corners),
  ).outer;
}
