import { Point } from '../../../foundation/geometry/point.ts';
import type { Rect } from '../../../foundation/geometry/rect.ts';
import { INSIDE } from '../measures/tieBox.ts';
import { pushReversed } from '../walks.ts';

/** What comes nearer than this is in the way; distances are in map units. */
const NEAR = 4;

/** Tolerance for rounding errors in sums of distances. */
const ROUNDING = 0.01;

/** Whether something still is where it was put. Half a unit is tolerated, since places are rounded when they are shared. */
export const isStillAt = (place: Point, now: Point): boolean => place.distanceTo(now) < 0.5;

/** What has happened to something on the map. The larger number wins where several things have happened. */
export enum Change {
  none,
  /** It was hidden before. */
  shown,
  /** It is new, has grown or has moved. */
  changed,
}

/** A branch whose parts are added only when something comes near, as most of a map is far from any change. */
export interface Unopened {
  /** Everything inside stands within this, perhaps with some room to spare. */
  readonly around: Rect;
  /** Puts everything into the space. */
  open(space: Space): void;
}

/** The room that something takes on the map: many boxes that move as one piece. */
export class Space {
  /** The first box and those that were added to it. */
  readonly boxes: Rect[];
  private readonly parts: Space[] = [];
  /** What has happened to its own boxes, without those of its parts. */
  ownChange: Change;
  /** It holds no text, but a line or what a boundary encloses. */
  isOnlyRoom = false;
  /** It is the area that a boundary encloses. */
  isEnclosed = false;
  /** Placed by a user, perhaps among the lines of other trees: these are not in its way, and it moves as little as possible. */
  isPlacedByUser = false;
  /** It was placed inside a boundary, so the areas of boundaries are not in its way either. */
  isInBoundary = false;
  /** The area of everything in it. The same object as the first box as long as there is no other, as with most topics. */
  around: Rect;

  /** The given box is moved along with the space, so callers that keep it see where it has gone. */
  constructor(
    readonly first: Rect,
    /** The most that has happened to anything in it. */
    public change = Change.none,
    /** Room that is kept to others. */
    readonly margin = 0,
    private unopened?: Unopened,
  ) {
    this.boxes = [first];
    this.ownChange = change;
    this.around = unopened?.around ?? first;
  }

  add(box: Rect): void {
    this.boxes.push(box);
    this.growTo(box);
  }

  /** Also takes the room between its topics. Parts that were not opened count with the whole area around them. */
  fill(): void {
    const area = this.first.grownBy(INSIDE);
    const waiting = [...this.parts];
    for (let space = waiting.pop(); space; space = waiting.pop()) {
      area.union(space.unopened ? space.around : space.first.grownBy(INSIDE));
      if (!space.unopened) for (const part of space.parts) waiting.push(part);
    }
    const filled = roomOf(area.grownBy(-INSIDE), this.change);
    filled.isEnclosed = true;
    filled.add(area);
    this.addPart(filled);
  }

  private growTo(box: Rect): void {
    if (this.around === this.first) this.around = this.first.getCopy();
    this.around.union(box);
  }

  /** The other one is part of this one from now on, and moves along. */
  addPart(other: Space): void {
    this.parts.push(other);
    this.growTo(other.around);
    this.change = Math.max(this.change, other.change);
  }

  private open(): void {
    const { unopened } = this;
    this.unopened = undefined;
    unopened?.open(this);
  }

  moveBy({ x, y }: Point): void {
    if (x === 0 && y === 0) return;
    const waiting: Space[] = [this];
    for (let space = waiting.pop(); space; space = waiting.pop()) {
      for (const part of space.parts) waiting.push(part);
      const moving = space.around === space.first ? space.boxes : [space.around, ...space.boxes];
      for (const box of moving) {
        box.x += x;
        box.y += y;
      }
      space.ownChange = Change.changed;
    }
    this.change = Change.changed;
  }

  moveTo(place: Point): void {
    this.moveBy(place.minus(this.first.LT));
  }

  isInTheWayOf(other: Space): boolean {
    // Two unchanged spaces may overlap as they did before, and so may two that were hidden and are shown together.
    if (this.change === other.change && this.change !== Change.changed) return false;
    return this.isNear(other);
  }

  /** As `isInTheWayOf`, but compares single parts: a change elsewhere in a tree is no reason to move. */
  isMetBy(other: Space): boolean {
    const isOld = (mine: Space, their: Space) =>
      mine.ownChange === their.ownChange && mine.ownChange !== Change.changed;
    const newBoxes = (mine: Space, their: Space) => (isOld(mine, their) ? [] : this.inTheWay(their));
    return this.isInTheWayOf(other) && this.isNear(other, NEAR, newBoxes);
  }

  private inTheWay({ isOnlyRoom, isEnclosed, first, boxes }: Space): readonly Rect[] {
    if (!this.isPlacedByUser || (isEnclosed && !this.isInBoundary)) return boxes;
    return isOnlyRoom ? [] : [first];
  }

  /** `near` is the vertical distance that counts as near. `boxesOf` may leave out boxes of the other space. */
  isNear(
    other: Space,
    near = NEAR,
    boxesOf = (_mine: Space, their: Space): readonly Rect[] => their.boxes,
  ): boolean {
    for (const mine of this.partsWhere((around) => areNear(around, other.around, near))) {
      for (const their of other.partsWhere((around) => areNear(around, mine.around, near))) {
        const boxes = boxesOf(mine, their);
        if (mine.boxes.some((box) => boxes.some((at) => areNear(box, at, near)))) return true;
      }
    }
    return false;
  }

