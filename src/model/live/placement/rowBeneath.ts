import { MARGIN, SPACING } from '../clearance/column.ts';
import { topicsNear } from '../hitTests.ts';
import type { Topic } from '../items/topic.ts';
import { ancestorsOf, withDependencies } from '../walks.ts';
import { isAtColumn, offsetToLine } from './settleMoved.ts';
import { sideOf } from './siblingOrder.ts';

/** By how much a topic may be out of line with its parent and still belong beside that, in map units. */
const MAX_ASIDE = 60;

/**
 * The topic beside which a dragged one belongs if it covers texts of another branch. People bring it in line with the column that they
 * mean: of the covered topics and those on which they hang, the one counts whose text begins nearest to its own. Null among its own
 * siblings and what hangs on them, and at the end of their column.
 */
export function rowBeneath(dragged: Topic): Topic | null {
  // People lay callouts across other topics.
  if (dragged.isCallout) return null;
  const { rect } = dragged.box;
  const distanceToLine = (row: Topic) => Math.abs(offsetToLine(dragged, row));
  const covered = topicsNear(dragged.map, (area) => area.isIntersecting(rect)).filter(
    (other) =>
      other !== dragged &&
      other.isVisible &&
      other.box.rect.isIntersecting(rect) &&
      // Loose ideas stand close to each other in a column, which people sort.
      !(dragged.isFloating && other.isFloating) &&
      // Out of line with its parent, it was only moved closer to that.
      !(other === dragged.parentTopic && distanceToLine(other) > MAX_ASIDE),
  );
  const [row] = covered
    .flatMap((other) => [other, ...ancestorsOf(other)])
    .sort((one, other) => distanceToLine(one) - distanceToLine(other));
  if (!row || withDependencies([row.parentTopic ?? row]).has(dragged.parentTopic ?? dragged)) return null;
  // The next branch may stand close to the end of the column. Only a topic that covers two of its rows may belong there.
  const isOnTwoRows = covered.filter(({ parent }) => parent === row.parent).length > 1;
  return isAtColumn(dragged, sideOf(dragged), isOnTwoRows ? MARGIN.branch : SPACING.main) ? null : row;
}
