import type { MapPoint } from '../../../foundation/geometry/point.ts';
import type { Rect } from '../../../foundation/geometry/rect.ts';
import { topicsCoveredBy } from '../hitTests.ts';
import type { Topic } from '../items/topic.ts';
import { ancestorsOf, withDependencies } from '../walks.ts';
import { isAtColumn } from './settleMoved.ts';
import { sideOf } from './siblingOrder.ts';

/**
 * The topic beside which a dragged one is held in another branch: of all that it covers, the one nearest to the pointer. Null among its
 * own siblings and what hangs on them, and at the end of their column, where the next branch may stand close by.
 */
export function rowBeneath(dragged: Topic, pointer: MapPoint): Topic | null {
  // People lay callouts across other topics.
  if (dragged.isCallout) return null;
  const [row] = topicsCoveredBy(dragged).sort(
    (one, other) => distanceTo(one.box.rect, pointer) - distanceTo(other.box.rect, pointer),
  );
  if (!row || withDependencies([row]).has(dragged.parentTopic ?? dragged)) return null;
  // Between its own branch and the next one, it is at that end, too.
  const above = ancestorsOf(dragged);
  const rows = sideOf(row).filter((other) => !above.includes(other));
  const isAtEnd = isAtColumn(dragged, sideOf(dragged)) && !isBetween(dragged, rows);
  return isAtEnd ? null : row;
}

const distanceTo = ({ left, right, top, bottom }: Rect, { x, y }: MapPoint) =>
  Math.hypot(Math.max(left - x, x - right, 0), Math.max(top - y, y - bottom, 0));

function isBetween({ box }: Topic, rows: readonly Topic[]): boolean {
  const heights = rows.map((row) => row.box.center.y);
  return Math.min(...heights) < box.center.y && box.center.y < Math.max(...heights);
}
