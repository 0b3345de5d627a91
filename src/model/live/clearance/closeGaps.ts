import { Point } from '../../../foundation/point.ts';
import type { RectF } from '../../../foundation/rect.ts';
import type { PTopic } from '../items/topic.ts';
import { heightBelow } from './column.ts';
import type { Space } from './space.ts';

/** A subtopic on one side of its parent: where it stood, and its branch. */
interface Standing {
  readonly before: RectF;
  readonly branch: Space;
}

const heightOf = (box: RectF) => box.getCenter().y;

/** What stood below topics that are gone comes up, as near to those above as typed ones stand. */
export function closeGaps(parent: PTopic, side: readonly Standing[], gone: readonly RectF[]): void {
  if (gone.length === 0) return;
  const above: Standing[] = [];
  let up = 0;
  for (const next of side.toSorted((a, b) => heightOf(a.before) - heightOf(b.before))) {
    const { before, branch } = next;
    const last = above.at(-1);
    const isGap = gone.some(
      (box) => last && heightOf(last.before) <= heightOf(box) && heightOf(box) <= heightOf(before),
    );
    if (last && isGap) {
      const highest = heightBelow(parent, last.branch.first, branch.first.height);
      up = Math.max(up, Math.floor(heightOf(branch.first) - highest));
    }
    if (up > 0) {
      const others = above.map((other) => other.branch);
      branch.moveBy(new Point(0, -up));
      if (others.some((other) => branch.crowds(other))) {
        const back = Math.min(up, branch.wayOut(others, 'down').y);
        branch.moveBy(new Point(0, back));
        up -= back;
      }
    }
    above.push(next);
  }
}