  /** Yields the space and the parts at any depth for which `matters` holds. Where it does not, the parts within are skipped. */
  private *partsWhere(matters: (around: Rect) => boolean, isFromTop = true): Iterable<Space> {
    const waiting: Space[] = [this];
    for (let space = waiting.pop(); space; space = waiting.pop()) {
      if (!matters(space.around)) continue;
      space.open();
      yield space;
      if (isFromTop) pushReversed(waiting, space.parts);
      else for (const part of space.parts) waiting.push(part);
    }
  }

  /** The way to the next place in that direction that is clear of all the others. */
  wayOut(others: readonly Space[], direction: Direction, apart?: number): Point {
    const { isBack, isHorizontal, start, end } = DIRECTIONS[direction];
    // In the order in which they are met on the way, so that one pass is mostly enough.
    const near = others
      .filter(({ around }) => areInLine(around, this.around, isHorizontal))
      .sort((a, b) => (isBack ? b.around[end] - a.around[end] : a.around[start] - b.around[start]));
    const course = { direction, apart, isBeyond: false };
    let way = 0;
    for (let last = -1; last < way; ) {
      last = way;
      for (const other of near) way = this.wayPast(other, way, course);
    }
    const to = isBack ? -way : way;
    return isHorizontal ? new Point(to, 0) : new Point(0, to);
  }

  /** The shortest `wayOut` in any of the directions. */
  nearestWayOut(others: readonly Space[], directions: readonly Direction[]): Point {
    const ways = directions.map((to) => this.wayOut(others, to));
    return ways.reduce((nearest, way) => (way.length < nearest.length ? way : nearest));
  }

  /**
   * How far it has to move in that direction to be beyond all the others; negative when it is further out already. The last ones
   * are mostly the outermost, so they come first, and most others need no closer look.
   */
  wayBeyond(
    others: readonly Space[],
    direction: Direction,
    start = Number.NEGATIVE_INFINITY,
    apart?: number,
  ): number {
    const course = { direction, apart, isBeyond: true };
    return others.reduceRight((way, other) => this.wayPast(other, way, course), start);
  }

  /** The same for one other space, when this one has moved by `gone` already. */
  private wayPast(other: Space, gone: number, course: Course): number {
    const apart = course.apart ?? (this.isPlacedByUser ? this.margin : Math.max(this.margin, other.margin));
    const way = wayOfBox(this.around, other.around, gone, apart, course);
    // The outer areas are enough when the other space is not in the way, or when both are single boxes.
    const isExact = way <= gone || (this.around === this.first && other.around === other.first);
    return isExact ? way : this.wayThrough(other, gone, apart, course);
  }

  /** As `wayPast`, box by box. Looks only at those parts of both spaces whose areas would meet. */
  private wayThrough(other: Space, gone: number, apart: number, course: Course): number {
    let way = gone;
    const past = (mine: Rect, their: Rect) => wayOfBox(mine, their, way, apart, course);
    // When it has to get beyond everything, the outermost parts come first, so that the others can be skipped.
    const isFromTop = DIRECTIONS[course.direction].isBack === course.isBeyond;
    for (const mine of this.partsWhere((around) => past(around, other.around) > way, !isFromTop))
      for (const box of mine.boxes)
        for (const their of other.partsWhere((around) => past(box, around) > way, isFromTop))
          for (const at of this.inTheWay(their)) way = past(box, at);
    return way;
  }
}

/** The same for two single boxes. */
function wayOfBox(mine: Rect, their: Rect, gone: number, apart: number, course: Course): number {
  const { isBack, isHorizontal, start, end } = DIRECTIONS[course.direction];
  if (!areInLine(mine, their, isHorizontal)) return gone;
  const [first, second] = isBack ? [mine, their] : [their, mine];
  const ahead = first[end] - second[start] + apart;
  const behind = first[start] - second[end] - apart;
  return (course.isBeyond || behind < gone) && gone < ahead - ROUNDING ? ahead : gone;
}

export function roomOf(area: Rect, change: Change): Space {
  const room = new Space(area, change);
  room.isOnlyRoom = true;
  return room;
}

interface Course {
  readonly direction: Direction;
  /** The distance to others, if it isn't the room that both keep. */
  readonly apart?: number | undefined;
  /** It has to get beyond everything, not only to the next free place. */
  readonly isBeyond: boolean;
}

export type Direction = keyof typeof DIRECTIONS;

/** `isHorizontal`: to the side, not up or down. `isBack`: towards smaller coordinates. */
const DIRECTIONS = {
  up: { isHorizontal: false, isBack: true, start: 'top', end: 'bottom' },
  down: { isHorizontal: false, isBack: false, start: 'top', end: 'bottom' },
  left: { isHorizontal: true, isBack: true, start: 'left', end: 'right' },
  right: { isHorizontal: true, isBack: false, start: 'left', end: 'right' },
} as const;

const areInLine = (a: Rect, b: Rect, isHorizontal: boolean) =>
  isHorizontal ? areBeside(a, b) : areAbove(a, b);
const areAbove = (a: Rect, b: Rect) => a.left < b.right + NEAR && a.right > b.left - NEAR;
const areBeside = (a: Rect, b: Rect, near = NEAR) => a.top < b.bottom + near && a.bottom > b.top - near;
const areNear = (a: Rect, b: Rect, near: number) => areAbove(a, b) && areBeside(a, b, near - ROUNDING);
