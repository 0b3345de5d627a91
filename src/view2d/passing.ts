/** What a frame shows otherwise than the map has it. */
import type { MapPoint, PolarPoint } from '../foundation/point.ts';
import type { MapItem } from '../model/live/item.ts';
import type { PRelationship } from '../model/live/items/relationship.ts';
import type { PTopic } from '../model/live/items/topic.ts';
import type { Alpha } from '../presentation/liveliness/fades.ts';

/** Takes the values that this frame alone shows. */
export interface PassingFrame {
  /** Lines and boundaries follow the topic. */
  place(topic: PTopic, center: MapPoint): void;
  fade(item: MapItem, rest: Alpha, tie: Alpha): void;
  hide(item: MapItem): void;
  bend(relationship: PRelationship, point1: PolarPoint, point2: PolarPoint): void;
  /** The line, or the tie of the topic, has grown only to here. */
  reach(item: PRelationship | PTopic, end: MapPoint): void;
}

export interface DisplayLayer {
  /** Asked right before each frame until it is replaced; nothing shows the map as it is. */
  show(fill: ((frame: PassingFrame) => void) | null): void;
}
