/** Relationships between topics that stand above each other pass beside what stands between them. */
import type { RectF } from '../../../foundation/rect.ts';
import { type IConnectable, isTopic } from '../item.ts';
import type { PTopic } from '../items/topic.ts';
import { branchesWithCallouts } from '../walks.ts';

/** From the texts to the line, in map units: a label may stand on either side of it. */
const CLEAR = 24;
/** How far out the control points of a curve stand at least, for a short label to fit into its bend. */
const LEAST = 48;
/** Ends that are further apart, with nothing between them, have room for a line from one to the other. */
const NEIGHBOURS = 60;
/** However long a text next to an end is, the line goes no further out than this beyond the longest. */
const MOST = 250;

export interface Swing {
  /** Both ends are left on this side. */
  readonly isLeft: boolean;
  /** Where both control points stand. */
  readonly x: number;
}

/** Nothing for ends that are no column, or have free ground between them. */
export function columnSwing(ref1: IConnectable, ref2: IConnectable, isCurve: boolean): Swing | null {
  if (!isTopic(ref1) || !isTopic(ref2) || !areAbove(ref1.box.rect, ref2.box.rect)) return null;
  const [upper, lower] = middleOf(ref1) < middleOf(ref2) ? [ref1, ref2] : [ref2, ref1];
  const branches = branchesBetween(upper, lower);
  const host = branches?.[0]?.pTarent;
  if (!branches || !host) return null;

  const [from, to] = [upper.box.rect, lower.box.rect];
  const [top, bottom] = [middleOf(upper), middleOf(lower)];
  const isOuterLeft = from.getCenter().x < host.box.center.x;
  const [left, right] = [Math.min(from.left, to.left), Math.max(from.right, to.right)];
  // Branches grow outwards: what begins beyond the column does not come back to it.
  const isBeyond = ({ box: { rect } }: PTopic) => (isOuterLeft ? rect.right < left : rect.left > right);
  const between = branchesWithCallouts(branches, (topic) => !isBeyond(topic)).filter((topic) => {
    const y = middleOf(topic);
    return y > top && y < bottom && topic.isVisible;
  });
  const column = between
    .map(({ box }) => box.rect)
    .filter((rect) => areAbove(rect, from) || areAbove(rect, to));
  if (column.length === 0 && to.top - from.bottom > NEIGHBOURS) return null;

  // The outer side is free unless subtopics stand there.
  const hasSubtopics = [upper, lower, ...between].some(
    ({ level, children }) => level >= upper.level && children.some(({ isVisible }) => isVisible),
  );
  const isLeft = isOuterLeft !== hasSubtopics;
  const edge = (rect: RectF) => (isLeft ? -rect.left : rect.right);
  const ends = [edge(from), edge(to)] as const;
  const widest = Math.max(...ends, ...column.map(edge));
  let out = widest + CLEAR;
  if (isCurve) {
    out = Math.max(...ends) + LEAST;
    const reach = ({ top: y1, bottom: y2 }: RectF) => [y1, y2].map((y) => (y - top) / (bottom - top));
    for (const rect of column)
      for (const part of reach(rect)) out = Math.max(out, controlFor(edge(rect) + CLEAR, ends, part));
    out = Math.min(out, widest + MOST);
  }
  return { isLeft, x: isLeft ? -out : out };
}

/** The height at which a topic stands. Asked for very many topics, so no point is made for it. */
const middleOf = ({ box: { rect } }: PTopic) => (rect.top + rect.bottom) / 2;

const areAbove = (a: RectF, b: RectF) => a.left < b.right && b.left < a.right;

/** The branches from the one of the first topic to that of the second, below the topic on which both hang. */
function branchesBetween(upper: PTopic, lower: PTopic): PTopic[] | undefined {
  let [a, b]: [PTopic | null, PTopic | null] = [upper, lower];
  while (a && b && a.pTarent !== b.pTarent) {
    if (a.level > b.level) a = a.pTarent;
    else if (b.level > a.level) b = b.pTarent;
    else [a, b] = [a.pTarent, b.pTarent];
  }
  if (!a?.pTarent || !b || a === b) return undefined;
  const host = a.pTarent;
  const { x } = host.box.center;
  const isOnLeft = ({ box: { rect } }: PTopic) => rect.left + rect.right < 2 * x;
  const isLeft = isOnLeft(a);
  const [first, last] = [Math.min(middleOf(a), middleOf(b)), Math.max(middleOf(a), middleOf(b))];
  return host.children.filter((child) => {
    const y = middleOf(child);
    return y >= first && y <= last && isOnLeft(child) === isLeft;
  });
}

/** How far out both control points of a curve have to stand for it to pass a place at that part of its height. */
function controlFor(place: number, [start, end]: readonly [number, number], part: number): number {
  if (part <= 0 || part >= 1) return Number.NEGATIVE_INFINITY;
  // The height of a curve that leaves its ends level is 3t² - 2t³; this is the way back.
  const t = 0.5 - Math.sin(Math.asin(1 - 2 * part) / 3);
  return (place - start * (1 - t) ** 3 - end * t ** 3) / (3 * t * (1 - t));
}
