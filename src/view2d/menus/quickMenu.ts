/** The round menu at a topic's corner: draw out a relationship, draw out a topic, or see the topic's options. */
import { radToDeg } from '../../foundation/geometry/numbers.ts';
import { type MapPoint, type PagePoint, Point } from '../../foundation/geometry/point.ts';
import { Rect } from '../../foundation/geometry/rect.ts';
import { topicAt } from '../../model/live/hitTests.ts';
import { isAlive, isMapItem, type TopicParent } from '../../model/live/item.ts';
import type { MindMap } from '../../model/live/map.ts';
import { closeQuickMenu } from '../../model/live/overlays.ts';
import { topicsFromTop } from '../../model/live/walks.ts';
import { QuickMenuAction } from '../../model/properties/viewEnums.ts';
import type { Pen } from '../canvas/pen.ts';
import { canvasPicture } from '../canvas/sprites.ts';
import { onScreen, squareAround } from './menuScale.ts';
import { handleAt, isOnLabel, topicWithFoldSignAt } from './underPointer.ts';

/** The gap between a touched topic and its menu, in map units. */
const CLEARANCE = 4;
/** What the page's tools take at the upper and left edges of the window, in page pixels. */
const TOOLS = { height: 64, width: 60 };

/** A hand that holds the mouse still may move it this far, in page pixels. */
const REST_DISTANCE = 6;

const radiusOf = (map: MindMap) => onScreen(map, map.ports.settings.quickMenuRadius);

/** The angles of a button: above `from`, up to and including `to`. In degrees, clockwise from the left. */
type Sector = readonly [action: QuickMenuAction, from: number, to: number];

const SECTORS: Record<'right' | 'left', readonly Sector[]> = {
  right: [
    [QuickMenuAction.createRelationshipByDrag, 0, 135],
    [QuickMenuAction.menuOptions, -90, 0],
  ],
  left: [
    [QuickMenuAction.createRelationshipByDrag, 45, 180],
    [QuickMenuAction.menuOptions, -180, -90],
  ],
};

/** The button under a point. */
export function hitTestQuickMenu(map: MindMap, point: MapPoint): QuickMenuAction {
  const { quickMenu: center, quickMenuRight } = map.overlays;
  if (!center || center.distanceTo(point) > radiusOf(map)) return QuickMenuAction.none;
  const angle = radToDeg(point.angle(center));
  const sectors = SECTORS[quickMenuRight ? 'right' : 'left'];
  const sector = sectors.find(([, from, to]) => angle > from && angle <= to);
  return sector ? sector[0] : QuickMenuAction.createTopicByDrag;
}

/** Offsets of the buttons' centres from the menu's, in radii. */
const BUTTONS: Partial<Record<QuickMenuAction, Point>> = {
  [QuickMenuAction.createRelationshipByDrag]: new Point(-0.22, -0.5),
  [QuickMenuAction.createTopicByDrag]: new Point(0.45, 0.19),
  [QuickMenuAction.menuOptions]: new Point(-0.4, 0.4),
};

/** The circle around a button, for the guided tour; none while the menu is closed. */
export function getQuickMenuActionGeometry(
  map: MindMap,
  action: QuickMenuAction,
): { center: MapPoint; radius: number } | null {
  const { quickMenu, quickMenuRight } = map.overlays;
  const offset = BUTTONS[action];
  if (!quickMenu || !offset) return null;
  const radius = radiusOf(map);
  // At a left corner the menu is mirrored.
  const [x, y] = [(quickMenuRight ? radius : -radius) * offset.x, radius * offset.y];
  return { center: quickMenu.plus(new Point(x, y)), radius: 0.36 * radius };
}

/** Highlights the button under a point, and returns it. */
export function highlightQuickMenu(map: MindMap, point: MapPoint): QuickMenuAction {
  map.overlays.quickMenuAction = hitTestQuickMenu(map, point);
  return map.overlays.quickMenuAction;
}

