/** Of two people who write in the same column, each keeps it level with its topic. What comes of both must be level again. */

import { boxOf } from '../../model/live/clearance/boxOf.ts';
import { isSideLevel } from '../../model/live/clearance/column.ts';
import type { PTopic } from '../../model/live/items/topic.ts';
import { isLeftOf } from '../../model/live/measures/growsLeft.ts';

/** The subtopics of these that stand in a column whose middle is level with its topic. */
export function levelSidesOf(hosts: Iterable<PTopic>): ReadonlySet<PTopic> {
  const level = new Set<PTopic>();
  for (const host of new Set(hosts)) {
    const visible = host.children.filter((child) => child.isVisible);
    for (const isLeft of [true, false]) {
      const side = visible.filter((child) => isLeftOf(boxOf(child), boxOf(host)) === isLeft);
      if (side.length > 0 && isSideLevel(host, side, boxOf)) for (const child of side) level.add(child);
    }
  }
  return level;
}
