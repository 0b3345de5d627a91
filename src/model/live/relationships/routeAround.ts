/** Leads a relationship around the texts that it would run through, as a person would who draws it. */
import type { MapPoint } from '../../../foundation/geometry/point.ts';
import { boundsOf, lengthOf, middleOf, passesThrough } from '../../../foundation/geometry/polyline.ts';
import { Rect } from '../../../foundation/geometry/rect.ts';
import { RelationshipShape } from '../../properties/enums.ts';
import { type Connectable, isTopic } from '../item.ts';
import type { Topic } from '../items/topic.ts';
import type { Ends } from './relationshipLine.ts';
import { linesOn, pointAhead, type RelationshipRoute, turnsBack } from './relationshipRoute.ts';
import { storedEnds } from './storedPlaces.ts';

/** No line runs further from its ends than this, in map units. */
const REACH = 260;
/** The distance that a line keeps from the texts which it is led around. */
const CLEARANCE = 8;
/** A line that is nearer than this to a text seems to be a part of its frame. */
const MIN_CLEARANCE = 2;
/** The distance of a line's middle from texts if it has a label, which may stand on either side. */
const LABEL_CLEARANCE = 19;
/** Ends may be round, and then the line begins a little inside their boxes. */
const INSIDE = -3;

const SIDES = [0, Math.PI / 2, Math.PI, 1.5 * Math.PI];
const DIAGONALS = SIDES.map((side) => side + Math.PI / 4);

/** Distances to try by which a line goes out of its first and its second end. They grow within each row. */
type ExitDistances = readonly (readonly (readonly [number, number])[])[];

const MIN_EXIT = 24;
/** Each is about a fifth further than the one before it. */
const SAME_EXITS: ExitDistances = [
  [MIN_EXIT, 29, 35, 42, 50, 60, 72, 86, 103, 124, 149, 179, 215, 258].map((out) => [out, out]),
];
const allPairsOf = (exits: readonly number[]): ExitDistances =>
  exits.map((outFrom) => exits.map((outTo) => [outFrom, outTo]));

/**
 * From the fastest search to the slowest. The next one runs only if the line found so far makes a long detour, or comes
 * nearer to a text than `minClearance`. The second one tries different distances at both ends: between two columns of topics
 * there is often room only for such a line.
 */
const SEARCHES = [
  { sides: SIDES, clearance: CLEARANCE, exits: SAME_EXITS, minClearance: MIN_CLEARANCE },
  {
    sides: SIDES,
    clearance: CLEARANCE,
    exits: allPairsOf([MIN_EXIT, 42, 72, 124, 215, 330, 480, 700]),
    minClearance: 0,
  },
  { sides: [...SIDES, ...DIAGONALS], clearance: 0, exits: allPairsOf([MIN_EXIT, 100, 300]), minClearance: 0 },
];

/** A line that is shorter than this, or than its label, can hardly be seen between its ends. */
const MIN_VISIBLE_LENGTH = 40;
/** The longest line that is tried: so many `times` the distance of the ends, and so much `more`. */
const MAX_LENGTH = { times: 2, more: 400 };
/** A line makes a long detour if it is more than this many times as long as the distance of its ends. */
const DETOUR_FACTOR = 1.5;
/** Lines between ends that are further apart are not led around texts, as nobody sees both ends at once. */
const MAX_END_DISTANCE = 1500;

/** Tolerance for rounding errors: of two routes of the same length the first one is kept. */
const TOLERANCE = 0.01;

/** Penalties in map units: how much longer a line may be that avoids this. */
const PENALTY = {
  throughText: 1000,
  alongText: 200,
  nearText: 100,
  throughLabel: 200,
  tooShort: 400,
  labelOnText: 100,
  tiesToSubtopics: 330,
  tieToParent: 110,
  otherSide: 100,
};

/** What the route of a line depends on, apart from the texts nearby. */
export interface RouteInputs {
  readonly ends: Ends;
  readonly shape: RelationshipShape;
  /** 0 without a label. */
  readonly labelWidth: number;
  /** The boxes of both ends: of a boundary with all that stands in it, of a relationship only the point that is met. */
  readonly endBoxes: readonly [Rect, Rect];
  /** Texts elsewhere are never in the way. */
  readonly near: Rect;
}

