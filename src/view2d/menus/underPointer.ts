/**
 * What the pointer means on the map. A finger hides what it is on, so it may miss by a little. Nothing here is hit unless it is
 * visible.
 */
import { type MapPoint, Point } from '../../foundation/geometry/point.ts';
import type { Rect } from '../../foundation/geometry/rect.ts';
import type { RelationshipHandle } from '../../model/live/commands/bendRelationships.ts';
import { topicAt } from '../../model/live/hitTests.ts';
import type { Relationship } from '../../model/live/items/relationship.ts';
import type { Topic } from '../../model/live/items/topic.ts';
import type { MindMap } from '../../model/live/map.ts';

/** By how much a finger may miss a line or its handles, in page pixels. */
const FINGER_REACH = 14;

/** Looks for what is hit exactly, then for what a finger may mean that far around, in map units. */
function hitNear<T>(map: MindMap, find: (reach?: number) => T | undefined): T | null {
  const isFinger = map.ports.settings.actionWasFinger;
  return find() ?? (isFinger ? find(FINGER_REACH / map.viewport.scale) : undefined) ?? null;
}

/**
 * What a press means. A finger that meets no topic, and no label of a line, means the nearest topic in its reach: else it
 * would cut ties or make topics beside those that it has just missed.
 */
export function nearestTopicAt(map: MindMap, point: MapPoint): Topic | null {
  return hitNear(map, (reach) => {
    if (reach === undefined) return topicAt(map, point) ?? undefined;
    return isOnLabel(map, point) ? undefined : nearestTopic(map, point, reach);
  });
}

/** Whether the point is on the label of a relationship. */
export const isOnLabel = (map: MindMap, point: MapPoint): boolean =>
  map.relationships.some((line) => line.isVisible && line.label.isHit(point));

/** By how much a mouse may miss the line of a boundary or a fold sign, in page pixels. */
const MOUSE_REACH = 3;

/** Whether the point is on a relationship, or on the line around a boundary. */
export const isOnLine = (map: MindMap, point: MapPoint): boolean =>
  relationshipAt(map, point) !== null ||
  map.boundaries.some((boundary) => boundary.isLineHit(point, MOUSE_REACH / map.viewport.scale));

function nearestTopic(map: MindMap, point: MapPoint, reach: number): Topic | undefined {
  let nearest: Topic | undefined;
  let shortest = reach;
  for (const topic of map.topics) {
    const { rect } = topic.box;
    if (!topic.isVisible || !rect.grownBy(shortest).contains(point)) continue;
    const x = Math.min(Math.max(point.x, rect.left), rect.right);
    const y = Math.min(Math.max(point.y, rect.top), rect.bottom);
    const distance = point.distanceTo(new Point(x, y));
    if (distance >= shortest) continue;
    nearest = topic;
    shortest = distance;
  }
  return nearest;
}

export function relationshipAt(map: MindMap, point: MapPoint): Relationship | null {
  return hitNear(map, (reach) => map.relationships.find((line) => line.isHit(point, reach)));
}

/** A curve handle; only selected relationships show theirs. */
export function handleAt(map: MindMap, point: MapPoint): RelationshipHandle | null {
  return hitNear(map, (reach) => {
    for (const relationship of map.selectedRelationships) {
      const controlPoint = relationship.controlPointAt(point, reach);
      if (controlPoint) return { relationship, controlPoint };
    }
    return undefined;
  });
}

/** A fold sign, with the room around it that a finger needs, lies nearer to its topic than this. */
const SIGN_REACH = 50;
/** By how much a finger may miss a fold sign towards the middle of its topic, in map units. */
const REACH_ON_TOPIC = 5;

/**
 * The topic whose fold sign is hit. Under a mouse the sign appears, but a finger can only mean one that is visible already.
 * Both may miss the sign a little, a finger by more, unless it is nearer to another topic. A press on a topic is never meant for
 * the sign of another one.
 */
export function topicWithFoldSignAt(map: MindMap, point: MapPoint): Topic | null {
  const isFinger = map.ports.settings.actionWasFinger;
  const covering = topicAt(map, point);
  const isNear = ({ left, right, top, bottom }: Rect, reach: number) =>
    point.x > left - reach && point.x < right + reach && point.y > top - reach && point.y < bottom + reach;
  return hitNear(map, (fingerReach) => {
    const reachOnTopic = fingerReach ? REACH_ON_TOPIC : 0;
    const reach = covering ? reachOnTopic : (fingerReach ?? MOUSE_REACH / map.viewport.scale);
    const meant = covering ?? (fingerReach ? nearestTopicAt(map, point) : null);
    // Where a sign stands depends on the ties, so only those nearby are looked at.
    return map.topics.find(
      (topic) =>
        (!isFinger || topic.isSelected || topic.isFolded) &&
        (!meant || topic === meant) &&
        isNear(topic.box.rect, SIGN_REACH + reach) &&
        topic.box.isFoldSignHit(point, reach),
    );
  });
}
