/** Leads a relationship around the texts that it would run through, as a person would who draws it. */
import type { MapPoint } from '../../../foundation/point.ts';
import { area, isThrough, lengthOf, middleOf } from '../../../foundation/polyline.ts';
import { RectF } from '../../../foundation/rect.ts';
import { ERelationshipShape } from '../../properties/enums.ts';
import { type IConnectable, isTopic } from '../item.ts';
import type { PTopic } from '../items/topic.ts';
import type { Ends } from './relationshipLine.ts';
import { linesOn, pointAhead, turnsBack, type Way } from './relationshipWay.ts';
import { storedEnds } from './storedPlaces.ts';

/** No line runs further from its ends than this, in map units. */
const REACH = 260;
/** From a line that is led around texts to those beside it. */
const CLEAR = 8;
/** A line that is nearer than this to a text seems to be a part of its frame. */
const TOUCH = 2;
/** From the middle of a line to the texts beside it: its label may stand on either side. */
const LABEL = 19;
/** Ends may be round, and then the line begins a little inside their boxes. */
const INSIDE = -3;

const SIDES = [0, Math.PI / 2, Math.PI, 1.5 * Math.PI];
const DIAGONALS = SIDES.map((side) => side + Math.PI / 4);

/** How far a line may go out of its first and its second end. In each row every way is longer than the one before it. */
type Outs = readonly (readonly (readonly [number, number])[])[];

const LEAST_OUT = 24;
/** Each is about a fifth further than the one before it. */
const EVEN: Outs = [
  [LEAST_OUT, 29, 35, 42, 50, 60, 72, 86, 103, 124, 149, 179, 215, 258].map((out) => [out, out]),
];
const each = (outs: readonly number[]): Outs => outs.map((outFrom) => outs.map((outTo) => [outFrom, outTo]));

/**
 * Each takes longer than the one before it, and follows only if the line found so far goes a long way round, or comes nearer
 * to a text than is `enough`. From one column of topics to another there is often room only for a line that turns later at
 * one end than at the other.
 */
const SEARCHES = [
  { sides: SIDES, apart: CLEAR, outs: EVEN, enough: TOUCH },
  { sides: SIDES, apart: CLEAR, outs: each([LEAST_OUT, 42, 72, 124, 215, 330, 480, 700]), enough: 0 },
  { sides: [...SIDES, ...DIAGONALS], apart: 0, outs: each([LEAST_OUT, 100, 300]), enough: 0 },
];

/** Lines that are shorter, also than their label, can hardly be seen between their ends. */
const SHORT = 40;
/** Nobody goes farther round than this, compared with the distance of the ends. */
const MOST = { times: 2, more: 400 };
/** So much longer than the distance of the ends, a line goes a long way round. */
const LONG = 1.5;
/** Nobody sees both ends at once that are further apart. */
const FAR = 1500;

/** Of two ways that are as long the first one counts, whatever calculating leaves behind the point. */
const NOISE = 0.01;

/** How much longer a way may be that avoids this, in map units. */
const UNTIDY = {
  throughText: 1000,
  alongText: 200,
  nearText: 100,
  throughLabel: 200,
  tooShort: 400,
  labelOnText: 100,
  linesToSubtopics: 330,
  lineToParent: 110,
  otherSide: 100,
};

/** What the way of a line hangs on, besides the texts near its ends. */
export interface Place {
  readonly ends: Ends;
  readonly shape: ERelationshipShape;
  /** Nothing without a label. */
  readonly labelWidth: number;
  /** The boxes of both ends: of a boundary with all that stands in it, of a relationship only the point that is met. */
  readonly own: readonly [RectF, RectF];
  /** Texts elsewhere are never in the way. */
  readonly near: RectF;
}

export function placeOf(line: Ends, shape: ERelationshipShape, labelWidth: number): Place {
  const ends = storedEnds(line);
  const { ref1, ref2 } = ends;
  const start = RectF.around(ref1.getRef1Point(0), ...SIDES.map((side) => ref1.getRef1Point(side)));
  const end = RectF.around(ref2.getRef2Point(0), ...SIDES.map((side) => ref2.getRef2Point(side)));
  const near = start.grownBy(REACH);
  near.union(end.grownBy(REACH));
  return { ends, shape, labelWidth, own: [start, end], near };
}

export const isSamePlace = (a: Place, b: Place): boolean =>
  a.shape === b.shape && a.labelWidth === b.labelWidth && a.own.every((box, i) => b.own[i]?.equals(box));

interface Answer {
  /** Nothing where the line may run as it does by itself, and where no other way is tidier. */
  readonly way: Way | null;
  /** As long as no text changes here, the answer stays the same. Most lines have nothing in their way. */
  readonly within: RectF;
}