/** The menu stays open in the whole square around it. */
export const isNearQuickMenu = (map: MindMap, point: MapPoint): boolean =>
  map.overlays.quickMenu !== null && isInSquare(point, map.overlays.quickMenu, radiusOf(map));

/** Opens the menu of the item near whose corner the pointer is, if there is one. */
export function openQuickMenuNear(map: MindMap, point: MapPoint, isTouch = false): void {
  const found = findInQuickMenuZone(map, point, radiusOf(map), isTouch);
  if (!found || (!isTouch && topicAt(map, point))) return;
  open(map, found, isTouch);
  if (!highlightQuickMenu(map, point) && isTouch)
    map.overlays.quickMenuAction = QuickMenuAction.createTopicByDrag;
}

/**
 * Opens the menu of a topic that was touched: beside a corner, since a finger has to reach the topic too. It is the
 * right upper one, unless the menu would leave the window there or lie beneath the page's tools. Where neither side has
 * room, it moves in over the topic.
 */
export function openQuickMenuOf(map: MindMap, item: TopicParent): void {
  const { viewport } = map;
  const radius = radiusOf(map);
  const direction = Math.SQRT1_2 * radius + CLEARANCE;
  const above = (right: boolean) =>
    item.getQuickMenuPoint(right).plus(new Point(right ? direction : -direction, -direction));
  const edgeOf = (side: boolean) =>
    viewport.getCurrentMatrix().transform(above(side).plus(new Point(side ? radius : -radius, -radius)));
  const edge = edgeOf(true);
  const beyond = Math.max(0, edge.x - viewport.windowSize.width);
  const right = beyond === 0 || edgeOf(false).x < TOOLS.width;
  open(map, { item, right }, true);
  // The lower corner lies opposite the upper one of the other side.
  const below = () => item.getAnchor().times(2).minus(above(!right));
  const place = edge.y >= TOOLS.height ? above(right) : below();
  map.overlays.quickMenu = place.minus(new Point(right ? beyond / viewport.scale : 0, 0));
}

/** Notes the open menu, a button of which the mouse has just clicked at this point, for `reopenClickedMenu`. */
export function noteClickedMenu(map: MindMap, action: QuickMenuAction, point: MapPoint): void {
  const { quickMenu, quickMenuItem: item, quickMenuRight: right } = map.overlays;
  const toPage = map.viewport.getCurrentMatrix();
  const places = quickMenu && { center: toPage.transform(quickMenu), mouse: toPage.transform(point) };
  map.overlays.clickedMenu = places && item && { item, right, action, ...places, selected: null };
}

/**
 * Many people click "+" several times in a row, or type a text in between, and let the mouse rest. So the menu opens again where
 * the mouse is, even if the view or the item has moved since. Whoever moves on to a topic, a fold sign or the handle of a new
 * relationship means that, and away from its item, the menu would seem to be that of another one.
 */
export function reopenClickedMenu(map: MindMap, point: MapPoint): void {
  const { overlays } = map;
  const menu = overlays.clickedMenu;
  if (!menu) return;
  const { item, right } = menu;
  const center = mapFromPage(map, menu.center);
  const isSame = (a: MapPoint, b: MapPoint) => a.distanceTo(b) <= onScreen(map, REST_DISTANCE);
  const isResting = isSame(mapFromPage(map, menu.mouse), point);
  const isOnMenu = isInSquare(point, center, radiusOf(map)) && isSame(item.getQuickMenuPoint(right), center);
  if (
    isMapItem(item) &&
    isAlive(item) &&
    item.isVisible &&
    !handleAt(map, point) &&
    (isResting || (isOnMenu && !isOnItem(map, point)))
  ) {
    open(map, menu, false);
    overlays.clickedMenu = menu;
    overlays.quickMenu = center;
    highlightQuickMenu(map, point);
  } else {
    overlays.clickedMenu = null;
    closeQuickMenu(map);
  }
}

/** Whether there is something to click which a menu at this point would cover: a topic, a label or a fold sign. */
export const isOnItem = (map: MindMap, point: MapPoint): boolean =>
  Boolean(topicAt(map, point) || isOnLabel(map, point) || topicWithFoldSignAt(map, point));

