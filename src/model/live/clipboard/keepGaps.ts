import { Point, type Size } from '../../../foundation/point.ts';
import { growsLeft } from '../clearance/growsLeft.ts';
import type { PTopic } from '../items/topic.ts';
import { branchWithCallouts } from '../walks.ts';

/** How far the edges of a topic go out, in the direction in which it grows. */
interface Shift {
  readonly isLeft: boolean;
  /** Of the edge from which the topic is reached. */
  readonly near: number;
  readonly far: number;
}

/**
 * At another depth texts have another size than these, around the same middles. Everything comes as far from the edge of what
 * it hangs on as it was before, so that columns stay even. The root stays where it is.
 */
export function keepGaps(root: PTopic, sizes: ReadonlyMap<PTopic, Size>): void {
  const shifts = new Map<PTopic | null, Shift>();
  for (const topic of branchWithCallouts(root)) {
    const { width } = topic.box.size;
    const grown = width - (sizes.get(topic)?.width ?? width);
    const isLeft = growsLeft(topic);
    const host = shifts.get(topic.pTarent);
    const outwards = host?.isLeft === isLeft ? host.far : -(host?.near ?? 0);
    const middle = host ? (host.near + host.far) / 2 : 0;
    const near = host && !topic.isCallout ? outwards : middle - grown / 2;
    shifts.set(topic, { isLeft, near, far: near + grown });
  }
  for (const [topic, { isLeft, near, far }] of shifts) {
    const way = (near + far) / 2;
    topic?.box.setCenter(topic.box.center.plus(new Point(isLeft ? -way : way, 0)));
  }
}
