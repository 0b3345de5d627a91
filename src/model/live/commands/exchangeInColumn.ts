/**
 * Two branches of a column change places. What was tidy stays so, and what a hand has set wider or nearer, too; the
 * middle of the column stays where it is.
 */
import type { RectF } from '../../../foundation/rect.ts';
import { boxOf } from '../clearance/boxOf.ts';
import { marginOf } from '../clearance/branches.ts';
import { heightBelow } from '../clearance/column.ts';
import { lineBetween } from '../clearance/lineBetween.ts';
import type { PTopic } from '../items/topic.ts';
import { branchWithCallouts } from '../walks.ts';

/** What stands nearer than typed topics by more than this lay on each other, in map units: it is parted as if typed. */
const TIGHTEST = 8;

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

/** How much further apart two branches stand than if they had been typed; less than nothing when they stand nearer. */
function spareBetween(upper: Branch, lower: Branch): number {
  const { box, topic } = lower;
  const typed = topic.pTarent ? heightBelow(topic.pTarent, upper.box, box.height) : box.getCenter().y;
  const room = Math.max(marginOf(upper.topic), marginOf(topic));
  let spare = box.getCenter().y - typed;
  if (lower.area.top - upper.area.bottom - room >= spare) return spare;
  // Short topics may stand beside what hangs on their neighbours: there only counts what would really meet.
  for (const a of upper.boxes) {
    for (const b of lower.boxes)
      if (a.left < b.right && b.left < a.right) spare = Math.min(spare, b.top - a.bottom - room);
  }
  return spare;
}

/** Gives the new order from top to bottom, and how far down each branch has to go, in whole units. */
export function exchangeInColumn(column: readonly PTopic[], place: number): Map<PTopic, number> {
  const branches = column.map(branchFrom);
  const middle = middleOf(branches);
  const above = branches.slice(0, place);
  const [upper, lower] = [branches.slice(place, place + 1), branches.slice(place + 1, place + 2)];
  const below = branches.slice(place + 2);
  const places = [
    [lower, spareAt(above, upper)],
    [upper, spareAt([...above, ...upper], lower)],
    [below, spareAt([...above, ...upper, ...lower], below)],
  ] as const;

  const standing = [...above];
  for (const [next, spare] of places) {
    const way = spare - leastSpare(standing, next);
    // The first one finds its place with the whole column.
    if (standing.length > 0) for (const branch of next) branch.way += way;
    standing.push(...next);
  }
  const back = middle - middleOf(standing);
  return new Map(standing.map(({ topic, way }) => [topic, Math.round(way + back)]));
}

function spareAt(above: readonly Branch[], below: readonly Branch[]): number {
  const spare = leastSpare(above, below);
  return spare < -TIGHTEST ? 0 : spare;
}

function leastSpare(above: readonly Branch[], below: readonly Branch[]): number {
  let found = Number.POSITIVE_INFINITY;
  for (const upper of above)
    for (const lower of below) found = Math.min(found, spareBetween(upper, lower) + lower.way - upper.way);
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
