/** The red dot on the tie to a topic's parent: pressing it detaches the topic. */
import type { MapPoint } from '../../foundation/geometry/point.ts';
import { topicAt } from '../../model/live/hitTests.ts';
import type { Topic } from '../../model/live/items/topic.ts';
import type { MindMap } from '../../model/live/map.ts';
import type { Pen } from '../canvas/pen.ts';
import { onScreen } from './menuScale.ts';
import { CUT, drawSign } from './menuSigns.ts';

const radiusOf = (map: MindMap) => onScreen(map, map.ports.settings.tieMenuRadius);

export function hitTestTieMenu(map: MindMap, point: MapPoint): boolean {
  const { tieMenu } = map.overlays;
  return tieMenu !== null && tieMenu.distanceTo(point) <= radiusOf(map);
}

/** Puts the dot on the tie at the point. Without one there, no dot shows. */
export function openTieMenuAt(map: MindMap, point: MapPoint, isTouch: boolean): void {
  const topic = findTie(map, point);
  map.overlays.tieMenu = topic && point.getCopy();
  map.overlays.tieMenuTopic = topic;
  if (topic) map.ports.settings.actionWasFinger = isTouch;
}

/** Finds a topic whose tie passes within this radius, and the place on the tie. */
export function findInTieMenuZone(
  map: MindMap,
  point: MapPoint,
  radius: number,
): { readonly topic: Topic; readonly place: MapPoint } | null {
  for (const topic of map.topics) {
    const place = topic.box.tieMiddleNear(point, radius);
    if (place) return { topic, place };
  }
  return null;
}

/** Ignores ties that are covered by a topic or a fold sign. */
function findTie(map: MindMap, point: MapPoint): Topic | null {
  const topic = findInTieMenuZone(map, point, radiusOf(map))?.topic;
  if (!topic || topic.parentTopic?.box.isFoldSignHit(point)) return null;
  return topicAt(map, point) ? null : topic;
}

export function drawTieMenu(pen: Pen, map: MindMap): void {
  const { tieMenu } = map.overlays;
  if (!tieMenu) return;
  pen.setAlpha(0.8);
  pen.fillCircle(tieMenu.x, tieMenu.y, radiusOf(map), '#FF0000');
  pen.resetAlpha();
  drawSign(pen, CUT, tieMenu, 1.3 * radiusOf(map));
}
