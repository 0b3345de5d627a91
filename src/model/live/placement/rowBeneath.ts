import { Thickness } from '../../../foundation/geometry/thickness.ts';
import { sidesOf } from '../clearance/column.ts';
import { topicsNear } from '../hitTests.ts';
import type { Topic } from '../items/topic.ts';
import { withDependencies } from '../walks.ts';
import { CLOSE, isAtColumn, neighbourInLine, offsetToLine } from './settleMoved.ts';
import { sideOf } from './siblingOrder.ts';

/** By how much a topic may be out of line with the rows between which it is held, in map units. The next column is further away. */
const MAX_ASIDE = 60;
/** The first or last row of a column counts up to this distance, which is somewhat more than that of two rows, if the topic is in line. */
const NEXT = new Thickness(0, 30, 0, 30);
const NEARLY_IN_LINE = 30;
const REACH = new Thickness(MAX_ASIDE, NEXT.top, MAX_ASIDE, NEXT.bottom);

/**
 * The topic beside which a dragged one is held in another branch. People bring it in line with the column that they mean: of the rows
 * between which it is, and of all that it covers, the one counts whose text begins nearest to its own. Without any, it may be where the
 * next row of a column would be. Null among its own siblings and what hangs on them, and at the end of their column, where the next
 * branch may stand close by.
 */
export function rowBeneath(dragged: Topic): Topic | null {
  // People lay callouts between rows, and across other topics.
  if (dragged.isCallout) return null;
  // A long text reaches beyond the first row of the next branch when it is held below its own column.
  if (sideOf(dragged).some((sibling) => isNextTo(dragged, sibling, CLOSE))) return null;
  const { rect } = dragged.box;
  const reach = rect.grownBy(REACH);
  const near = topicsNear(dragged.map, (area) => area.isIntersecting(reach));
  const covered = near.filter(
    (other) =>
      other !== dragged &&
      other.isVisible &&
      other.box.rect.isIntersecting(rect) &&
      // Loose ideas stand close to each other in a column, which people sort.
      !(dragged.isFloating && other.isFloating),
  );
  const beside = near.flatMap((parent) => rowsBeside(dragged, parent));
  const found = [...beside, ...covered];
  const [row] = (found.length > 0 ? found : near.filter((other) => isNextTo(dragged, other))).sort(
    (one, other) => distanceToLine(dragged, one) - distanceToLine(dragged, other),
  );
  if (!row) return null;
  const isBeside = beside.includes(row);
  // Between its own parent and the next topic, it may come to hang on that of both.
  const place = isBeside ? row.parentTopic : row;
  if (!place || withDependencies([place]).has(dragged.parentTopic ?? dragged)) return null;
  return isBeside || !isAtColumn(dragged, sideOf(dragged)) ? row : null;
}

const distanceToLine = (topic: Topic, row: Topic) => Math.abs(offsetToLine(topic, row));

const isNextTo = (dragged: Topic, row: Topic, reach = NEXT) =>
  row !== dragged &&
  row.isVisible &&
  row.isSubtopic &&
  distanceToLine(dragged, row) <= NEARLY_IN_LINE &&
  row.box.rect.isIntersecting(dragged.box.rect.grownBy(reach));

/** On each side of the parent, the nearest subtopic if the dragged topic is between two of them, and nearly in line. */
function rowsBeside(dragged: Topic, { children, box }: Topic): Topic[] {
  const others = children.filter((child) => child.isVisible && child !== dragged);
  return sidesOf(others, box.rect, (row) => row.box.rect).flatMap(
    (rows) => neighbourInLine(dragged, rows, MAX_ASIDE) ?? [],
  );
}
