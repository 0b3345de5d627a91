/** Gaps in a column of subtopics, where something stood that is gone. */

import { boxOf } from '../../model/live/clearance/boxOf.ts';
import { MARGIN } from '../../model/live/clearance/branches.ts';
import { sideOf } from '../../model/live/commands/followHeights.ts';
import type { PTopic } from '../../model/live/items/topic.ts';

/** Branches have that much between them at most, also where texts are larger than on other pages. */
const MOST = MARGIN.branch + 8;

/** The columns in which these topics stand, each once: all subtopics on one side of their topic. */
export function columnsOf(topics: Iterable<PTopic>): PTopic[][] {
  const columns: PTopic[][] = [];
  const seen = new Set<PTopic>();
  for (const topic of topics) {
    if (seen.has(topic)) continue;
    const column = sideOf(topic);
    for (const each of column) seen.add(each);
    columns.push(column);
  }
  return columns;
}

/** The first two topics of a column with a gap between them. */
export function gapIn(column: readonly PTopic[]): [PTopic, PTopic][] {
  const branches = column
    .map((topic) => ({ topic, area: topic.box.branchArea(boxOf) }))
    .sort((a, b) => a.area.top - b.area.top);
  for (const [at, { topic, area }] of branches.entries()) {
    const above = branches[at - 1];
    if (above && area.top - above.area.bottom > MOST) return [[above.topic, topic]];
  }
  return [];
}

/** Those of the topics in whose columns there is none. */
export const closedIn = (topics: Iterable<PTopic>): ReadonlySet<PTopic> =>
  new Set(
    columnsOf(topics)
      .filter((column) => gapIn(column).length === 0)
      .flat(),
  );
