/**
 * Moves the callouts of boundaries and relationships along with their lines. When something else comes to lie on such a callout,
 * it moves aside until its place is free again.
 */
import { toGrid } from '../../../foundation/geometry/coordinates.ts';
import { Point } from '../../../foundation/geometry/point.ts';
import { Rect } from '../../../foundation/geometry/rect.ts';
import { Branches } from '../clearance/branches.ts';
import { Change, Footprint, footprintWithoutText } from '../clearance/footprint.ts';
import { moveIfFree } from '../clearance/homes.ts';
import { footprintWithTie } from '../clearance/offsetToFreePlace.ts';
import { isBoundary, isRelationship, type MapItem } from '../item.ts';
import type { Boundary } from '../items/boundary.ts';
import type { Topic } from '../items/topic.ts';
import type { MindMap } from '../map.ts';
import { updateOutlines } from '../measures/boundaryOrder.ts';
import type { OpenStep } from '../ports.ts';
import { routeRelationships } from '../relationships/routeRelationships.ts';
import { branchWithCallouts, dependenciesOf, rootsOf } from '../walks.ts';
import { moveAndRecord } from './moveBranch.ts';
import { type FormerCenters, offsetWithLine } from './offsetWithLine.ts';

/** Smaller moves of a line can't be seen, in map units. */
const MIN_VISIBLE_MOVE = 1;

/**
 * Has to be called after topics have moved. `before` holds their former centres; `changed` lists topics that may be in the way of
 * callouts now. `isReturn` tells that they have come back to former places.
 */
export function moveCalloutsAlong(
  step: OpenStep,
  map: MindMap,
  before: FormerCenters,
  changed: Iterable<Topic> = [],
  isReturn = false,
): void {
  // Callouts of boundaries come first, as relationships are led around them. Those in `before` were moved themselves, and stay.
  const following = [...map.boundaries, ...map.relationships].flatMap((line) =>
    line.callouts
      .filter((each) => !before.has(each))
      .map((each) => new Follower(line, each, before, isReturn)),
  );
  if (following.length === 0) return;
  updateOutlines(map);
  const branches = new Branches();
  const trees = rootsOf(map).filter(({ isVisible }) => isVisible);
  const surroundings = { obstacles: trees.map(branches.footprintOf), changed: new Set(changed) };
  let areRouted = false;
  for (const follower of following) {
    const { line } = follower;
    // Callouts that were just moved may be ends of this relationship, so it needs a new route.
    const needsRoute = !areRouted || dependenciesOf(line).some((end) => map.changedSinceRouting.has(end));
    if (isRelationship(line) && needsRoute) {
      routeRelationships(map);
      areRouted = true;
    }
    follower.follow(step, branches.footprintOf(follower.callout), surroundings);
  }
}

interface CalloutSurroundings {
  /** All that a callout gives way to: the trees, and the callouts that have their places already. */
  readonly obstacles: Footprint[];
  /** What has changed or moved. */
  readonly changed: Set<Topic>;
}

class Follower {
  /** How far the ends of the line have moved. */
  readonly #endsOffset: Point;
  /** The former middle of a relationship. */
  readonly #middleBefore: Point | undefined;
  /** A user has put the callout inside its boundary. */
  readonly #isInside: boolean;

  constructor(
    readonly line: MapItem,
    readonly callout: Topic,
    before: FormerCenters,
    private readonly isReturn: boolean,
  ) {
    this.#endsOffset = offsetWithLine(line, callout, before);
    this.#middleBefore = isRelationship(line) ? line.middleBefore : undefined;
    const [first, ...others] = isBoundary(line) ? line.outline.outer : [];
    this.#isInside = first !== undefined && Rect.around(first, ...others).isIntersecting(callout.box.rect);
  }

  /** How far its line has moved. */
  get #lineOffset(): Point {
    const { line } = this;
    const middle = isRelationship(line) && line.isVisible && line.getPoint50();
    if (!middle || !this.#middleBefore) return this.#endsOffset;
    const offset = middle.minus(this.#middleBefore);
    // The line may have run elsewhere for a moment, before its ends were back at their places and had their pictures.
    const distanceAfter = (way: Point) => this.callout.box.center.plus(way).distanceTo(middle);
    const isAstray = this.isReturn && distanceAfter(this.#endsOffset) < distanceAfter(offset);
    return isAstray ? this.#endsOffset : offset;
  }

  follow(step: OpenStep, piece: Footprint, surroundings: CalloutSurroundings): void {
    const { callout } = this;
    const { isVisible, box, map } = callout;
    const { x, y, length } = this.#lineOffset;
    const hasMoved = length >= MIN_VISIBLE_MOVE;
    const offset = hasMoved ? new Point(toGrid(x), toGrid(y)) : new Point();
    const home = (map.homes.of(callout)?.place ?? box.position).plus(offset);
    piece.moveBy(offset);
    if (isVisible && (hasMoved || surroundings.changed.size > 0)) this.#findPlace(piece, home, surroundings);
    if (isVisible) surroundings.obstacles.push(piece);
    if (!piece.mainBox.topLeft.equals(box.position)) {
      moveAndRecord(step, callout, piece.mainBox.topLeft.minus(box.position));
      for (const each of branchWithCallouts(callout)) surroundings.changed.add(each);
    }
    map.homes.set(callout, { place: home });
  }

  /** The callout comes home if there is room, stays where it is, or goes to the free place that is nearest to its home. */
  #findPlace(piece: Footprint, home: Point, { obstacles, changed }: CalloutSurroundings): void {
    const { line, callout } = this;
    const edge = isBoundary(line) && !this.#isInside ? [new Footprint(edgeOf(line))] : [];
    const others = [...obstacles, ...edge];
    const isOn = (other: Footprint) => piece.isNear(other, undefined, (_mine, their) => this.#boxesOf(their));
    const isFree = () => !others.some(isOn);
    if (moveIfFree(piece, home.minus(piece.mainBox.topLeft), isFree) || isFree()) return;
    piece.moveTo(home);
    // A callout that a user has put on others stays there until something changes nearby.
    const hasStayed = home.equals(callout.box.position);
    if (hasStayed && ![...edge, ...[...changed].flatMap(footprintsOf)].some(isOn)) return;
    const shortest = piece.shortestOffsetToClear(others);
    const toOtherSide = isRelationship(line)
      ? line.getPoint50().minus(piece.mainBox.getCenter()).times(2)
      : shortest;
    if (toOtherSide.length >= shortest.length || !moveIfFree(piece, toOtherSide, isFree))
      piece.moveBy(shortest);
  }

  /** The boxes that the callout must not cover. Callouts of relationships may be on the lines of trees, as relationships are. */
  #boxesOf({ hasNoText, mainBox, boxes }: Footprint): readonly Rect[] {
    if (isBoundary(this.line) && !this.#isInside) return boxes;
    if (hasNoText) return [];
    return isBoundary(this.line) ? boxes : [mainBox];
  }
}

const edgeOf = ({ outline }: Boundary) => Rect.around(...outline.outer);

const footprintsOf = (topic: Topic): Footprint[] =>
  topic.isVisible
    ? [
        footprintWithTie(topic),
        ...topic.boundaries.map((each) => footprintWithoutText(edgeOf(each), Change.changed)),
      ]
    : [];
