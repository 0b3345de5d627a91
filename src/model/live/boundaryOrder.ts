/** Boundaries enclose each other, so each is calculated after those inside it, and drawn before them. */
import { boundaryOutline } from '../../foundation/boundaryOutlines.ts';
import type { MapPoint } from '../../foundation/point.ts';
import type { PBoundary } from './boundary.ts';
import type { PMapDocument } from './map.ts';
import type { PTopic } from './topic.ts';

/** Steps up to the root of the tree. Unlike `level` this goes on above a callout, which is enclosed with its topic. */
function depthOf(topic: PTopic): number {
  let depth = 0;
  for (let above = topic.pTarent; above; above = above.pTarent) depth += 1;
  return depth;
}

const isShown = ({ parents }: PBoundary) => parents[0]?.isVisible ?? false;
const byParents = (a: PBoundary, b: PBoundary) => a.parents.length - b.parents.length;

/** A topic's boundaries from the inside out. */
export function stableOrderBoundaries(topic: PTopic): PBoundary[] {
  return topic.boundaries.filter(isShown).sort(byParents);
}

/** The map's boundaries from the inside out, without those whose first topic is hidden; to be drawn in reverse order. */
export function stableOrderAllBoundariesByLevel(map: PMapDocument): PBoundary[] {
  if (map.boundaries.length < 2) return map.boundaries.filter(isShown);
  const depths = new Map(map.boundaries.map(({ parents: [first] }) => [first, first ? depthOf(first) : 0]));
  const depth = ({ parents }: PBoundary) => depths.get(parents[0]) ?? 0;
  return map.boundaries.filter(isShown).sort((a, b) => depth(b) - depth(a) || byParents(a, b));
}

/** Draws all outlines anew around their topics. Runs in every frame but those that keep the outlines. */
export function calcBoundaries(map: PMapDocument): void {
  if (map.boundaries.length === 0) return;
  const finished = new Set<PBoundary>();
  for (const boundary of stableOrderAllBoundariesByLevel(map)) {
    const members: MapPoint[] = [];
    for (const topic of boundary.parents) addPointsInside(boundary, topic, finished, members);
    boundary.outline = boundaryOutline(boundary.boundaryShape.getValue(), members);
    finished.add(boundary);
  }
}

/**
 * Adds the corners of a topic and of everything visible below it. Where a topic has a boundary of its own, that
 * outline stands for all it encloses.
 */
function addPointsInside(
  boundary: PBoundary,
  parent: PTopic,
  finished: ReadonlySet<PBoundary>,
  points: MapPoint[],
): void {
  const waiting = [parent];
  for (let topic = waiting.pop(); topic; topic = waiting.pop()) {
    if (!topic.isVisible) continue;
    const { LB, LT, RT, RB } = topic.box.rect;
    points.push(LB, LT, RT, RB);
    let isEnclosed = false;
    for (const inner of topic.boundaries) {
      if (!finished.has(inner) || (topic === parent && !isInside(inner, boundary))) continue;
      points.push(...inner.outline.outer);
      isEnclosed = true;
    }
    if (isEnclosed) continue;
    pushReversed(waiting, topic.callouts);
    pushReversed(waiting, topic.children);
  }
}

/** So that `pop` takes the first one first. */
function pushReversed(waiting: PTopic[], topics: readonly PTopic[]): void {
  for (let i = topics.length - 1; i >= 0; i--) {
    const topic = topics[i];
    if (topic) waiting.push(topic);
  }
}

/** Whether all topics of the one boundary belong to the other as well. */
const isInside = (inner: PBoundary, outer: PBoundary) =>
  inner.parents.every((topic) => outer.parents.includes(topic));

/** The innermost boundary at a point. */
export function getIntersectedPBoundary(map: PMapDocument, point: MapPoint): PBoundary | null {
  if (map.boundaries.length === 0) return null;
  return stableOrderAllBoundariesByLevel(map).find((boundary) => boundary.isIntersected(point)) ?? null;
}
