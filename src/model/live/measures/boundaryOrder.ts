/** Boundaries enclose each other, so each is calculated after those inside it, and drawn before them. */
import { Point } from '../../../foundation/geometry/point.ts';
import { type BoundaryOutline, boundaryOutline } from '../../../shapes/boundaryOutlines.ts';
import { isBoundary, isTopic, type MapItem } from '../item.ts';
import type { Boundary } from '../items/boundary.ts';
import type { Topic } from '../items/topic.ts';
import type { MindMap } from '../map.ts';
import { pushReversed } from '../walks.ts';

/** Steps up to the root. Unlike `topic.depth` this goes on above a callout, which is enclosed together with its topic. */
function depthOf(topic: Topic): number {
  let depth = 0;
  for (let above = topic.parentTopic; above; above = above.parentTopic) depth += 1;
  return depth;
}

const isShown = ({ enclosed }: Boundary) => enclosed[0]?.isVisible ?? false;
const byTopicCount = (a: Boundary, b: Boundary) => a.enclosed.length - b.enclosed.length;

/** The map's boundaries from the inside out; to be drawn in reverse order. */
export const boundariesFromInside = (map: MindMap): Boundary[] => sortFromInside(map.boundaries);

/** Sorts boundaries from the inside out, and leaves out those whose first topic is hidden. */
export function sortFromInside(boundaries: readonly Boundary[]): Boundary[] {
  const shown = boundaries.filter(isShown);
  if (shown.length < 2) return shown;
  const depths = new Map(shown.map(({ enclosed: [first] }) => [first, first ? depthOf(first) : 0]));
  const depth = ({ enclosed }: Boundary) => depths.get(enclosed[0]) ?? 0;
  return shown.sort((a, b) => depth(b) - depth(a) || byTopicCount(a, b));
}

/** The boundaries whose outlines depend on where these items are. */
export function boundariesAround(items: Iterable<MapItem>): Set<Boundary> {
  const found = new Set<Boundary>();
  const visited = new Set<Topic>();
  for (const item of items) {
    if (isBoundary(item)) found.add(item);
    // A boundary's line affects the boundaries around it too, which are found by its topics.
    for (const first of isBoundary(item) ? item.enclosed : [item]) {
      for (
        let topic = isTopic(first) ? first : null;
        topic && !visited.has(topic);
        topic = topic.parentTopic
      ) {
        visited.add(topic);
        for (const boundary of topic.boundaries) found.add(boundary);
      }
    }
  }
  return found;
}

/** Updates the outlines of all boundaries, or only of those in `among`. */
export function updateOutlines(map: MindMap, among?: ReadonlySet<Boundary>): void {
  if (map.boundaries.length === 0) return;
  const finished = new Map<Topic, Boundary[]>();
  const around = (topic: Topic) => finished.get(topic) ?? [];
  for (const boundary of boundariesFromInside(map)) {
    const isIncluded = !among || among.has(boundary);
    const outline = isIncluded ? outlineAround(boundary, around, boundary.outline) : boundary.outline;
    if (outline !== boundary.outline) {
      boundary.noteFields();
      boundary.outline = outline;
    }
    for (const topic of boundary.enclosed) {
      const others = finished.get(topic);
      if (others) others.push(boundary);
      else finished.set(topic, [boundary]);
    }
  }
}

/** Returns the boundaries around a topic whose outlines are up to date, from the inside out. */
type FinishedAround = (topic: Topic) => readonly Boundary[];

/** The shape and the boxes that an outline was drawn for. */
const drawnFor = new WeakMap<BoundaryOutline, readonly number[]>();

/** Returns the last outline if nothing has moved. */
export function outlineAround(
  boundary: Boundary,
  finished: FinishedAround,
  last?: BoundaryOutline,
): BoundaryOutline {
  const shape = boundary.boundaryShape.getValue();
  const boxes: number[] = [shape];
  for (const topic of boundary.enclosed) addBoxesInside(boundary, topic, finished, boxes);
  if (last && areEqual(boxes, drawnFor.get(last))) return last;
  const outline = boundaryOutline(shape, cornersOf(boxes));
  drawnFor.set(outline, boxes);
  return outline;
}

const areEqual = (a: readonly number[], b: readonly number[] = []) =>
  a.length === b.length && a.every((value, i) => value === b[i]);

/** `boxes` holds the shape, then left, top, right and bottom of each box. A box without a size is a single point. */
function cornersOf(boxes: readonly number[]): Point[] {
  const corners: Point[] = [];
  for (let i = 1; i < boxes.length; i += 4) {
    const [left = 0, top = 0, right = 0, bottom = 0] = [boxes[i], boxes[i + 1], boxes[i + 2], boxes[i + 3]];
    corners.push(new Point(left, bottom));
    if (left !== right || top !== bottom) {
      corners.push(new Point(left, top), new Point(right, top), new Point(right, bottom));
    }
  }
  return corners;
}

/**
 * Adds the boxes of a topic and of everything visible below it. Below a topic with a boundary of its own, the outline of that
 * boundary is added instead of the single boxes.
 */
function addBoxesInside(boundary: Boundary, parent: Topic, finished: FinishedAround, boxes: number[]): void {
  const waiting = [parent];
  for (let topic = waiting.pop(); topic; topic = waiting.pop()) {
    if (!topic.isVisible) continue;
    const { left, top, right, bottom } = topic.box.rect;
    boxes.push(left, top, right, bottom);
    const around = finished(topic);
    const inside = topic === parent ? around.filter((inner) => isInside(inner, boundary)) : around;
    for (const { outline } of outermost(inside)) for (const { x, y } of outline.outer) boxes.push(x, y, x, y);
    if (inside.length > 0) continue;
    pushReversed(waiting, topic.callouts);
    pushReversed(waiting, topic.children);
  }
}

/** Leaves out boundaries that lie inside others, as there may be hundreds around the same topic. */
function outermost(boundaries: readonly Boundary[]): Boundary[] {
  const found: Boundary[] = [];
  for (const boundary of boundaries.toReversed()) {
    if (!found.some((outer) => isInside(boundary, outer))) found.push(boundary);
  }
  return found;
}

/** Whether all topics of the one boundary belong to the other as well. */
const isInside = (inner: Boundary, outer: Boundary) =>
  inner.enclosed.every((topic) => outer.enclosed.includes(topic));