/** The labels are those of other lines, each as a row of boxes: to cross one is better than to run along it. */
export function wayAround(place: Place, texts: readonly RectF[], labels: readonly RectF[] = []): Answer {
  const { ends, shape, labelWidth, own, near } = place;
  const { ref1, ref2 } = ends;
  const distance = ref1.getRef1Center().distanceTo(ref2.getRef2Center());
  if (ref1 === ref2 || shape === ERelationshipShape.straightLineShape || distance > FAR)
    return { way: null, within: RectF.empty };
  const others = texts.filter((text) => !own.some((box) => box.contains(text.getCenter())));
  /** Of the line. Most lines run through some text, and are out of the question with the first one: `most` is enough. */
  const covering = (line: readonly MapPoint[], apart: number, most = Number.POSITIVE_INFINITY) => {
    const around = area(line)?.grownBy(labelWidth > 0 ? LABEL : apart) ?? near;
    const middle = labelWidth > 0 ? middleOf(line, labelWidth) : [];
    let untidy = 0;
    for (const [i, text] of others.entries()) {
      if (!around.isIntersecting(text)) continue;
      untidy += untidyAt(line, text, apart) + (isThrough(middle, text, LABEL) ? UNTIDY.labelOnText : 0);
      if (untidy < most) continue;
      // The next line that is tried often runs through the same text.
      [others[0], others[i]] = [text, others[0] ?? text];
      return untidy;
    }
    const crossed = labels.filter((label) => around.isIntersecting(label) && isThrough(line, label));
    return untidy + UNTIDY.throughLabel * crossed.length;
  };

  const direct = linesOn(null, ends, shape)();
  const isShort = lengthOf(direct) < Math.max(SHORT, labelWidth);
  const untidyDirect = covering(direct, TOUCH) + (isShort ? UNTIDY.tooShort : 0);
  if (untidyDirect === 0) return { way: null, within: area(direct)?.grownBy(LABEL) ?? near };

  const most = MOST.times * distance + MOST.more;
  let best: { way: Way | null; line: readonly MapPoint[] } = { way: null, line: direct };
  let least = lengthOf(direct) + untidyDirect;
  const inside = own.map((box) => box.grownBy(INSIDE));
  const tryOut = ({ from, to, untidy }: OpenSides, outs: Outs) => {
    const lineWith = linesOn({ from, to, outFrom: 0, outTo: 0 }, ends, shape);
    for (const row of outs) {
      for (const [outFrom, outTo] of row) {
        const line = lineWith(outFrom, outTo);
        const length = lengthOf(line);
        if (length > most || length + untidy >= least) break;
        // What is out of the question most often comes first.
        const effort = length + untidy + covering(line, CLEAR, least - length - untidy);
        if (effort > least - NOISE || turnsBack(line, shape)) continue;
        if (!line.every((point) => near.contains(point))) continue;
        if (inside.some((box) => isThrough(line, box))) continue;
        best = { way: { from, to, outFrom, outTo }, line };
        least = effort;
      }
    }
  };
  for (const { sides, apart, outs, enough } of SEARCHES) {
    for (const open of openSides(ends, others, sides, apart)) {
      if (open.untidy >= least) break;
      tryOut(open, outs);
    }
    if (lengthOf(best.line) < LONG * distance && isFree(best.line, others, enough)) break;
  }
  return { way: best.way, within: near };
}

interface OpenSides extends Pick<Way, 'from' | 'to'> {
  readonly untidy: number;
}

/** Where a line can leave both ends, the tidiest first: the sooner a good way is found, the fewer others are tried. */
function openSides(
  { ref1, ref2 }: Ends,
  texts: readonly RectF[],
  sides: readonly number[],
  apart: number,
): OpenSides[] {
  const isOpen = (point: MapPoint, side: number) =>
    isFree([point, pointAhead(point, side, LEAST_OUT - CLEAR)], texts, apart);
  const between = ref2.getRef2Center().minus(ref1.getRef1Center());
  const areFacing = (from: number, to: number) =>
    Math.cos(from - to) < -0.99 && between.x * Math.cos(from) + between.y * Math.sin(from) > 0;
  const openOf = (end: IConnectable, pointAt: (side: number) => MapPoint) =>
    sides
      .filter((side) => isOpen(pointAt(side), side))
      .map((side) => ({ side, untidy: crossing(end, side) }));
  const ends = openOf(ref2, (side) => ref2.getRef2Point(side));
  return openOf(ref1, (side) => ref1.getRef1Point(side))
    .flatMap(({ side: from, untidy }) =>
      ends.map(({ side: to, untidy: untidyEnd }) => {
        const turn = from === to || areFacing(from, to) ? 0 : UNTIDY.otherSide;
        return { from, to, untidy: turn + untidy + untidyEnd };
      }),
    )
    .sort((a, b) => a.untidy - b.untidy);
}

function untidyAt(line: readonly MapPoint[], text: RectF, apart: number): number {
  if (!isThrough(line, text, apart)) return 0;
  if (isThrough(line, text)) return UNTIDY.throughText;
  return isThrough(line, text, TOUCH) ? UNTIDY.alongText : UNTIDY.nearText;
}

const isFree = (line: readonly MapPoint[], texts: readonly RectF[], distance: number) =>
  !texts.some((text) => isThrough(line, text, distance));

/** On some sides of a topic run the lines to its parent and its subtopics. */
function crossing(end: IConnectable, side: number): number {
  if (!isTopic(end)) return 0;
  const { x } = end.box.center;
  const isThere = (other: PTopic) => Math.round(Math.cos(side)) * (other.box.center.x - x) > 0;
  if (end.children.some((child) => child.isVisible && isThere(child))) return UNTIDY.linesToSubtopics;
  return end.pTarent && isThere(end.pTarent) ? UNTIDY.lineToParent : 0;
}