const mapFromPage = ({ viewport }: MindMap, point: PagePoint): MapPoint =>
  viewport.getCurrentMatrix().invert().transform(point);

interface MenuPlace {
  item: TopicParent;
  /** At its right corner, else at the left one. */
  right: boolean;
}

function open(map: MindMap, { item, right }: MenuPlace, isTouch: boolean): void {
  map.ports.settings.actionWasFinger = isTouch;
  map.overlays.clickedMenu = null;
  map.overlays.quickMenu = item.getQuickMenuPoint(right);
  map.overlays.quickMenuItem = item;
  map.overlays.quickMenuRight = right;
  map.overlays.quickMenuAction = QuickMenuAction.none;
}

/** The item whose menu would open there. `extraArea` also takes the inside of topics. */
export function findInQuickMenuZone(
  map: MindMap,
  point: MapPoint,
  radius: number,
  extraArea: boolean,
): MenuPlace | null {
  const topic = findTopic(map, point, radius, extraArea);
  if (topic || !map.ports.settings.quickRB) return topic;
  const isNear = (item: TopicParent) => item.isVisible && item.isInQuickMenuZone(point, radius, true);
  const line = map.relationships.find(isNear);
  if (line) return { item: line, right: true };
  for (const { boundaries } of topicsFromTop(map)) {
    const boundary = boundaries.find(isNear);
    if (boundary) return { item: boundary, right: true };
  }
  return null;
}

/**
 * Runs at every move of the pointer, so topics that are further away are skipped quickly. If the map is zoomed out, many
 * corners are within reach: the nearest one counts.
 */
function findTopic(map: MindMap, point: MapPoint, radius: number, extraArea: boolean): MenuPlace | null {
  let nearest: MenuPlace | null = null;
  let shortest = Number.POSITIVE_INFINITY;
  for (const topic of map.topics) {
    const { rect } = topic.box;
    // Both corners lie on the rectangle or inside it.
    if (point.x < rect.left - radius || point.x > rect.right + radius) continue;
    if (point.y < rect.top - radius || point.y > rect.bottom || !topic.isVisible) continue;
    const right = topic.isInQuickMenuZone(point, radius, true);
    const left = !right && topic.isInQuickMenuZone(point, radius, false);
    const isAtCorner = right || left;
    if (!isAtCorner && !(extraArea && rect.contains(point))) continue;
    const distance = isAtCorner ? topic.getQuickMenuPoint(right).distanceTo(point) : Number.POSITIVE_INFINITY;
    if (nearest && distance >= shortest) continue;
    nearest = { item: topic, right: !left };
    shortest = distance;
  }
  return nearest;
}

const isInSquare = (point: Point, center: Point, half: number) =>
  Math.abs(point.x - center.x) <= half && Math.abs(point.y - center.y) <= half;

/** The size of a cell in the sprite sheets: a column for each highlighted button, a row for released and one for pressed ones. */
const CELL = 88;
const COLUMNS = [
  QuickMenuAction.none,
  QuickMenuAction.menuOptions,
  QuickMenuAction.createRelationshipByDrag,
  QuickMenuAction.createTopicByDrag,
];

export function drawQuickMenu(pen: Pen, map: MindMap): void {
  const { quickMenu, quickMenuRight, quickMenuAction, clickedMenu } = map.overlays;
  if (!quickMenu) return;
  // While the view glides, that menu stays under the mouse.
  const center = clickedMenu ? mapFromPage(map, clickedMenu.center) : quickMenu;
  const radius = radiusOf(map);
  // The sheets are named after the side of the menu on which the topic lies.
  const sheet = canvasPicture(quickMenuRight ? 'mySprite_qmenuleft2x' : 'mySprite_qmenuright2x');
  const row = map.ports.settings.actionDown ? 1 : 0;
  const cell = new Rect(COLUMNS.indexOf(quickMenuAction) * CELL, row * CELL, CELL, CELL);
  pen.sprite(sheet, cell, squareAround(center, radius));
}
