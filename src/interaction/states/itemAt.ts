import type { SurfacePoint } from '../../foundation/geometry/point.ts';
import type { MapItem } from '../../model/live/item.ts';
import type { ViewCommands } from '../../view2d/commands.ts';

/** The item under the pointer: topics are above relationships, and relationships above boundaries. */
export const itemAt = (view: ViewCommands, point: SurfacePoint): MapItem | null =>
  view.getMeantTopic(point) ?? view.getRelationship(point) ?? view.getBoundary(point);
