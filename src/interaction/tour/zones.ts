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

type ZoneParts = Pick<TourParts, 'machine' | 'ui'>;

/** The `radius` of holes without a circle, where it has no effect. */
const NO_CIRCLE = 10;
/** The distance between the first topic and the area beside it. */
const ZONE_MARGIN = 50;
/** The width of the tools at the left edge. */
const TOOLBAR_WIDTH = 76;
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

const pageArea = ({ viewport }: MindMap): Rect => Rect.at(new Point(), viewport.windowSize);

/** The hole that the veil gets for a step. Returns null while the step's target is missing. */
export function holeOf(step: TourStep, parts: ZoneParts): Hole | null {
  const { onMenu, zoneType, zoneSelector, zonePadding } = step;
  const { machine, ui } = parts;
  if (onMenu) return zoneSelector ? framed(ui.placeOf(zoneSelector), parts, zonePadding) : NO_HOLE;
  if (!zoneType || zoneType === 'none') return NO_HOLE;
  if (zoneType in ITEMS) {
    const item = itemOf(step, machine.map);
    const hole = item && framed(itemOnPage(item), parts, zonePadding);
    return isTimer(step) ? (hole ?? NO_HOLE) : hole;
  }
  if (zoneType === 'quickmenu') {
    const topic = machine.map.lastSelectedTopic;
    return topic && framed(quickMenuZoneOnPage(topic), parts, zonePadding);
  }
  const button = BUTTONS[zoneType];
  if (button) return buttonHole(button, parts);
  const side = AREAS[zoneType];
  if (side) return framed(dropArea(side, parts), parts, zonePadding);
  return framed(pageArea(machine.map), parts, zonePadding);
}

function framed(place: Rect | null, { machine }: ZoneParts, padding?: string): Hole | null {
  if (!place) return null;
  const rect = pad(place, padding);
  const least = machine.parts.settings.actionWasFinger ? MIN_SIZE.finger : MIN_SIZE.mouse;
  const middle = rect.getCenter();
  rect.width = Math.max(rect.width, least);
  rect.height = Math.max(rect.height, least);
  rect.setCenter(middle);
  return { rect, center: null, radius: NO_CIRCLE };
}

function buttonHole(button: QuickMenuAction, { machine }: ZoneParts): Hole | null {
  const circle = getQuickMenuActionGeometry(machine.map, button);
  if (!circle) return null;
  const center = machine.viewport.pageFromMap(circle.center);
  const edge = machine.viewport.pageFromMap(circle.center.plus(new Point(circle.radius, 0)));
  return { rect: null, center, radius: center.distanceTo(edge) };
}

/** Highlights the button of the quick menu that the step is about. */
export function lightButton({ zoneType = '' }: TourStep, map: MindMap): void {
  const button = BUTTONS[zoneType];
  if (button) map.overlays.quickMenuAction = button;
}

/** Beside the first topic; where the window is too narrow for that, below or above it. */
function dropArea(side: 1 | -1, { machine }: ZoneParts): Rect | null {
  const topic = firstTopic(machine.map);
  const frame = topic && itemOnPage(topic);
  // In the idle state nothing is being dragged any more: the press was lost.
  if (!frame || machine.isInState('IdleState')) return null;
  const page = pageArea(machine.map);
  const area = new Rect(0, 0, page.width / 4, page.height / 4);
  const { x, y } = frame.getCenter();
  area.setCenter(new Point(x + side * (frame.width / 2 + ZONE_MARGIN + area.width / 2), y));
  if (area.left >= TOOLBAR_WIDTH && area.right <= page.right) return area;
  area.width = page.width / 2;
  const middle = clamp(x, TOOLBAR_WIDTH + area.width / 2, page.width - area.width / 2);
  area.setCenter(new Point(middle, y + side * (frame.height / 2 + ZONE_MARGIN + area.height / 2)));
  return area;
}

/** Whether the step has had its effect. A tap may have hit a menu that covers the target instead. */
export function isReached(step: TourStep, { machine }: ZoneParts): boolean {
  const { zoneType = '', commandName, commandSelector } = step;
  const map = machine.map;
  if (zoneType === 'quickmenu') return map.overlays.quickMenu !== null;
  if (zoneType in BUTTONS) return !machine.isInState('IdleState');
  if (commandName !== 'tap') return true;
  if (zoneType in ITEMS) return itemOf(step, map)?.isSelected ?? true;
  return commandSelector !== 'only' || !map.lastSelectedItem;
}

/** Whether a step with "only" accepts a press on this item: the kind of line that the zone names, else only the empty map. */
export const isWanted = ({ zoneType }: TourStep, item: MapItem | null): boolean => {
  if (zoneType === 'relation') return isRelationship(item);
  return zoneType === 'boundary' ? isBoundary(item) : item === null;
};
