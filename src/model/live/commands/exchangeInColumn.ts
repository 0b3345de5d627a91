/** Two branches of a column change places. The column keeps its gaps and its middle, however large they are. */
import type { RectF } from '../../../foundation/rect.ts';
import type { PTopic } from '../items/topic.ts';
import { boxOf } from '../room/boxOf.ts';
import { lineBetween } from '../room/lineBetween.ts';
import { branchWithCallouts } from '../walks.ts';

/** Between topics that stood nearer, or on each other, and between branches that reached into each other; in map units. */
const GAP = { least: 12, most: 24 };

interface Branch {
  readonly topic: PTopic;
  readonly box: RectF;
  /** All topics that are seen in it, and the lines to them. */
  readonly boxes: readonly RectF[];
  /** Around them. */
  readonly area: RectF;
  /** How far down it goes. */
  way: number;
}

/** How far the lower branch could go up before it meets the upper one. */
type Measure = (upper: Branch, lower: Branch) => number;

const betweenAreas: Measure = (upper, lower) => lower.area.top - upper.area.bottom;

/** Short topics may stand beside what hangs on their neighbours: there only counts what would really meet. */
function betweenBoxes(upper: Branch, lower: Branch): number {
  let gap = lower.box.top - upper.box.bottom;
  for (const a of upper.boxes) {
    for (const b of lower.boxes)
      if (a.left < b.right && b.left < a.right) gap = Math.min(gap, b.top - a.bottom);
  }
  return gap;
}

/** Gives the new order from top to bottom, and how far down each branch has to go, in whole units. */
export function exchangeInColumn(column: readonly PTopic[], place: number): Map<PTopic, number> {
  const branches = column.map(branchFrom);
  const middle = middleOf(branches);
  const above = branches.slice(0, place);
  const [upper, lower] = [branches.slice(place, place + 1), branches.slice(place + 1, place + 2)];
  const below = branches.slice(place + 2);
  const places = [
    [lower, roomBetween(above, upper)],
    [upper, roomBetween([...above, ...upper], lower)],
    [below, roomBetween([...above, ...upper, ...lower], below)],
  ] as const;

  const standing = [...above];
  for (const [next, { measure, gap }] of places) {
    const way = gap - least(measure, standing, next);
    // The first one finds its place with the whole column.
    if (standing.length > 0) for (const branch of next) branch.way += way;
    standing.push(...next);
  }
  const back = middle - middleOf(standing);
  return new Map(standing.map(({ topic, way }) => [topic, Math.round(way + back)]));
}

interface Room {
  readonly measure: Measure;
  readonly gap: number;
}

function roomBetween(above: readonly Branch[], below: readonly Branch[]): Room {
  const gap = least(betweenAreas, above, below);
  if (gap >= 0) return { measure: betweenAreas, gap };
  const near = least(betweenBoxes, above, below);
  return { measure: betweenBoxes, gap: Math.max(GAP.least, Math.min(near, GAP.most)) };
}

function least(measure: Measure, above: readonly Branch[], below: readonly Branch[]): number {
  let found = Number.POSITIVE_INFINITY;
  for (const upper of above)
    for (const lower of below) found = Math.min(found, measure(upper, lower) + lower.way - upper.way);
  return found;
}

/** Between the middles of the first and the last topic. */
function middleOf(branches: readonly Branch[]): number {
  const heights = branches.map(({ box, way }) => box.getCenter().y + way);
  return (Math.min(...heights) + Math.max(...heights)) / 2;
}

function branchFrom(root: PTopic): Branch {
  const [box, area] = [boxOf(root), boxOf(root)];
  const boxes = [box];
  for (const topic of branchWithCallouts(root)) {
    const { pTarent, isNormalTopic, isVisible } = topic;
    if (topic === root || !isVisible) continue;
    boxes.push(boxOf(topic));
    if (pTarent && isNormalTopic) boxes.push(lineBetween(pTarent, boxOf(pTarent), boxOf(topic)));
  }
  for (const each of boxes) area.union(each);
  return { topic: root, box, boxes, area, way: 0 };
}
