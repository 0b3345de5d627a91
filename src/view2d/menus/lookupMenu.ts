/** Two buttons above the selected topic that search the web for it: look up, and explore. */
import { type MapPoint, Point } from '../../foundation/geometry/point.ts';
import { Rect } from '../../foundation/geometry/rect.ts';
import type { Topic } from '../../model/live/items/topic.ts';
import type { MindMap } from '../../model/live/map.ts';
import { LookupMenuAction } from '../../model/properties/viewEnums.ts';
import type { Pen } from '../canvas/pen.ts';
import { canvasPicture } from '../canvas/sprites.ts';
import { squareAround } from './menuScale.ts';

/** In page pixels, like the places of the buttons: this menu does not grow for fingers. */
const HIT_RADIUS = 20;
/** The size of a cell in the sprite sheet. */
const CELL = 88;

interface Button {
  action: LookupMenuAction;
  center: MapPoint;
}

function layout({ x, y }: MapPoint, scale: number): [Button, Button] {
  return [
    { action: LookupMenuAction.lookUp, center: new Point(x - 50 / scale, y - 40 / scale) },
    { action: LookupMenuAction.exploreMinimal, center: new Point(x + 50 / scale, y - 40 / scale) },
  ];
}

const anchorOn = ({ box: { rect } }: Topic): MapPoint => new Point((rect.left + rect.right) / 2, rect.top);

/** The topic that the web may be searched for: the last selected one. */
export const topicToLookUp = ({ ports, surroundings, selectedTopics }: MindMap): Topic | null =>
  (ports.settings.isAnonymousUser && surroundings.enrichmentIsOn() && selectedTopics.at(-1)) || null;

/** Opens the menu above the topic that may be looked up, with this button highlighted. Without one, closes it. */
export function openLookupMenu(map: MindMap, action = LookupMenuAction.none): void {
  map.overlays.lookupMenu = topicToLookUp(map);
  map.overlays.lookupMenuAction = map.overlays.lookupMenu ? action : LookupMenuAction.none;
}

export function closeLookupMenu(map: MindMap): void {
  map.overlays.lookupMenu = null;
  map.overlays.lookupMenuAction = LookupMenuAction.none;
}

/** Highlights the button under a point, and returns it. */
export function highlightLookupMenu(map: MindMap, point: MapPoint): LookupMenuAction {
  const { lookupMenu } = map.overlays;
  if (!lookupMenu) return LookupMenuAction.none;
  const scale = map.viewport.scale;
  const button = layout(anchorOn(lookupMenu), scale).find(
    ({ center }) => center.distanceTo(point) <= HIT_RADIUS / scale,
  );
  map.overlays.lookupMenuAction = button?.action ?? LookupMenuAction.none;
  return map.overlays.lookupMenuAction;
}

export function drawLookupMenu(pen: Pen, map: MindMap): void {
  const { lookupMenu, lookupMenuAction } = map.overlays;
  if (!lookupMenu) return;
  const anchor = anchorOn(lookupMenu);
  const scale = map.viewport.scale;
  const buttons = layout(anchor, scale);
  const start = Math.min(25, 25 / scale);
  for (const { center } of buttons) {
    const side = Math.sign(center.x - anchor.x);
    pen.strokeLine(anchor.x + side * start, anchor.y, center.x, center.y, '#979696', 2 / scale);
  }
  const half = map.ports.settings.quickMenuRadius / scale;
  buttons.forEach(({ action, center }, column) => {
    const cell = new Rect(column * CELL, action === lookupMenuAction ? CELL : 0, CELL, CELL);
    pen.sprite(canvasPicture('mySprite_altmenu'), cell, squareAround(center, half));
  });
}
