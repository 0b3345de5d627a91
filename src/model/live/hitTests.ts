/** What lies under a point of the map. Nothing here is hit unless it is visible. */
import type { MapPoint } from '../../foundation/geometry/point.ts';
import { Rect } from '../../foundation/geometry/rect.ts';
import type { Boundary } from './items/boundary.ts';
import type { Topic } from './items/topic.ts';
import type { MindMap } from './map.ts';
import { sortFromInside, updateOutlines } from './measures/boundaryOrder.ts';
import { boxWithImage } from './measures/boxWithImage.ts';
import { updateRelationships } from './relationships/relationshipGeometry.ts';
import { branchesWithCallouts, rootsOf, topicsFromTop } from './walks.ts';

/** The topmost topic at the point. */
export function topicAt(map: MindMap, point: MapPoint): Topic | null {
  return topmostAt(map, point, null);
}

/** The topmost topic at the point besides this one, which is being dragged: finds what it is dropped on. */
export function topicBeneath(topic: Topic, point: MapPoint): Topic | null {
  return topmostAt(topic.map, point, topic);
}

function topmostAt(map: MindMap, point: MapPoint, ignored: Topic | null): Topic | null {
  const near = topicsNear(map, (area) => area.contains(point));
  const hits = new Set(near.filter((topic) => topic !== ignored && topic.box.contains(point)));
  return hits.size > 0 ? (topicsFromTop(map, hits)[0] ?? null) : null;
}

/** Runs at every move of the pointer, also on maps of thousands of topics, so it enters only branches whose area reaches there. */
export function topicsNear(map: MindMap, reaches: (area: Rect) => boolean): Topic[] {
  const onLines = [...map.relationships, ...map.boundaries].flatMap(({ callouts }) => callouts);
  return branchesWithCallouts([...rootsOf(map), ...onLines], ({ box }) =>
    reaches(box.branchArea(boxWithImage)),
  );
}

/** The innermost boundary at the point. */
export function boundaryAt(map: MindMap, point: MapPoint): Boundary | null {
  return sortFromInside(map.boundaries.filter((boundary) => boundary.isHit(point)))[0] ?? null;
}

/**
 * The area of all that is seen of the map, with the number of topics; without any, the window's area around the origin.
 */
export function mapExtent(map: MindMap): { rect: Rect; count: number } {
  const visible = map.topics.filter(({ isVisible }) => isVisible);
  const [first, ...others] = visible;
  if (!first) {
    const { width, height } = map.viewport.windowSize;
    return { rect: new Rect(-width / 2, -height / 2, width, height), count: 0 };
  }
  const rect = first.getAnchorRect();
  for (const { box } of others) rect.include(box.rect);
  // Outlines and lines may be out of date until the next frame.
  updateOutlines(map);
  updateRelationships(map);
  for (const { outline, isVisible } of map.boundaries) {
    if (isVisible) for (const corner of outline.outer) rect.include(corner);
  }
  for (const relationship of map.relationships) {
    if (!relationship.isVisible) continue;
    for (const point of relationship.getPolyLine()) rect.include(point);
    if (relationship.hasText) for (const corner of relationship.label.area()) rect.include(corner);
  }
  return { rect, count: visible.length };
}
