import type { MapPoint } from '../../foundation/geometry/point.ts';
import { boundaryAt } from '../../model/live/hitTests.ts';
import type { MapItem } from '../../model/live/item.ts';
import type { MindMap } from '../../model/live/map.ts';
import { nearestTopicAt, relationshipAt } from '../../view2d/menus/underPointer.ts';

/** The item under the pointer: topics are above relationships, and relationships above boundaries. */
export const itemAt = (map: MindMap, point: MapPoint): MapItem | null =>
  nearestTopicAt(map, point) ?? relationshipAt(map, point) ?? boundaryAt(map, point);
