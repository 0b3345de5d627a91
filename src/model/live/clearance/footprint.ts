import { rowsIn } from '../../../foundation/geometry/hull.ts';
import { Point } from '../../../foundation/geometry/point.ts';
import type { Rect } from '../../../foundation/geometry/rect.ts';
import { Thickness } from '../../../foundation/geometry/thickness.ts';
import { MAX_LINE_DISTANCE } from '../../../shapes/boundaryOutlines.ts';
import { TIE_INSET } from '../measures/tieBox.ts';
import { pushReversed } from '../walks.ts';

/** What comes nearer than this is in the way; distances are in map units. */
export const MIN_GAP = 4;

/** Tolerance for rounding errors in sums of distances. */
const ROUNDING = 0.01;

/** Half a unit is tolerated, since places are rounded when they are shared. */
export const isSamePlace = (place: Point, other: Point): boolean => place.distanceTo(other) < 0.5;
/** As `isSamePlace`, but wherever they are to the sides. */
export const isSameHeight = (place: Point, other: Point): boolean => Math.abs(place.y - other.y) < 0.5;

/** What has happened to something on the map. The larger number wins where several things have happened. */
export enum Change {
  none,
  /** It was hidden before, or has come here with its branch. Such topics may overlap each other as they did before. */
  shown,
  /** It is new, has grown or has moved. */
  changed,
}

/** To the sides, a branch also takes the room of its ties. */
export const TIE_SIDES = new Thickness(TIE_INSET, 0, TIE_INSET, 0);

/** The area within a boundary is divided into at most so many rows. */
const MAX_ROWS = 100;

/** What something covers on the map: one or many boxes that move as one piece. */
export class Footprint {
  /** The first box and those that were added to it. */
  readonly boxes: Rect[];
  readonly #parts: Footprint[] = [];
  /** What has happened to its own boxes, without those of its parts. */
  ownChange: Change;
  /** How far its own box has moved. Undefined if something else had happened to it before. */
  #offset: Point | undefined;
  /** It is only the line to a subtopic, or the area that a boundary encloses. */
  hasNoText = false;
  /** For a branch with a boundary: returns the line of the boundary around these points. */
  lineAround: ((points: readonly Point[]) => readonly Point[]) | undefined;
  /** Adds the parts of a branch that nothing has come near yet. All of them stand within `bounds`. */
  addParts: (() => void) | undefined;
  /** For the area that a boundary encloses: the branch with that boundary. */
  #boundedBranch: Footprint | undefined;
  /** The last results of `#boundaryLine` and `#rowsInLine`, until something moves. */
  #line: readonly Point[] | undefined;
  #rows: readonly Rect[] | undefined;
  /** The lines of other trees are not in its way, and it keeps no more room than it needs: a user has placed it. */
  mayStandOnLines = false;
  /** Its own box stands inside a boundary. If it may stand on lines, the areas of boundaries are not in the way of that box. */
  isInBoundary = false;
  /** Some of it stands inside a boundary. If it may stand on lines, the areas of boundaries are not in the way of its parts. */
  reachesIntoBoundary = false;
  /** The area of everything in it. The same object as the first box as long as there is no other, as with most topics. */
  bounds: Rect;

  /** The given box is moved along with the footprint, so callers that keep it see where it has gone. */
  constructor(
    readonly mainBox: Rect,
    /** The most that has happened to anything in it. */
    public change = Change.none,
    /** Room that is kept to others. */
    readonly margin = 0,
  ) {
    this.boxes = [mainBox];
    this.ownChange = change;
    this.#offset = change === Change.none ? new Point() : undefined;
    this.bounds = mainBox;
  }

  add(box: Rect): void {
    this.boxes.push(box);
    this.#extendBounds(box);
  }

  /** Also takes the room between its topics, and that of the boundaries around it. */
  fillGaps(boundaryRoom: Thickness): void {
    const filled = footprintWithoutText(this.bounds.grownBy(boundaryRoom), this.change);
    filled.#boundedBranch = this;
    this.addPart(filled);
  }

