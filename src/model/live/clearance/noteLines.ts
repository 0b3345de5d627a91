import { isThroughOrAround } from '../../../foundation/geometry/hull.ts';
import { Rect } from '../../../foundation/geometry/rect.ts';
import type { Topic } from '../items/topic.ts';
import { branchWithCallouts, withDependencies } from '../walks.ts';
import { newlyCrossedBy } from './alignCrossing.ts';
import type { ChangedMap } from './changedMap.ts';
import { Change } from './footprint.ts';

/** Notes which trees may stand on lines and in boundaries of others. When two trees meet, it depends on both, so this comes before any moves. */
export function noteLines(changed: ChangedMap): void {
  const { shownTrees, past, branches } = changed;
  const topicsStartedInBoundary = startedInBoundary(changed);
  const isNewlyCrossed = crossedByNewLine(changed);
  for (const root of shownTrees) {
    const tree = branches.footprintOf(root);
    const home = root.map.homes.of(root);
    const isClearOfLines = home ? home.isClearOfLines : past.isPlacedByProgram(root);
    // A tree that a new line crosses counts as placed by the program from then on.
    tree.mayStandOnLines = !isClearOfLines && !isNewlyCrossed(root);
    const inBoundary = topicsStartedInBoundary(root);
    tree.isInBoundary = inBoundary.includes(root);
    tree.reachesIntoBoundary = inBoundary.length > 0;
  }
}

/** Returns a function that finds the topics of a tree that were in a visible boundary of another tree, or on its line. */
function startedInBoundary({ map, past, branches }: ChangedMap): (root: Topic) => readonly Topic[] {
  const shown = map.boundaries.filter((each) => each.isVisible && past.hadBoundary(each));
  const areas = shown.map((boundary) => ({ boundary, area: Rect.around(...boundary.outline.outer) }));
  return (root) => {
    const { bounds } = branches.footprintOf(root);
    const near = areas.filter(
      ({ boundary, area }) => area.isIntersecting(bounds) && !withDependencies([boundary]).has(root),
    );
    // Most trees are far from any boundary.
    if (near.length === 0) return [];
    return branchWithCallouts(root).filter((topic) => {
      const arrival = past.arrivalOf(topic);
      // It stands here for the first time.
      if (arrival === 'new' || arrival === 'moved') return false;
      const box = past.formerBox(topic);
      return near.some(
        ({ boundary, area }) => area.isIntersecting(box) && isThroughOrAround(boundary.outline.outer, box),
      );
    });
  };
}

/**
 * Returns a test for roots that look attached to another tree, as the line to a new or moved subtopic there runs through them.
 * Lines on which they stood before don't count.
 */
function crossedByNewLine(changed: ChangedMap): (root: Topic) => boolean {
  const { footprintOf } = changed.branches;
  const hasMoved = (child: Topic) => child.isVisible && footprintOf(child).ownChange === Change.changed;
  const lines = [...changed.affected.keys()].flatMap((parent) =>
    changed.treeNow
      .childrenOf(parent)
      .filter(hasMoved)
      .map((child) => ({ parent, isCrossed: newlyCrossedBy(child, parent, changed) })),
  );
  return (root) => lines.some(({ parent, isCrossed }) => parent !== root && isCrossed(root));
}
