/** How replays and other animations show something in a frame without changing the map. */

import type { Opacity } from '../animation/fades.ts';
import type { MapPoint, PolarPoint } from '../foundation/geometry/point.ts';
import type { MapItem } from '../model/live/item.ts';
import type { Relationship } from '../model/live/items/relationship.ts';
import type { Topic } from '../model/live/items/topic.ts';

/** Sets values that are valid for this frame only. */
export interface PassingFrame {
  /** Lines and boundaries follow the topic. */
  place(topic: Topic, center: MapPoint): void;
  fade(item: MapItem, rest: Opacity, tie: Opacity): void;
  hide(item: MapItem): void;
  bend(relationship: Relationship, point1: PolarPoint, point2: PolarPoint): void;
  /** Draws the relationship, or the tie of the topic, only up to this point. */
  reach(item: Relationship | Topic, end: MapPoint): void;
}

export interface DisplayLayer {
  /** Calls `fill` right before each frame until it is replaced; null shows the map's real state again. */
  show(fill: ((frame: PassingFrame) => void) | null): void;
}
