import type { SurfacePoint } from '../../foundation/geometry/point.ts';
import type { MapItem } from '../../model/live/item.ts';
import type { ViewCommands } from '../../view2d/commands.ts';

/** The item under the pointer: topics are above relationships, and relationships above boundaries. */
export const itemAt = (mapVC: ViewCommands, point: SurfacePoint): MapItem | null =>
  mapVC.getMeantTopic(point) ?? mapVC.getRelationship(point) ?? mapVC.getBoundary(point);
