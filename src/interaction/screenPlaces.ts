/** Where items are on the page. Used by the guided tour, and by native hosts that have a tour of their own. */
import { area } from '../foundation/geometry/polyline.ts';
import { RectF } from '../foundation/geometry/rect.ts';
import { isRelationship, isTopic, type MapItem } from '../model/live/item.ts';
import type { PTopic } from '../model/live/items/topic.ts';
import type { PMapDocument } from '../model/live/map.ts';
import type { IMindMapViewCommands } from '../view2d/commands.ts';
import { onScreen } from '../view2d/menus/menuScale.ts';

/** The central topic, or the first floating one in a map without it. */
export const firstTopic = ({ central, floats }: PMapDocument): PTopic | null => central ?? floats[0] ?? null;

type Transform = Pick<IMindMapViewCommands, 'transform'>;

/** The bounding box of an item, in map units. */
export function areaOf(item: MapItem): RectF | null {
  if (isTopic(item)) return item.box.rect;
  return area(isRelationship(item) ? item.getPolyLine() : item.outline.polygon);
}

/** Transforms only two corners, so in a rotated view the result doesn't cover the whole item. */
function onPage(mapVC: Transform, area: RectF | null): RectF | null {
  if (!area) return null;
  const [from, to] = [mapVC.transform(area.LT), mapVC.transform(area.RB)];
  return RectF.ofEdges(from.x, from.y, to.x, to.y);
}

export const itemOnPage = (mapVC: Transform, item: MapItem): RectF | null => onPage(mapVC, areaOf(item));

/** Returns null while the topic shows no collapse sign. */
export const collapseSignOnPage = (mapVC: Transform, topic: PTopic): RectF | null =>
  onPage(mapVC, topic.box.getCollapseRect());

/** The area above the topic's right corner in which hovering opens its quick menu. */
export function quickMenuZoneOnPage(mapVC: Transform, topic: PTopic): RectF | null {
  const radius = onScreen(topic.map, topic.map.ports.settings.quickMenuRadius);
  return onPage(mapVC, topic.quickMenuZone(radius, true));
}
