import type { Point } from '../../../foundation/geometry/point.ts';
import { PlaceIndex } from '../measures/placeIndex.ts';
import type { ChangedMap } from './changedMap.ts';
import { MARGIN } from './column.ts';
import { Change, type Footprint } from './footprint.ts';

/** When more than this many change at once, their rows aren't kept, which would be slow. */
const MAX_CHANGED = 100;

/**
 * Floating topics that stand beside one that has grown, as in a table, go further to their side in their order. If anything else is in
 * the way there, all stay.
 */
export function keepRows({ past, branches, shownTrees }: ChangedMap): void {
  const all = new PlaceIndex(shownTrees.map(branches.footprintOf));
  const floats = shownTrees
    .filter((topic) => topic.isFloating && !past.arrivalOf(topic))
    .map((topic) => {
      const tree = branches.footprintOf(topic);
      return { tree, before: past.boxBeforeGrowth(topic), start: tree.bounds.getCopy() };
    });
  const changed = floats.filter(({ tree }) => tree.change !== Change.none);
  if (changed.length > MAX_CHANGED) return;
  for (const { tree, before } of changed) {
    const { left, right, top, bottom } = before;
    // When several have grown, one may push others past where the next one stood, so `start` tells the sides.
    const row = floats.filter((each) => each.before.top < bottom && top < each.before.bottom);
    const onRight = row.filter(({ start }) => start.left >= right);
    const onLeft = row.filter(({ start }) => start.right <= left);
    onRight.sort((one, other) => one.start.left - other.start.left);
    onLeft.sort((one, other) => other.start.right - one.start.right);
    moveAlong(onRight, 'right', tree, all);
    moveAlong(onLeft, 'left', tree, all);
  }
}

/** `row` begins with the tree that stands next to the grown one. */
function moveAlong(
  row: readonly { readonly tree: Footprint }[],
  side: 'left' | 'right',
  grown: Footprint,
  all: PlaceIndex<Footprint>,
): void {
  const moved = new Map<Footprint, Point>();
  for (const { tree } of row) {
    const others = [grown, ...moved.keys()];
    if (!others.some((other) => tree.partsCollideWith(other))) continue;
    moved.set(tree, tree.mainBox.topLeft);
    tree.moveBy(tree.offsetToClear(others, side));
  }
  const isFree = (tree: Footprint) => {
    const area = tree.bounds.grownBy(MARGIN.branch);
    const near = all.candidates((run) => area.isIntersecting(run));
    return !near.some((other) => other !== tree && tree.partsCollideWith(other));
  };
  const trees = [...moved.keys()];
  // The index only knows where they were.
  if (trees.every(isFree)) for (const tree of trees) all.add(tree);
  else for (const [tree, place] of moved) tree.moveTo(place);
}
