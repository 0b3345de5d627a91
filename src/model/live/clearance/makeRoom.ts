/**
 * Moves neighbours aside where a change would make topics cover each other, each branch as one piece. The map is never laid out
 * as a whole, since users arrange it as they like. A "default place" is where the editor puts a new topic.
 */
import { GRID } from '../../../foundation/geometry/coordinates.ts';
import { Point } from '../../../foundation/geometry/point.ts';
import { Rect } from '../../../foundation/geometry/rect.ts';
import type { Topic } from '../items/topic.ts';
import type { MindMap } from '../map.ts';
import { boxWithImage } from '../measures/boxWithImage.ts';
import { growsLeft } from '../measures/growsLeft.ts';
import { branchesWithCallouts, concat, directlyBelow } from '../walks.ts';
import { alignCrossing } from './alignCrossing.ts';
import type { Branches } from './branches.ts';
import { separateCallouts } from './callouts.ts';
import { type ChangedMap, compareWithPast } from './changedMap.ts';
import { isRoot, sideOffset, sidesOf } from './column.ts';
import { Change, Footprint } from './footprint.ts';
import { keepRows } from './keepRows.ts';
import { type ColumnSpacing, columnOf, DEFAULT_SPACING, keepSpacing, MOVED, NOISE } from './keepSpacing.ts';
import { noteLines } from './noteLines.ts';
import type { Past } from './past.ts';
import { USUAL_RULES } from './roomRules.ts';
import { separateTrees } from './separateTrees.ts';

/** A new side that is at most this far from being centred on its topic stays where it was placed. */
const OFF_CENTER_ALLOWED = 12;

/**
 * Returns how far branches have to move so that changed topics cover nothing. A branch also moves along with that of its parent;
 * its own distance comes on top of that.
 */
export function makeRoom(map: MindMap, past: Past, rules = USUAL_RULES): Map<Topic, Point> {
  if (past.changes.size === 0) return new Map();
  const changed = compareWithPast(map, past, rules);
  const affected = branchesWithCallouts(changed.roots, (topic) => changed.affected.has(topic));
  // From the leaves up: each branch first makes room inside, then its neighbours make room for it.
  for (const topic of affected.toReversed())
    if (directlyBelow(topic).length > 0 || !topic.parentTopic) arrange(topic, changed);
  noteLines(changed);
  keepRows(changed);
  separateTrees(changed);
  return movesOf(changed, affected);
}

/** How far each branch has moved. Those without changes move as one piece, so only their topmost topics are listed. */
function movesOf({ roots, treeNow, branches }: ChangedMap, affected: readonly Topic[]): Map<Topic, Point> {
  const moves = new Map<Topic, Point>();
  for (const topic of [...roots, ...affected.flatMap(directlyBelow)]) {
    if (!branches.knownFootprintOf(topic)) continue;
    const { parentTopic: parent } = topic;
    // Hidden subtopics are no part of their folded topic's footprint: they were arranged beside it before it moved.
    const isHidden = parent?.isVisible && !topic.isVisible;
    const parentOffset = isHidden
      ? treeNow.boxAt(parent).topLeft.minus(parent.box.position)
      : parent && offsetOf(parent, branches);
    const offset = offsetOf(topic, branches).minus(parentOffset ?? new Point());
    if (Math.abs(offset.x) + Math.abs(offset.y) > NOISE) moves.set(topic, offset);
  }
  return moves;
}

/** How far a topic has gone so far: by itself, or with the branch in which it stands. */
function offsetOf(topic: Topic, branches: Branches): Point {
  for (let each: Topic | null = topic; each; each = each.parentTopic) {
    const mainBox = branches.knownFootprintOf(each)?.mainBox;
    if (mainBox) return mainBox.topLeft.minus(each.box.position);
  }
  return new Point();
}

/** Makes room among all that hangs on a topic, and takes it into the topic's branch. */
function arrange(topic: Topic, changed: ChangedMap): void {
  const { branches, treeNow } = changed;
  const branch = branches.footprintOf(topic);
  const own = new Footprint(branch.mainBox, branch.change);
  separateSubtopics(topic, own, changed);
  const parts = branches.partsOf(topic);
  separateCallouts(treeNow.calloutsOf(topic), [own, ...parts], changed);
  branches.assemble(topic, branch, parts);
}

function separateSubtopics(topic: Topic, own: Footprint, changed: ChangedMap): void {
  const { past, rules, treeNow, across, branches } = changed;
  const { mainBox: box } = own;
  const { width } = past.formerBox(topic);
  const isLeft = growsLeft(topic, past.boxBeforeGrowth);
  const before = new Rect(isLeft ? box.right - width : box.x, box.y, width, box.height);
  const subtopics = treeNow.childrenOf(topic);
  // Branches that were beside the topic before it grew move along with its edge.
  const offset = new Point(isLeft ? box.left - before.left : box.right - before.right, 0);
  const boxBefore = (child: Topic) => {
    const childBox = branches.movedBox(child).getCopy();
    if (rules.hasFollowedEdge(child)) childBox.x -= offset.x;
    return childBox;
  };
  const sides = sidesOf(subtopics, before, boxBefore);
  for (const child of concat(subtopics, across.besideParent(topic))) {
    const { left, right } = branches.movedBox(child);
    const wasBeside = isLeft ? right <= before.left : left >= before.right;
    if (wasBeside && !rules.hasFollowedEdge(child)) branches.footprintOf(child).moveBy(offset);
  }
  // Where a user has just put a topic, nothing moves unless others there have changed, too.
  const staysAsPlaced = (side: readonly Topic[]) =>
    side.some(past.isPinned) && side.every((child) => past.isPinned(child) || !changed.affected.has(child));
  for (const side of sides) if (!staysAsPlaced(side)) keepColumn(topic, side, changed);
}

