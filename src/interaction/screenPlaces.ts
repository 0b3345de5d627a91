/** Where items stand in the page, for those who lead a user through the map: a tour of the page, or of a native host. */
import { area } from '../foundation/polyline.ts';
import { RectF } from '../foundation/rect.ts';
import { isRelationship, isTopic, type MapItem } from '../model/live/item.ts';
import type { PTopic } from '../model/live/items/topic.ts';
import type { PMapDocument } from '../model/live/map.ts';
import type { IMindMapViewCommands } from '../view2d/commands.ts';

/** Where a map begins: one without a central topic has floating ones. */
export const firstTopic = ({ central, floats }: PMapDocument): PTopic | null => central ?? floats[0] ?? null;

type Transform = Pick<IMindMapViewCommands, 'transform'>;

/** What an item covers, in map units. */
export function areaOf(item: MapItem): RectF | null {
  if (isTopic(item)) return item.box.rect;
  return area(isRelationship(item) ? item.getPolyLine() : item.outline.polygon);
}

/** In a turned view the two corners still span an upright rectangle, which is not all that the item covers. */
function onPage(mapVC: Transform, area: RectF | null): RectF | null {
  if (!area) return null;
  const [from, to] = [mapVC.transform(area.LT), mapVC.transform(area.RB)];
  return RectF.ofEdges(from.x, from.y, to.x, to.y);
}

export const itemOnPage = (mapVC: Transform, item: MapItem): RectF | null => onPage(mapVC, areaOf(item));

/** Nothing while the topic shows no sign. */
export const collapseSignOnPage = (mapVC: Transform, topic: PTopic): RectF | null =>
  onPage(mapVC, topic.box.getCollapseRect());

/** Where the pointer brings up the topic's quick menu: above its right corner. */
export function quickMenuZoneOnPage(mapVC: Transform, topic: PTopic): RectF | null {
  const { x, y } = topic.getQMenuPoint(true);
  const radius = topic.map.ports.settings.quickMenuRadius;
  return onPage(mapVC, new RectF(x - radius, y - radius, 2 * radius, radius));
}
