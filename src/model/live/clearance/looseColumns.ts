/**
 * Floating topics that stand below each other are a list, though nothing holds them together. Each keeps its distance from the one
 * above it when that takes more or less room, or goes. Anywhere else, it would go to the nearest free place, and leave the list.
 */
import { Point } from '../../../foundation/geometry/point.ts';
import type { Rect } from '../../../foundation/geometry/rect.ts';
import type { Topic } from '../items/topic.ts';
import type { MindMap } from '../map.ts';
import { boxWithImage } from '../measures/boxWithImage.ts';
import { PlaceIndex } from '../measures/placeIndex.ts';
import type { Branches } from './branches.ts';
import type { ChangedMap } from './changedMap.ts';
import { MARGIN } from './column.ts';
import { Footprint, overlapInX } from './footprint.ts';
import { moveIfFree } from './homes.ts';
import { NOISE } from './keepSpacing.ts';
import type { Past } from './past.ts';

/** How far apart the left edges in a column may be, in map units. People who write ideas by double clicks don't hit the same line. */
const MAX_ASIDE = 40;
/** From edge to edge, in map units. What stands further below gives way only where it would be in the way. */
export const MAX_GAP = 40;

export const isInLine = (one: Pick<Rect, 'left'>, other: Pick<Rect, 'left'>): boolean =>
  Math.abs(one.left - other.left) <= MAX_ASIDE;

/** Whether a floating topic stands right below one that has gone. Mostly, none does. */
export const canCloseUp = ({ floats }: MindMap, { gaps }: Past): boolean =>
  gaps.some((gap) => {
    const isBelow = ({ box }: Topic) =>
      isInLine(box.rect, gap) &&
      box.rect.top > gap.top &&
      box.branchArea(boxWithImage).top - gap.bottom <= MAX_GAP;
    return floats.some((topic) => topic.isVisible && isBelow(topic));
  });

interface Row {
  readonly root: Topic;
  readonly tree: Footprint;
  /** The edges of the tree before the change. */
  readonly top: number;
  readonly bottom: number;
  readonly hasStayed: boolean;
}

/**
 * Whether a row belongs to the column of the one above though it is out of line: a column may lean, as nobody hits the same line by
 * double clicks. Rows with subtopics have to be in line: their lines could come to run through the texts above.
 */
const wasCloseBelow = (row: Row, above: Row): boolean =>
  row.tree.bounds === row.tree.mainBox &&
  row.hasStayed &&
  above.hasStayed &&
  row.top >= above.bottom &&
  row.top - above.bottom <= MAX_GAP &&
  overlapInX(row.tree.mainBox, above.tree.mainBox);

export function keepLooseColumns(changed: ChangedMap): void {
  const { branches, map, roots } = changed;
  const trees = roots.filter(({ isVisible, isCallout }) => isVisible && !isCallout).map(branches.footprintOf);
  const rows = keepDistances(rowsOf(changed), trees, changed);
  const central = map.central && branches.footprintOf(map.central);
  const isInTheWay = ({ tree, hasStayed }: Row) => hasStayed && central && tree.partsCollideWith(central);
  const hasHome = ({ root }: Row) => map.columnHomes.of(root) !== undefined;
  if (!rows.some((row) => isInTheWay(row) || hasHome(row))) return;
  for (const column of columnsIn(rows)) placeColumn(column, trees, column.some(isInTheWay), branches);
}

/** All visible floating topics, from top to bottom. */
const rowsOf = ({ branches, branchesBefore, past, roots }: ChangedMap): Row[] =>
  roots
    .filter(({ isFloating, isVisible }) => isFloating && isVisible)
    .map((root) => {
      const { top, bottom } = branchesBefore.boundsOf(root);
      const hasStayed = past.hasStayed(root) && !past.isPinned(root);
      return { root, tree: branches.footprintOf(root), top, bottom, hasStayed };
    })
    .sort((one, other) => one.tree.mainBox.top - other.tree.mainBox.top);

