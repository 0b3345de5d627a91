/** What a step of the guided tour frames, and where that is now: in page pixels, since the veil lies over the page. */
import { clamp } from '../../foundation/geometry/numbers.ts';
import { Point } from '../../foundation/geometry/point.ts';
import { pad, Rect } from '../../foundation/geometry/rect.ts';
import { isBoundary, isRelationship, type MapItem } from '../../model/live/item.ts';
import type { MindMap } from '../../model/live/map.ts';
import { QuickMenuAction } from '../../model/properties/viewEnums.ts';
import { getQuickMenuActionGeometry } from '../../view2d/menus/quickMenu.ts';
import type { Hole } from '../../view2d/tour/balloon.ts';
import { firstTopic, itemOnPage, quickMenuZoneOnPage } from '../screenPlaces.ts';
import { isTimer, type TourStep } from './step.ts';
import type { TourParts } from './tourParts.ts';

type ZoneParts = Pick<TourParts, 'machina' | 'mapVC' | 'page'>;

/** The `radius` of holes without a circle, where it has no effect. */
const NO_CIRCLE = 10;
/** The distance between the first topic and the area beside it. */
const ASIDE = 50;
/** The width of the tools at the left edge. */
const TOOLS = 76;
/** The shortest side of a frame: what can still be seen, and what a finger can still hit. */
const MIN_SIZE = { mouse: 16, finger: 44 };

const NO_HOLE: Hole = { rect: null, center: null, radius: NO_CIRCLE };

/** The zones that are an item of the map, by name. */
const ITEMS: Readonly<Record<string, (map: MindMap, text?: string) => MapItem | null | undefined>> = {
  item: (map) => map.lastSelectedItem,
  central: firstTopic,
  main: (map) => firstTopic(map)?.children.at(-1),
  topic: (map, text = '') => map.topics.find((topic) => topic.text.getValue() === text),
  relation: ({ relationships }) => relationships.at(-1),
  boundary: ({ boundaries }) => boundaries.at(-1),
};

const BUTTONS: Readonly<Record<string, QuickMenuAction>> = {
  qmaddrelation: QuickMenuAction.createRelationshipByDrag,
  qmaddtopic: QuickMenuAction.createTopicByDrag,
  qmoptions: QuickMenuAction.menuOptions,
};

/** Zones for the drop of something that is dragged out of the first topic: 1 is on its right, -1 on its left. */
const AREAS: Readonly<Record<string, 1 | -1>> = { right_screen: 1, left_screen: -1 };

export const itemOf = ({ zoneType = '', zoneSelector }: TourStep, map: MindMap) =>
  ITEMS[zoneType]?.(map, zoneSelector) ?? null;

const pageArea = ({ screen }: MindMap): Rect => Rect.at(Point.empty, screen.windowSize);

/** The hole that the veil gets for a step. Returns null while the step's target is missing. */
export function holeOf(step: TourStep, guide: ZoneParts): Hole | null {
  const { onMenu, zoneType, zoneSelector, zonePadding } = step;
  const { mapVC, page } = guide;
  if (onMenu) return zoneSelector ? framed(page.placeOf(zoneSelector), guide, zonePadding) : NO_HOLE;
  if (!zoneType || zoneType === 'none') return NO_HOLE;
  if (zoneType in ITEMS) {
    const item = itemOf(step, mapVC.p);
    const hole = item && framed(itemOnPage(mapVC, item), guide, zonePadding);
    return isTimer(step) ? (hole ?? NO_HOLE) : hole;
  }
  if (zoneType === 'quickmenu') {
    const topic = mapVC.p.lastSelectedTopic;
    return topic && framed(quickMenuZoneOnPage(mapVC, topic), guide, zonePadding);
  }
  const button = BUTTONS[zoneType];
  if (button) return buttonHole(button, guide);
  const side = AREAS[zoneType];
  if (side) return framed(dropArea(side, guide), guide, zonePadding);
  return framed(pageArea(mapVC.p), guide, zonePadding);
}

function framed(place: Rect | null, { machina }: ZoneParts, padding?: string): Hole | null {
  if (!place) return null;
  const rect = pad(place, padding);
  const least = machina.parts.settings.actionWasFinger ? MIN_SIZE.finger : MIN_SIZE.mouse;
  const middle = rect.getCenter();
  rect.width = Math.max(rect.width, least);
  rect.height = Math.max(rect.height, least);
  rect.setCenter(middle);
  return { rect, center: null, radius: NO_CIRCLE };
}

function buttonHole(button: QuickMenuAction, { mapVC }: ZoneParts): Hole | null {
  const circle = getQuickMenuActionGeometry(mapVC.p, button);
  if (!circle) return null;
  const center = mapVC.transform(circle.center);
  const edge = mapVC.transform(circle.center.plus(new Point(circle.radius, 0)));
  return { rect: null, center, radius: center.distanceTo(edge) };
}

/** Highlights the button of the quick menu that the step is about. */
export function lightButton({ zoneType = '' }: TourStep, map: MindMap): void {
  const button = BUTTONS[zoneType];
  if (button) map.overlays.quickMenuAction = button;
}

/** Beside the first topic; where the window is too narrow for that, below or above it. */
function dropArea(side: 1 | -1, { machina, mapVC }: ZoneParts): Rect | null {
  const topic = firstTopic(mapVC.p);
  const frame = topic && itemOnPage(mapVC, topic);
  // In the idle state nothing is being dragged any more: the press was lost.
  if (!frame || machina.isIt('IdleState')) return null;
  const page = pageArea(mapVC.p);
  const area = new Rect(0, 0, page.width / 4, page.height / 4);
  const { x, y } = frame.getCenter();
  area.setCenter(new Point(x + side * (frame.width / 2 + ASIDE + area.width / 2), y));
  if (area.left >= TOOLS && area.right <= page.right) return area;
  area.width = page.width / 2;
  const middle = clamp(x, TOOLS + area.width / 2, page.width - area.width / 2);
  area.setCenter(new Point(middle, y + side * (frame.height / 2 + ASIDE + area.height / 2)));
  return area;
}

/** Whether the step has had its effect. A tap may have hit a menu that covers the target instead. */
export function isReached(step: TourStep, { machina, mapVC }: ZoneParts): boolean {
  const { zoneType = '', commandName, commandSelector } = step;
  const map = mapVC.p;
  if (zoneType === 'quickmenu') return map.overlays.quickMenu !== null;
  if (zoneType in BUTTONS) return !machina.isIt('IdleState');
  if (commandName !== 'tap') return true;
  if (zoneType in ITEMS) return itemOf(step, map)?.isSelected ?? true;
  return commandSelector !== 'only' || !map.lastSelectedItem;
}

/** Whether a step with "only" accepts a press on this item: the kind of line that the zone names, else only the empty map. */
export const isWanted = ({ zoneType }: TourStep, item: MapItem | null): boolean => {
  if (zoneType === 'relation') return isRelationship(item);
  return zoneType === 'boundary' ? isBoundary(item) : item === null;
};
