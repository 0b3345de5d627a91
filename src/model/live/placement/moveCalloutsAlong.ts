/**
 * Moves the callouts of boundaries and relationships along with their lines. When something else comes to lie on such a callout,
 * it moves aside until its place is free again.
 */
import { Point } from '../../../foundation/geometry/point.ts';
import { Rect } from '../../../foundation/geometry/rect.ts';
import { Branches } from '../clearance/branches.ts';
import { Change, Footprint, footprintWithoutText, isSamePlace } from '../clearance/footprint.ts';
import { footprintWithTie } from '../clearance/offsetToFreePlace.ts';
import { MAX_SPOTS } from '../clearance/separateTrees.ts';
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

/** Where a callout was placed by this file. */
interface CalloutPlace {
  /** Its box then. If it is anywhere else now, a user or another command has moved it. */
  readonly box: Rect;
  /** All places so far, as offsets from its original place, which comes first. */
  readonly spots: readonly Point[];
  readonly spot: Point;
  /** The middle of its relationship. */
  readonly middle: Point | undefined;
  /** A user has put it inside its boundary. */
  readonly isInside: boolean;
}

const ORIGINAL_SPOT = new Point();

const knownPlaces = new WeakMap<Topic, CalloutPlace>();

/** Smaller moves of a line can't be seen, in map units. */
const MIN_VISIBLE_MOVE = 1;

/**
 * Has to be called after topics have moved. `before` holds their former centres; `changed` lists topics that may be in the way of
 * callouts now.
 */
export function moveCalloutsAlong(
  step: OpenStep,
  map: MindMap,
  before: FormerCenters,
  changed: Iterable<Topic> = [],
): void {
  // Callouts of boundaries come first, as relationships are led around them. Those in `before` were moved themselves, and stay.
  const following = [...map.boundaries, ...map.relationships].flatMap((line) =>
    line.callouts.filter((each) => !before.has(each)).map((each) => new Follower(line, each, before)),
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

interface Surroundings {
  /** All that a callout gives way to: the trees, and the callouts that have their places already. */
  readonly obstacles: Footprint[];
  /** What has changed or moved. */
  readonly changed: Set<Topic>;
}

class Follower {
  readonly #lineOffset: Point;
  readonly #place: CalloutPlace;

  constructor(
    readonly line: MapItem,
    readonly callout: Topic,
    before: FormerCenters,
  ) {
    this.#lineOffset = offsetWithLine(line, callout, before);
    this.#place = this.#placeSoFar();
  }

  #placeSoFar(): CalloutPlace {
    const { line, callout } = this;
    const lineOffset = this.#lineOffset;
    const { rect } = callout.box;
    const known = knownPlaces.get(callout);
    // Its size may have changed since, so either upper corner counts.
    if (
      known &&
      (isSamePlace(known.box.topLeft, rect.topLeft) || isSamePlace(known.box.topRight, rect.topRight))
    )
      return known;
    const middle = isRelationship(line) ? line.middleBefore?.minus(lineOffset) : undefined;
    const [first, ...others] = isBoundary(line) ? line.outline.outer : [];
    const isInside = first !== undefined && Rect.around(first, ...others).isIntersecting(rect);
    return { box: rect, spots: [ORIGINAL_SPOT], spot: ORIGINAL_SPOT, middle, isInside };
  }

  follow(step: OpenStep, piece: Footprint, surroundings: Surroundings): void {
    const { line, callout } = this;
    const lineOffset = this.#lineOffset;
    const place = this.#place;
    const { isVisible, box } = callout;
    const middle = isRelationship(line) && line.isVisible ? line.getPoint50() : undefined;
    const moved = middle && place.middle ? middle.minus(place.middle) : lineOffset;
    const hasMoved = moved.length >= MIN_VISIBLE_MOVE;
    const originalPlace = box.position.minus(place.spot).plus(hasMoved ? moved : new Point());
    const mustSearch = isVisible && (hasMoved || surroundings.changed.size > 0);
    const spot = mustSearch ? this.#findSpot(piece, originalPlace, surroundings) : place.spot;
    piece.moveTo(originalPlace.plus(spot));
    if (isVisible) surroundings.obstacles.push(piece);
    if (!piece.mainBox.topLeft.equals(box.position)) {
      moveAndRecord(step, callout, piece.mainBox.topLeft.minus(box.position));
      for (const each of branchWithCallouts(callout)) surroundings.changed.add(each);
    }
    const spots = place.spots.includes(spot) ? place.spots : [...place.spots.slice(0, MAX_SPOTS), spot];
    knownPlaces.set(callout, {
      ...place,
      box: box.rect.getCopy(),
      spots,
      spot,
      middle: hasMoved ? middle : place.middle,
    });
  }

  /** Returns where the callout has room, as an offset from its original place. */
  #findSpot(piece: Footprint, originalPlace: Point, { obstacles, changed }: Surroundings): Point {
    const { line, callout } = this;
    const place = this.#place;
    const edge = isBoundary(line) && !place.isInside ? [new Footprint(edgeOf(line))] : [];
    const others = [...obstacles, ...edge];
    const isOn = (other: Footprint) => piece.isNear(other, undefined, (_mine, their) => this.#boxesOf(their));
    const isFreeAt = (spot: Point) => {
      piece.moveTo(originalPlace.plus(spot));
      return !others.some(isOn);
    };
    const free = place.spots.find(isFreeAt);
    if (free) return free;

    piece.moveTo(originalPlace);
    // A callout that a user has put on others stays there until something changes nearby.
    const isUndisturbed =
      originalPlace.equals(callout.box.position) &&
      !branchWithCallouts(callout).some((each) => changed.has(each));
    if (isUndisturbed && ![...edge, ...[...changed].flatMap(footprintsOf)].some(isOn)) return ORIGINAL_SPOT;
    const shortest = piece.shortestOffsetToClear(others, ['down', 'up', 'right', 'left']);
    const toOtherSide = isRelationship(line)
      ? line.getPoint50().minus(piece.mainBox.getCenter()).times(2)
      : shortest;
    return toOtherSide.length < shortest.length && isFreeAt(toOtherSide) ? toOtherSide : shortest;
  }

  /** The boxes that the callout must not cover. Callouts of relationships may be on the lines of trees, as relationships are. */
  #boxesOf({ hasNoText, mainBox, boxes }: Footprint): readonly Rect[] {
    if (isBoundary(this.line) && !this.#place.isInside) return boxes;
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
