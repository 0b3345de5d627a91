/** Draws the map: first everything is brought up to date, then drawn layer by layer. */

import { valuesOf } from '../../animation/viewMatrix.ts';
import type { Matrix } from '../../foundation/geometry/matrix.ts';
import type { PagePoint } from '../../foundation/geometry/point.ts';
import type { MindMap } from '../../model/live/map.ts';
import { updateOutlines } from '../../model/live/measures/boundaryOrder.ts';
import { updateRelationships } from '../../model/live/relationships/relationshipGeometry.ts';
import type { CanvasPen, PenView, Shadow } from '../canvas/canvasPen.ts';
import type { Pane } from '../canvas/surface.ts';
import { drawLookupMenu } from '../menus/lookupMenu.ts';
import { drawQuickMenu } from '../menus/quickMenu.ts';
import { drawReaderMenu } from '../menus/readerMenu.ts';
import { drawReParentMenu } from '../menus/reParentMenu.ts';
import { drawResizeImageMenu } from '../menus/resizeImageMenu.ts';
import { drawTieMenu } from '../menus/tieMenu.ts';
import { backgroundOf, drawBackground } from './background.ts';
import type { PictureUpdate } from './currentPicture.ts';
import {
  contrastColor,
  drawFocusLens,
  drawNewRelationship,
  drawPlaceMark,
  drawSelectionRectangle,
  drawTiePreview,
  drawToolTip,
  type Tip,
} from './drawPreviews.ts';
import type { ItemsLayer } from './itemsLayer.ts';
import { MapPicture } from './mapPicture.ts';
import { visibleArea } from './sight.ts';

export interface FrameView {
  /** From map units to page pixels. */
  readonly matrix: Matrix;
  readonly pane: Pane;
  /** The matrix at which a running animation of the view will end. */
  readonly goal?: Matrix | undefined;
  /** Where the map's origin is as long as the view hasn't been moved. By default the middle; the page's tools may shift it. */
  readonly rest?: PagePoint;
  /** Leaves out pictures that would make the surface unreadable. */
  readonly isForPng?: boolean;
}

/** Recalculates the boundaries and relationships, and creates a picture of the map. */
export function mapPictureOf(map: MindMap): MapPicture {
  updateOutlines(map);
  updateRelationships(map);
  return new MapPicture(map);
}

/** Draws the map without its menus and other overlays. */
export function drawMap(pen: CanvasPen, map: MindMap, view: FrameView, picture = mapPictureOf(map)): void {
  pen.begin(penViewOf(map, view));
  drawBackground(pen, backgroundOf(map), view);
  picture.draw(pen, visibleArea(view.matrix, view.pane));
}

/**
 * Draws a frame of the map without its overlays. The items have a surface of their own, which is redrawn only where necessary.
 * With `mayWait`, the old look stays until a new one of the whole map is ready. Returns false if the canvas can stay exactly as
 * it is meanwhile.
 */
export function drawFrame(
  pen: CanvasPen,
  map: MindMap,
  view: FrameView,
  renewed: PictureUpdate,
  items: ItemsLayer,
  mayWait: boolean,
): boolean {
  const penView = penViewOf(map, view);
  const ready = mayWait ? items.drawDraft(renewed, penView, view.pane) : renewed;
  if (!ready && items.isLastView(penView)) return false;
  if (ready) items.background = backgroundOf(map);
  items.goal = view.goal && penViewOf(map, { ...view, matrix: view.goal });
  pen.begin(penView);
  if (items.background) drawBackground(pen, items.background, view);
  items.draw(pen, ready, penView, view.pane);
  return true;
}

/** Draws menus, tips and previews of what the user is doing. To be called after the map was drawn. */
export function drawOverlays(pen: CanvasPen, map: MindMap, { matrix, pane }: FrameView, tip: Tip): void {
  drawNewRelationship(pen, map);
  drawTieMenu(pen, map);
  drawQuickMenu(pen, map);
  drawLookupMenu(pen, map);
  drawTiePreview(pen, map);
  drawReParentMenu(pen, map);
  drawResizeImageMenu(pen, map);
  drawPlaceMark(pen, map);
  drawSelectionRectangle(pen, map);
  drawFocusLens(pen, map, visibleArea(matrix, pane));
  drawReaderMenu(pen, map);
  drawToolTip(pen, map, tip, pane);
}

const penViewOf = (map: MindMap, view: FrameView): PenView => ({
  matrix: view.matrix,
  ratio: view.pane.ratio,
  shadow: shadowOf(map, view),
  isForPng: view.isForPng ?? false,
});

/** The opacity of shadows, as two hex digits: opaque ones would be more conspicuous than the topics that cast them. */
const SHADE = '50';

/** Shadows grow with the map. */
function shadowOf(map: MindMap, { matrix, pane: { ratio } }: FrameView): Shadow | undefined {
  if (map.ports.frames.skipShadow) return undefined;
  const { scaleX, scaleY } = valuesOf(matrix);
  return {
    color: contrastColor(map) + SHADE,
    blur: 10 * ratio * (scaleX + scaleY),
    dx: 5 * ratio * scaleX,
    dy: 5 * ratio * scaleY,
  };
}
