/**
 * A column consists of the subtopics on one side of a topic. When two people write in the same column, each keeps it centred and
 * without gaps. These functions tell whether it still is when their work is put together.
 */

import { isSideCentered, MARGIN } from '../../model/live/clearance/column.ts';
import type { Topic } from '../../model/live/items/topic.ts';
import { boxWithImage } from '../../model/live/measures/boxWithImage.ts';
import { sidesWith } from '../../model/live/placement/siblingOrder.ts';

/** The largest distance between two branches that is no gap, with some allowance for texts that are larger on other pages. */
const MAX_GAP = MARGIN.branch + 8;

/** Whether the middle of a column is as high as that of its topic. */
export function isCentered(column: readonly Topic[]): boolean {
  const parent = column[0]?.parentTopic;
  return !parent || isSideCentered(parent, column, boxWithImage, ({ box }) => box.branchArea(boxWithImage));
}

/** The centred columns beside these topics. */
export const centeredBeside = (parents: Iterable<Topic>): Topic[][] =>
  [...sidesWith([...new Set(parents)].flatMap(({ children }) => children))].filter(isCentered);

/** The first two topics of a column with a gap between them, where something stood that is gone. */
export function gapIn(column: readonly Topic[]): [Topic, Topic][] {
  const branches = column
    .map((topic) => ({ topic, area: topic.box.branchArea(boxWithImage) }))
    .sort((a, b) => a.area.top - b.area.top);
  for (const [at, { topic, area }] of branches.entries()) {
    const above = branches[at - 1];
    if (above && area.top - above.area.bottom > MAX_GAP) return [[above.topic, topic]];
  }
  return [];
}

/** The topics in those columns that have no gap. */
export const closedIn = (columns: readonly Topic[][]): ReadonlySet<Topic> =>
  new Set(columns.filter((column) => gapIn(column).length === 0).flat());