/** Topics that were at their default places return there. */
function keepColumn(topic: Topic, side: readonly Topic[], changed: ChangedMap): void {
  const { past, rules, branches } = changed;
  const usesDefaultSpacing = side.some((child) => rules.usesDefaultSpacing(child));
  // Such a side becomes centred again. But a floating topic may have hung on another one before, where subtopics are centred at
  // another height.
  const wanted = usesDefaultSpacing && !topic.isFloating ? 0 : wantedOffset(topic, side, changed);
  const spacingOf = (child: Topic) => (usesDefaultSpacing ? DEFAULT_SPACING : spacingToKeep(child, changed));
  keepSpacing(columnOf(topic, side, branches, spacingOf, past.boxBeforeGrowth));
  const aligned = new Set(alignCrossing(topic, side, changed));
  const spacingBeside = (child: Topic) => (aligned.has(child) ? undefined : spacingOf(child));
  if (aligned.size > 0) keepSpacing(columnOf(topic, side, branches, spacingBeside, past.boxBeforeGrowth));
  // Where a branch was only unfolded and nothing had to make room, all stands as it did before it was folded.
  if ([topic, ...side].every((each) => branches.footprintOf(each).change !== Change.changed)) return;
  if (wanted !== undefined)
    recenter(topic, side, branches, wanted - sideOffset(topic, side, branches.movedBox, branches.boundsOf));
  // Where a user has arranged the side, it stays as a whole when a branch is moved into it.
  else if (side.some(past.wasPutHere)) recenter(topic, side, branches, wayBack(side, changed));
}

/** The spacing that a branch had in its column; undefined if it gets a place of its own there, as new ones do. */
function spacingToKeep(child: Topic, { past, rules, former }: ChangedMap): ColumnSpacing | undefined {
  // What comes from elsewhere on the map goes to its default place: it was put here before the gap that it left was closed.
  if (past.wasPutHere(child)) return rules.returned.has(child) ? undefined : MOVED;
  // A gap stays where it was when siblings change places. But what can stand beside the rows of others depends on its size.
  const spacing = former.spacings.get(past.predecessorOf(child));
  return spacing?.kind === 'beside' ? former.spacings.get(child) : spacing;
}

/**
 * How far a side has to move so that most branches are back where they stood before others moved among them. Where a branch has come
 * back to a former place, any one of the others may be the one that stays.
 */
function wayBack(side: readonly Topic[], { past, rules: { returned }, branches }: ChangedMap): number {
  const wayOf = (child: Topic) =>
    (returned.get(child) ?? boxWithImage(child).top) - branches.movedBox(child).top;
  const ways = side
    .filter(past.hasStayed)
    .map(wayOf)
    .sort((a, b) => a - b);
  const middle = (ways.length - 1) / 2;
  const isReturn = side.some((child) => returned.has(child));
  const possible = isReturn ? ways : ways.slice(Math.floor(middle), Math.ceil(middle) + 1);
  // Of those that are as good, the one that leaves the moved branch nearest to where it was put.
  const [moved = 0] = side.filter(past.wasPutHere).map(wayOf);
  const isNearer = (way: number, other: number) => Math.abs(way - moved) <= Math.abs(other - moved);
  return possible.reduce((best, way) => (isNearer(way, best) ? way : best), possible[0] ?? 0);
}

/** The offset that the side should have, as measured by `sideOffset`; undefined where a user has arranged the side. */
function wantedOffset(topic: Topic, side: readonly Topic[], changed: ChangedMap): number | undefined {
  const { past, branches, former } = changed;
  // What comes from the other side of the topic tells only how that side stood.
  const known = [...side.filter(past.hasStayed), ...side].find(
    (child) => past.parentOf(child) === topic && former.spacings.has(child),
  );
  if (known) return former.inCenteredSides.has(known) ? 0 : undefined;
  // The command that made a new side has placed it, unless its topics came one by one and have left it off-centre.
  const placed = sideOffset(topic, side, branches.movedBox, branches.boundsOf);
  return isRoot(topic) || Math.abs(placed) <= OFF_CENTER_ALLOWED ? placed : 0;
}

/** Moves a side as a whole, mostly until it is centred on the topic again, unless it would then cover the topic. */
function recenter(topic: Topic, side: readonly Topic[], branches: Branches, offset: number): void {
  const shift = new Point(0, Math.round(offset / GRID) * GRID);
  // Moving a footprint marks it as changed. So the move is tried out by moving a copy of the topic in the other direction.
  const parent = new Footprint(branches.movedBox(topic).getCopy());
  parent.moveBy(shift.times(-1));
  const column = side.map(branches.footprintOf);
  if (!column.some((branch) => branch.collidesWith(parent)))
    for (const branch of column) branch.moveBy(shift);
}
