import { boundaryOutline } from '../../../foundation/boundaryOutlines.ts';
import { Point } from '../../../foundation/point.ts';
import { RectF } from '../../../foundation/rect.ts';
import type { PBoundary } from '../items/boundary.ts';
import type { PTopic } from '../items/topic.ts';
import { branchWithCallouts } from '../walks.ts';

/** How far a boundary reaches around its topics. Their boxes are given, as they may move. */
export function edgeOf({ parents, boundaryShape }: PBoundary, boxAt: (topic: PTopic) => RectF): RectF {
  const inside = parents.flatMap(branchWithCallouts).filter(({ isVisible }) => isVisible);
  const corners = inside
    .map(boxAt)
    .flatMap(({ left, top, right, bottom }) => [
      new Point(left, top),
      new Point(right, top),
      new Point(right, bottom),
      new Point(left, bottom),
    ]);
  const [first = new Point(), ...others] = boundaryOutline(boundaryShape.getValue(), corners).outer;
  return RectF.around(first, ...others);
}