export function routeInputsOf(line: Ends, shape: RelationshipShape, labelWidth: number): RouteInputs {
  const ends = storedEnds(line);
  const { ref1, ref2 } = ends;
  const start = Rect.around(ref1.getOutgoingPoint(0), ...SIDES.map((side) => ref1.getOutgoingPoint(side)));
  const end = Rect.around(ref2.getIncomingPoint(0), ...SIDES.map((side) => ref2.getIncomingPoint(side)));
  const near = start.grownBy(REACH);
  near.include(end.grownBy(REACH));
  return { ends, shape, labelWidth, endBoxes: [start, end], near };
}

export const areSameInputs = (a: RouteInputs, b: RouteInputs): boolean =>
  a.shape === b.shape &&
  a.labelWidth === b.labelWidth &&
  a.endBoxes.every((box, i) => b.endBoxes[i]?.equals(box));

interface RouteResult {
  /** null if nothing is in the way of the automatic line, or no other line is better. */
  readonly route: RelationshipRoute | null;
  /** The answer stays the same as long as no text changes in this area. */
  readonly affectedArea: Rect;
}

/** The penalties of lines for the texts and labels that they meet. */
class LineCosts {
  constructor(
    private readonly inputs: RouteInputs,
    /** Reordered by each search. */
    private readonly texts: Rect[],
    private readonly labels: readonly Rect[],
  ) {}

  /** Stops as soon as the cost reaches `limit`, which that of many lines does at the first text. */
  of(line: readonly MapPoint[], clearance: number, limit = Number.POSITIVE_INFINITY): number {
    const { texts } = this;
    const { labelWidth, near } = this.inputs;
    const bounds = boundsOf(line)?.grownBy(labelWidth > 0 ? LABEL_CLEARANCE : clearance) ?? near;
    const middle = labelWidth > 0 ? middleOf(line, labelWidth) : [];
    let cost = 0;
    for (const [i, text] of texts.entries()) {
      if (!bounds.isIntersecting(text)) continue;
      cost +=
        costAt(line, text, clearance) +
        (passesThrough(middle, text, LABEL_CLEARANCE) ? PENALTY.labelOnText : 0);
      if (cost < limit) continue;
      // The texts are in no order, and the next line that is tried often runs through the same one: so it comes first.
      [texts[0], texts[i]] = [text, texts[0] ?? text];
      return cost;
    }
    const crossed = this.labels.filter((label) => bounds.isIntersecting(label) && passesThrough(line, label));
    return cost + PENALTY.throughLabel * crossed.length;
  }
}

/** `labels` holds those of other lines, as rows of boxes. Each box that is crossed counts, so lines don't run along a label. */
export function routeAround(
  inputs: RouteInputs,
  texts: readonly Rect[],
  labels: readonly Rect[] = [],
): RouteResult {
  const { ends, shape, labelWidth, endBoxes, near } = inputs;
  const { ref1, ref2 } = ends;
  const distance = ref1.getOutgoingCenter().distanceTo(ref2.getIncomingCenter());
  if (ref1 === ref2 || shape === RelationshipShape.straightLineShape || distance > MAX_END_DISTANCE)
    return { route: null, affectedArea: Rect.empty };
  const others = texts.filter((text) => !endBoxes.some((box) => box.contains(text.getCenter())));
  const costs = new LineCosts(inputs, others, labels);
  const direct = linesOn(null, ends, shape)();
  const isShort = lengthOf(direct) < Math.max(MIN_VISIBLE_LENGTH, labelWidth);
  const directCost = costs.of(direct, MIN_CLEARANCE) + (isShort ? PENALTY.tooShort : 0);
  if (directCost === 0)
    return { route: null, affectedArea: boundsOf(direct)?.grownBy(LABEL_CLEARANCE) ?? near };

  const maxLength = MAX_LENGTH.times * distance + MAX_LENGTH.more;
  const inside = endBoxes.map((box) => box.grownBy(INSIDE));
  /** Returns the best line that leaves the ends there, or `known` if none is better. */
  const bestFrom = ({ from, to, cost }: OpenSides, exits: ExitDistances, known: RoutedLine): RoutedLine => {
    let better = known;
    const lineWith = linesOn({ from, to, outFrom: 0, outTo: 0 }, ends, shape);
    for (const row of exits) {
      for (const [outFrom, outTo] of row) {
        const line = lineWith(outFrom, outTo);
        const length = lengthOf(line);
        if (length > maxLength || length + cost >= better.cost) break;
        // The tests that fail most often come first.
        const total = length + cost + costs.of(line, CLEARANCE, better.cost - length - cost);
        if (total > better.cost - TOLERANCE || turnsBack(line, shape)) continue;
        if (!line.every((point) => near.contains(point))) continue;
        if (inside.some((box) => passesThrough(line, box))) continue;
        better = { route: { from, to, outFrom, outTo }, line, cost: total };
      }
    }
    return better;
  };
  let best: RoutedLine = { route: null, line: direct, cost: lengthOf(direct) + directCost };
  for (const { sides, clearance, exits, minClearance } of SEARCHES) {
    for (const open of openSides(ends, others, sides, clearance)) {
      if (open.cost >= best.cost) break;
      best = bestFrom(open, exits, best);
    }
    if (lengthOf(best.line) < DETOUR_FACTOR * distance && isFree(best.line, others, minClearance)) break;
  }
  return { route: best.route, affectedArea: near };
}

