/**
 * Two branches of a column change places: each stands as the other one did. So what was tidy stays so, and what a hand has set
 * wider or nearer, too; the middle of the column stays where it is.
 */
import { Point } from '../../../foundation/point.ts';
import { boxOf } from '../clearance/boxOf.ts';
import { Branches } from '../clearance/branches.ts';
import { offsetOf } from '../clearance/column.ts';
import { heightOf, keepSteps, stepsOf } from '../clearance/keepSteps.ts';
import { Space } from '../clearance/space.ts';
import type { PTopic } from '../items/topic.ts';

/** Gives the new order from top to bottom, and how far down each branch has to go. `upper` changes with the next one. */
export function exchangeInColumn(
  parent: PTopic,
  column: readonly PTopic[],
  upper: number,
): Map<PTopic, number> {
  const [before, now] = [new Branches(), new Branches()];
  const host = new Space(boxOf(parent));
  const steps = stepsOf(parent, host, column.map(before.of));
  const order = [...column];
  order.splice(upper, 2, ...column.slice(upper, upper + 2).reverse());
  const side = order.map((topic, place) => {
    const [stood, branch] = [before.of(column[place] ?? topic), now.of(topic)];
    const height = heightOf(stood.first);
    branch.moveBy(new Point(0, height - heightOf(branch.first)));
    return { height: height - heightOf(host.first), branch, step: steps.get(stood) };
  });
  keepSteps(parent, host, side);
  const offset = (branches: Branches) => offsetOf(parent, order, (topic) => branches.of(topic).first);
  const back = offset(before) - offset(now);
  return new Map(order.map((topic) => [topic, now.of(topic).first.y - topic.box.position.y + back]));
}
