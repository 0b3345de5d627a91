/**
 * Swaps two neighbouring branches of a column. Each takes over the distances that the other one had, so a column keeps its
 * spacing, whether it is even or arranged by a user. The middle of the column stays where it is.
 */
import { Point } from '../../../foundation/geometry/point.ts';
import { Branches } from '../clearance/branches.ts';
import { sideOffset } from '../clearance/column.ts';
import { Footprint } from '../clearance/footprint.ts';
import { keepSpacing, spacingsOf } from '../clearance/keepSpacing.ts';
import type { Topic } from '../items/topic.ts';

/** Returns how far down each branch has to move, in the new order from top to bottom. `upper` is swapped with the next one. */
export function swapInColumn(parent: Topic, column: readonly Topic[], upper: number): Map<Topic, number> {
  const branches = new Branches();
  const boxAt = (topic: Topic) => branches.footprintOf(topic).mainBox;
  const others = [new Footprint(boxAt(parent))] as const;
  const spacings = spacingsOf(parent, others, column, branches.footprintOf);
  const former = column.map((topic) => ({ top: boxAt(topic).top, spacing: spacings.get(topic) }));
  const offset = sideOffset(parent, column, boxAt);
  const order = [...column];
  order.splice(upper, 2, ...column.slice(upper, upper + 2).reverse());
  const side = order.map((topic, index) => {
    const branch = branches.footprintOf(topic);
    const { top, spacing } = former[index] ?? { top: branch.mainBox.top, spacing: undefined };
    branch.moveBy(new Point(0, top - branch.mainBox.top));
    return { branch, spacing };
  });
  keepSpacing(parent, others, side);
  const correction = offset - sideOffset(parent, order, boxAt);
  return new Map(order.map((topic) => [topic, boxAt(topic).y - topic.box.position.y + correction]));
}
