/** Where items are on the page. Used by the guided tour, and by native hosts that have a tour of their own. */
import { boundsOf } from '../foundation/geometry/polyline.ts';
import { Rect } from '../foundation/geometry/rect.ts';
import { isRelationship, isTopic, type MapItem } from '../model/live/item.ts';
import type { Topic } from '../model/live/items/topic.ts';
import type { MindMap } from '../model/live/map.ts';
import { onScreen } from '../view2d/menus/menuScale.ts';

/** The central topic, or the first floating one in a map without it. */
export const firstTopic = ({ central, floats }: MindMap): Topic | null => central ?? floats[0] ?? null;

/** The bounding box of an item, in map units. */
export function areaOf(item: MapItem): Rect | null {
  if (isTopic(item)) return item.box.rect;
  return boundsOf(isRelationship(item) ? item.getPolyLine() : item.outline.polygon);
}

/** Transforms only two corners, so in a rotated view the result doesn't cover the whole item. */
function onPage({ viewport }: MindMap, area: Rect | null): Rect | null {
  if (!area) return null;
  const matrix = viewport.getCurrentMatrix();
  const [from, to] = [matrix.transform(area.topLeft), matrix.transform(area.bottomRight)];
  return Rect.ofEdges(from.x, from.y, to.x, to.y);
}

export const itemOnPage = (item: MapItem): Rect | null => onPage(item.map, areaOf(item));

/** Returns null while the topic shows no fold sign. */
export const foldSignOnPage = ({ map, box }: Topic): Rect | null => onPage(map, box.getFoldSignRect());

/** The area above the topic's right corner in which hovering opens its quick menu. */
export function quickMenuZoneOnPage(topic: Topic): Rect | null {
  const radius = onScreen(topic.map, topic.map.ports.settings.quickMenuRadius);
  return onPage(topic.map, topic.quickMenuZone(radius, true));
}