/** Moves each row with the one above it. Returns them without those that stand beside the subtopics of another one. */
function keepDistances(
  rows: readonly Row[],
  trees: readonly Footprint[],
  { map, past }: ChangedMap,
): readonly Row[] {
  const gaps = past.gaps.toSorted((one, other) => one.top - other.top);
  /** Where a row ended before the change, with those that stood right below it and have gone. */
  const endOf = ({ tree, bottom }: Row) =>
    gaps.reduce((end, gap) => {
      const isNext = isInLine(gap, tree.mainBox) && gap.top >= end && gap.top - end <= MAX_GAP;
      return isNext ? gap.bottom : end;
    }, bottom);
  const places = new PlaceIndex(trees);
  const placed: Row[] = [];
  for (const row of rows) {
    const { root, tree } = row;
    const above = placed.findLast(
      (other) => isInLine(other.tree.mainBox, tree.mainBox) || wasCloseBelow(row, other),
    );
    // Unknown if one of them has just come here.
    const gap = above?.hasStayed && row.hasStayed ? row.top - endOf(above) : undefined;
    if (gap !== undefined && gap < 0) continue;
    placed.push(row);
    if (!above) continue;
    const isInTheWay = above.tree.mainBox.top > tree.mainBox.top || tree.collidesWith(above.tree);
    let distance = isInTheWay ? tree.distanceBeyond([above.tree], 'down', 0) : 0;
    // A new topic gets rows of its own: its text is still to be typed, and would soon reach subtopics beside it.
    const overlap = above.tree.bounds.bottom - tree.bounds.top;
    if (overlap > 0 && row.hasStayed && past.arrivalOf(above.root) === 'new')
      distance = overlap + tree.margin;
    if (gap !== undefined && gap <= MAX_GAP) distance = above.tree.bounds.bottom + gap - tree.bounds.top;
    if (Math.abs(distance) < NOISE) continue;
    // It only closes up where that pushes nothing aside.
    const isFree = () => distance > 0 || !isOnOthers(tree, places);
    if (!moveIfFree(tree, new Point(0, distance), isFree)) continue;
    places.add(tree);
    // It belongs there now. Its former place may be that of another one.
    map.homes.set(root, undefined);
  }
  return placed;
}

function isOnOthers(tree: Footprint, places: PlaceIndex<Footprint>): boolean {
  const area = tree.bounds.grownBy(MARGIN.branch);
  const near = places.candidates((run) => area.isIntersecting(run));
  return near.some((other) => other !== tree && tree.partsCollideWith(other));
}

/** Rows that stand close below each other. */
function columnsIn(rows: readonly Row[]): Row[][] {
  const columns: Row[][] = [];
  for (const row of rows) {
    const isNextTo = (above: Row | undefined) =>
      above !== undefined &&
      isInLine(above.tree.mainBox, row.tree.mainBox) &&
      row.tree.bounds.top - above.tree.bounds.bottom <= MAX_GAP;
    const column = columns.find((each) => isNextTo(each.at(-1)));
    if (column) column.push(row);
    else columns.push([row]);
  }
  return columns.filter(({ length }) => length > 1);
}

/**
 * Where a branch of the central topic needs the room, the rows go aside as one piece, and come back when there is room again. One by one,
 * they would go to different places, and lose their order.
 */
function placeColumn(
  column: readonly Row[],
  trees: readonly Footprint[],
  isInTheWay: boolean,
  { movedBox }: Branches,
): void {
  const [first] = column;
  if (!first) return;
  const { map } = first.root;
  const home = map.columnHomes.of(first.root);
  if (!home && !isInTheWay) return;
  const rows = new Set(column.map(({ tree }) => tree));
  const others = trees.filter((tree) => !rows.has(tree));
  const { mainBox, change } = first.tree;
  const piece = new Footprint(mainBox.getCopy(), change, MARGIN.topic);
  for (const tree of rows) piece.addPart(tree);
  const { place } = home ?? { place: mainBox.topLeft };
  const isFree = () => !others.some((other) => piece.partsCollideWith(other));
  const isBack = moveIfFree(piece, place.minus(mainBox.topLeft), isFree);
  if (!isBack && !isInTheWay) return;
  if (!isBack) piece.moveBy(piece.shortestOffsetToClear(others));
  map.columnHomes.set(first.root, isBack ? undefined : { place }, movedBox);
  for (const { root } of column) map.homes.set(root, undefined);
}
