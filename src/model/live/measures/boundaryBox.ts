import { Point } from '../../../foundation/geometry/point.ts';
import { Rect } from '../../../foundation/geometry/rect.ts';
import { boundaryOutline } from '../../../shapes/boundaryOutlines.ts';
import type { Boundary } from '../items/boundary.ts';
import type { Topic } from '../items/topic.ts';
import { branchWithCallouts } from '../walks.ts';

type BoxAt = (topic: Topic) => Rect;

/** The box around a boundary. `boxAt` gives the boxes of its topics, which may be about to move. */
export function boundaryBox({ enclosed, boundaryShape }: Boundary, boxAt: BoxAt): Rect {
  return Rect.around(...boundaryCorners(enclosed, boundaryShape.getValue(), boxAt));
}

/** The corners of a boundary of that shape around these topics and all that hangs on them. */
export function boundaryCorners(topics: readonly Topic[], shape: number, boxAt: BoxAt): Point[] {
  const inside = topics.flatMap(branchWithCallouts).filter(({ isVisible }) => isVisible);
  const corners = inside
    .map(boxAt)
    .flatMap(({ left, top, right, bottom }) => [
      new Point(left, top),
      new Point(right, top),
      new Point(right, bottom),
      new Point(left, bottom),
    ]);
  return boundaryOutline(shape, corners).outer;
}