  /** The line of the boundary around a branch, which also goes around the lines of boundaries inside. */
  #boundaryLine(): readonly Point[] {
    if (this.#line) return this.#line;
    const points = this.mainBox.corners;
    for (const part of this.#parts)
      for (const each of part.#partsWhere(undefined, true, false))
        if (!each.hasNoText) points.push(...(each.lineAround ? each.#boundaryLine() : each.mainBox.corners));
    this.#line = this.lineAround?.(points) ?? points;
    return this.#line;
  }

  /** For the area that a boundary encloses: rows that cover what is within its line. The corners around the line are free. */
  #rowsInLine(): readonly Rect[] {
    if (this.#rows) return this.#rows;
    const height = Math.max(2 * MIN_GAP, this.bounds.height / MAX_ROWS);
    const line = this.#boundedBranch ? this.#boundedBranch.#boundaryLine() : [];
    // Nothing may come nearer to a box than `MIN_GAP`, but to a line it may.
    this.#rows = rowsIn(line, height).map((row) => row.shrunkBy(MIN_GAP));
    return this.#rows;
  }

  /** It is only the line to a subtopic. */
  get isTie(): boolean {
    return this.hasNoText && !this.#boundedBranch;
  }

  #extendBounds(box: Rect): void {
    if (this.bounds === this.mainBox) this.bounds = this.mainBox.getCopy();
    this.bounds.include(box);
  }

  /** The other one is part of this one from now on, and moves along. */
  addPart(other: Footprint): void {
    this.#parts.push(other);
    this.#extendBounds(other.lineAround ? other.bounds.grownBy(MAX_LINE_DISTANCE) : other.bounds);
    this.change = Math.max(this.change, other.change);
  }

  /** When parts have moved by themselves, they have to be removed and added again. Otherwise `bounds` would be wrong. */
  removeParts(): void {
    this.#parts.length = 0;
    this.#line = undefined;
    this.bounds = this.mainBox;
  }

  moveBy(offset: Point): void {
    const { x, y } = offset;
    if (x === 0 && y === 0) return;
    this.change = Change.none;
    const waiting: Footprint[] = [this];
    for (let each = waiting.pop(); each; each = waiting.pop()) {
      for (const part of each.#parts) waiting.push(part);
      const moving = each.bounds === each.mainBox ? each.boxes : [each.bounds, ...each.boxes];
      for (const box of moving) {
        box.x += x;
        box.y += y;
      }
      each.#offset = each.#offset?.plus(offset);
      // When it is back, nothing has happened to it.
      each.ownChange = each.#offset && isSamePlace(each.#offset, new Point()) ? Change.none : Change.changed;
      this.change = Math.max(this.change, each.ownChange);
      each.#line = undefined;
      each.#rows = undefined;
    }
  }

  moveTo(place: Point): void {
    this.moveBy(place.minus(this.mainBox.topLeft));
  }

  /** Whether only the edges of both touch, as they did before. Users put topics so, and it covers no text. */
  stillTouches(other: Footprint): boolean {
    if (!this.#offset || !other.#offset || !isSamePlace(this.#offset, other.#offset)) return false;
    return !this.mainBox.shrunkBy(MIN_GAP).isIntersecting(other.mainBox);
  }

  collidesWith(other: Footprint): boolean {
    // Two unchanged footprints may overlap as they did before, and so may two that were hidden and are shown together.
    if (this.change === other.change && this.change !== Change.changed) return false;
    return this.isNear(other);
  }

  /** Whether any part collides with one of the other's parts: a change elsewhere in a tree is no reason to move. */
  partsCollideWith(other: Footprint): boolean {
    const mayOverlap = (mine: Footprint, their: Footprint) =>
      mine.ownChange === their.ownChange && mine.ownChange !== Change.changed;
    const obstacles = (mine: Footprint, their: Footprint) =>
      mayOverlap(mine, their) ? [] : this.#obstaclesIn(their, mine, other);
    return this.collidesWith(other) && this.isNear(other, MIN_GAP, obstacles);
  }

  /** The boxes of a part of another tree that are in the way of this one, or of a part of it. */
  #obstaclesIn(other: Footprint, part: Footprint, tree: Footprint): readonly Rect[] {
    const { hasNoText, mainBox, boxes } = other;
    if (!this.mayStandOnLines) return boxes;
    // What may stand on lines may also stand on those of this tree.
    if (part.isTie && other === tree && tree.mayStandOnLines) return [];
    const isInBoundary = part === this ? this.isInBoundary : this.reachesIntoBoundary;
    if (other.#boundedBranch && !isInBoundary)
      // With a boundary of its own, it also keeps out of the corners: the lines of both boundaries would cross there.
      return this.lineAround ? boxes : other.#rowsInLine();
    return hasNoText ? [] : [mainBox];
  }

  /** To the side, `MIN_GAP` always counts as near, up and down `gapInY`. `boxesOf` may leave out boxes of the other footprint. */
  isNear(other: Footprint, gapInY = MIN_GAP, boxesOf = allBoxes): boolean {
    // Most are far away.
    if (!areNear(this.bounds, other.bounds, gapInY)) return false;
    for (const mine of this.#partsWhere((bounds) => areNear(bounds, other.bounds, gapInY))) {
      for (const their of other.#partsWhere((area) => areNear(area, mine.bounds, gapInY))) {
        const boxes = boxesOf(mine, their);
        if (mine.boxes.some((box) => boxes.some((at) => areNear(box, at, gapInY)))) return true;
      }
    }
    return false;
  }

  /**
   * Yields this footprint and its parts at any depth, from the first part to the last or the other way round. Where `matters`
   * doesn't hold for an area, all within is skipped; so is what other boundaries enclose, if these aren't opened.
   */
  *#partsWhere(matters = (_: Rect) => true, isFromStart = true, opensBoundaries = true): Iterable<Footprint> {
    const waiting: Footprint[] = [this];
    for (let each = waiting.pop(); each; each = waiting.pop()) {
      if (!matters(each.bounds)) continue;
      const { addParts } = each;
      each.addParts = undefined;
      addParts?.();
      yield each;
      if (each.lineAround && !opensBoundaries) continue;
      if (isFromStart) pushReversed(waiting, each.#parts);
      else for (const part of each.#parts) waiting.push(part);
    }
  }

  // All distances are found in the same way: `#distanceToPass` compares the areas of two footprints by `distanceToPassBox`. Only
  // where these meet, `#distanceThrough` compares single boxes.

  /** The offset to the next place in that direction that is clear of all the others. */
  offsetToClear(others: readonly Footprint[], direction: Direction, gap?: number): Point {
    const { isBackward, isHorizontal, start, end } = DIRECTIONS[direction];
    // In the order in which they are met on the way, so that one pass is mostly enough.
    const near = others
      .filter(({ bounds }) => areInLine(bounds, this.bounds, isHorizontal))
      .sort((a, b) => (isBackward ? b.bounds[end] - a.bounds[end] : a.bounds[start] - b.bounds[start]));
    const rule = { direction, gap, isBeyondAll: false };
    let distance = 0;
    let before: number;
    do {
      before = distance;
      for (const other of near) distance = this.#distanceToPass(other, distance, rule);
    } while (distance > before);
    const to = isBackward ? -distance : distance;
    return isHorizontal ? new Point(to, 0) : new Point(0, to);
  }

  /** The shortest `offsetToClear` in any of the directions; of equal ones, the first. */
  shortestOffsetToClear(
    others: readonly Footprint[],
    directions: readonly Direction[] = ['down', 'up', 'right', 'left'],
    gap?: number,
  ): Point {
    const offsets = directions.map((to) => this.offsetToClear(others, to, gap));
    return offsets.reduce((nearest, offset) => (offset.length < nearest.length ? offset : nearest));
  }

  /**
   * How far it has to move in that direction to be beyond all the others; negative when it is further out already. The last ones
   * are mostly the outermost, so they come first, and most others need no closer look.
   */
  distanceBeyond(
    others: readonly Footprint[],
    direction: Direction,
    start = Number.NEGATIVE_INFINITY,
    gap?: number,
  ): number {
    const rule = { direction, gap, isBeyondAll: true };
    return others.reduceRight((distance, other) => this.#distanceToPass(other, distance, rule), start);
  }

  /** How far this footprint has to move in all to be past `other`, when it has moved by `moved` already. */
  #distanceToPass(other: Footprint, moved: number, rule: ClearingRule): number {
    const gap = rule.gap ?? (this.mayStandOnLines ? this.margin : Math.max(this.margin, other.margin));
    const distance = distanceToPassBox(this.bounds, other.bounds, moved, gap, rule);
    // The outer areas are enough when the other footprint is not in the way, or when both are single boxes.
    const isExact = distance <= moved || (this.bounds === this.mainBox && other.bounds === other.mainBox);
    return isExact ? distance : this.#distanceThrough(other, moved, gap, rule);
  }

  /** How far it has to move in all to be past each box of `other`. Looks only at those parts of both whose areas would meet. */
  #distanceThrough(other: Footprint, moved: number, gap: number, rule: ClearingRule): number {
    let distance = moved;
    const toPass = (mine: Rect, their: Rect) => distanceToPassBox(mine, their, distance, gap, rule);
    // When it has to get beyond everything, the outermost parts come first, so that the others can be skipped.
    const isFromStart = DIRECTIONS[rule.direction].isBackward === rule.isBeyondAll;
    for (const mine of this.#partsWhere((area) => toPass(area, other.bounds) > distance, !isFromStart))
      for (const box of mine.boxes)
        for (const their of other.#partsWhere((area) => toPass(box, area) > distance, isFromStart))
          for (const at of this.#obstaclesIn(their, mine, other)) distance = toPass(box, at);
    return distance;
  }
}

/** How far the first box has to move in all to be past the second, when it has moved by `moved` already. */
function distanceToPassBox(mine: Rect, their: Rect, moved: number, gap: number, rule: ClearingRule): number {
  const { isBackward, isHorizontal, start, end } = DIRECTIONS[rule.direction];
  if (!areInLine(mine, their, isHorizontal)) return moved;
  const [first, second] = isBackward ? [mine, their] : [their, mine];
  const beyond = first[end] - second[start] + gap;
  const before = first[start] - second[end] - gap;
  return (rule.isBeyondAll || before < moved) && moved < beyond - ROUNDING ? beyond : moved;
}

export function footprintWithoutText(area: Rect, change: Change): Footprint {
  const footprint = new Footprint(area, change);
  footprint.hasNoText = true;
  return footprint;
}

type BoxesInTheWay = (mine: Footprint, their: Footprint) => readonly Rect[];
const allBoxes: BoxesInTheWay = (_mine, their) => their.boxes;

/** Where topics may stand on the lines to subtopics, and touch others as before. */
export const boxesWithoutTies: BoxesInTheWay = (mine, their) =>
  mine.isTie || their.isTie || mine.stillTouches(their) ? [] : their.boxes;

interface ClearingRule {
  readonly direction: Direction;
  /** The distance to others, if it isn't the room that both keep. */
  readonly gap?: number | undefined;
  /** It has to get beyond everything, not only to the next free place. */
  readonly isBeyondAll: boolean;
}

export type Direction = keyof typeof DIRECTIONS;

/** `isHorizontal`: to the side, not up or down. `isBackward`: towards smaller coordinates. */
const DIRECTIONS = {
  up: { isHorizontal: false, isBackward: true, start: 'top', end: 'bottom' },
  down: { isHorizontal: false, isBackward: false, start: 'top', end: 'bottom' },
  left: { isHorizontal: true, isBackward: true, start: 'left', end: 'right' },
  right: { isHorizontal: true, isBackward: false, start: 'left', end: 'right' },
} as const;

const areInLine = (a: Rect, b: Rect, isHorizontal: boolean) =>
  isHorizontal ? overlapInY(a, b) : overlapInX(a, b);
export const overlapInX = (a: Rect, b: Rect) => a.left < b.right + MIN_GAP && a.right > b.left - MIN_GAP;
const overlapInY = (a: Rect, b: Rect, gap = MIN_GAP) => a.top < b.bottom + gap && a.bottom > b.top - gap;
const areNear = (a: Rect, b: Rect, gapInY: number) => overlapInX(a, b) && overlapInY(a, b, gapInY - ROUNDING);