interface RoutedLine {
  /** Null for the direct line. */
  readonly route: RelationshipRoute | null;
  readonly line: readonly MapPoint[];
  readonly cost: number;
}

interface OpenSides extends Pick<RelationshipRoute, 'from' | 'to'> {
  readonly cost: number;
}

/** Where a line can leave both ends, the tidiest first: the sooner a good route is found, the fewer others are tried. */
function openSides(
  { ref1, ref2 }: Ends,
  texts: readonly Rect[],
  sides: readonly number[],
  clearance: number,
): OpenSides[] {
  const isOpen = (point: MapPoint, side: number) =>
    isFree([point, pointAhead(point, side, MIN_EXIT - CLEARANCE)], texts, clearance);
  const between = ref2.getIncomingCenter().minus(ref1.getOutgoingCenter());
  const areFacing = (from: number, to: number) =>
    Math.cos(from - to) < -0.99 && between.x * Math.cos(from) + between.y * Math.sin(from) > 0;
  const openOf = (end: Connectable, pointAt: (side: number) => MapPoint) =>
    sides.filter((side) => isOpen(pointAt(side), side)).map((side) => ({ side, cost: sideCost(end, side) }));
  const ends = openOf(ref2, (side) => ref2.getIncomingPoint(side));
  return openOf(ref1, (side) => ref1.getOutgoingPoint(side))
    .flatMap(({ side: from, cost }) =>
      ends.map(({ side: to, cost: endCost }) => {
        const turn = from === to || areFacing(from, to) ? 0 : PENALTY.otherSide;
        return { from, to, cost: turn + cost + endCost };
      }),
    )
    .sort((a, b) => a.cost - b.cost);
}

function costAt(line: readonly MapPoint[], text: Rect, clearance: number): number {
  if (!passesThrough(line, text, clearance)) return 0;
  if (passesThrough(line, text)) return PENALTY.throughText;
  return passesThrough(line, text, MIN_CLEARANCE) ? PENALTY.alongText : PENALTY.nearText;
}

const isFree = (line: readonly MapPoint[], texts: readonly Rect[], distance: number) =>
  !texts.some((text) => passesThrough(line, text, distance));

/** The penalty for leaving a topic on a side where the ties to its subtopics or its parent run. */
function sideCost(end: Connectable, side: number): number {
  if (!isTopic(end)) return 0;
  const { x } = end.box.center;
  const isOnSide = (other: Topic) => Math.round(Math.cos(side)) * (other.box.center.x - x) > 0;
  if (end.children.some((child) => child.isVisible && isOnSide(child))) return PENALTY.tiesToSubtopics;
  return end.parentTopic && isOnSide(end.parentTopic) ? PENALTY.tieToParent : 0;
}
