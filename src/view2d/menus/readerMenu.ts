/** The viewer's toolbar at the top left of the window. Its measures are in page pixels. */

import type { PagePoint } from '../../foundation/geometry/point.ts';
import { Rect } from '../../foundation/geometry/rect.ts';
import { PageMode } from '../../foundation/pageMode.ts';
import type { Settings } from '../../foundation/settings.ts';
import type { MindMap } from '../../model/live/map.ts';
import { ReaderMenuAction } from '../../model/properties/viewEnums.ts';
import { roundedRectPath } from '../../shapes/outlinePath.ts';
import type { Pen } from '../canvas/pen.ts';
import { canvasPicture } from '../canvas/sprites.ts';

/** From top to bottom, both on the toolbar and on its sprite sheet. */
const BUTTONS = [
  ReaderMenuAction.Tessaly,
  ReaderMenuAction.zoomPlus,
  ReaderMenuAction.zoomMinus,
  ReaderMenuAction.center,
  ReaderMenuAction.fit,
  ReaderMenuAction.presentCreation,
];
const SIDE = 32;

/** The viewer modes that show the toolbar. */
export const hasReaderMenu = ({ pageMode }: Pick<Settings, 'pageMode'>): boolean =>
  pageMode >= PageMode.readOnly && pageMode <= PageMode.minimal;

/** The first button leads out of the map. It is left out on a standalone page without an address for it. */
const buttonsOf = ({ ports: { settings } }: MindMap) =>
  BUTTONS.filter(
    (button) => button !== ReaderMenuAction.Tessaly || !settings.standsAlone || settings.gettingStartedUrl,
  );

/** On touch screens, the page has larger buttons for the same, unless a host has replaced them by its own. */
const isForFingers = ({ hideBottomMenus }: Settings): boolean =>
  !hideBottomMenus && globalThis.matchMedia?.('(pointer: coarse)').matches;

export function offerReaderMenu(map: MindMap): void {
  const { settings } = map.ports;
  map.overlays.readerMenu = hasReaderMenu(settings) && !isForFingers(settings);
  map.overlays.readerMenuAction = ReaderMenuAction.none;
}

export function hideReaderMenu(map: MindMap): void {
  map.overlays.readerMenu = false;
  map.overlays.readerMenuAction = ReaderMenuAction.none;
}

/** Highlights the button under a point, and returns it. On the line between two buttons, the upper one counts. */
export function highlightReaderMenu(map: MindMap, { x, y }: PagePoint): ReaderMenuAction {
  if (!map.overlays.readerMenu) return ReaderMenuAction.none;
  const row = Math.max(0, Math.ceil(y / SIDE) - 1);
  const isInside = x >= 0 && x <= SIDE && y >= 0;
  map.overlays.readerMenuAction = (isInside && buttonsOf(map)[row]) || ReaderMenuAction.none;
  return map.overlays.readerMenuAction;
}

export function drawReaderMenu(pen: Pen, map: MindMap): void {
  const { overlays } = map;
  if (!overlays.readerMenu) return;
  const buttons = buttonsOf(map);
  pen.inPage();
  pen.setAlpha(0.9);
  pen.drawPath(
    roundedRectPath(new Rect(0, 0, SIDE, SIDE * buttons.length), 2),
    'rgba(83, 182, 128, 1)',
    '#009444',
    1,
  );
  buttons.forEach((action, row) => {
    const column = action === overlays.readerMenuAction ? 1 : 0;
    const cell = new Rect(column * SIDE, BUTTONS.indexOf(action) * SIDE, SIDE, SIDE);
    pen.sprite(canvasPicture('mySprite_readermenu'), cell, new Rect(0, row * SIDE, SIDE, SIDE));
  });
  pen.resetAlpha();
  pen.inMap();
}
