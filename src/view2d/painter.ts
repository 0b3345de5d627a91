/** Draws the map: first everything is brought up to date, then drawn layer by layer. */
import type { MatrixF } from '../foundation/matrix.ts';
import { calcBoundaries, stableOrderAllBoundariesByLevel } from '../model/live/boundaryOrder.ts';
import type { PMapDocument } from '../model/live/map.ts';
import { calcRelationships } from '../model/live/relationshipGeometry.ts';
import { topicsFromBottom } from '../model/live/walks.ts';
import { extract } from '../presentation/liveliness/viewMatrix.ts';
import { drawBackground } from './background.ts';
import { drawBoundary } from './items/boundary.ts';
import { drawRelationship } from './items/relationship.ts';
import { drawTie } from './items/tie.ts';
import { drawTopic } from './items/topic.ts';
import { drawAlternateMenu } from './menus/alternateMenu.ts';
import { drawQuickMenu } from './menus/quickMenu.ts';
import { drawReaderMenu } from './menus/readerMenu.ts';
import { drawReParentMenu } from './menus/reParentMenu.ts';
import { drawResizeImageMenu } from './menus/resizeImageMenu.ts';
import { drawTieMenu } from './menus/tieMenu.ts';
import {
  contrastColor,
  drawFocusLens,
  drawLineMover,
  drawPlaceHolder,
  drawRelationMover,
  drawSelectionRectangle,
  drawToolTip,
  type Tip,
} from './overlays.ts';
import type { Pen, PenView, Shadow } from './pen.ts';
import type { Pane } from './surface.ts';
import { visibleArea } from './viewport.ts';

/**
 * `drawOverlays` has to get the same view as the `drawMap` call before it, or the area it works
 * out for the lens won't match the picture below.
 */
export interface View {
  /** From map units to page pixels. */
  matrix: MatrixF;
  /**
   * Width and height bound what is seen, in page pixels; `ratio` is the number of canvas pixels
   * for each of them.
   */
  pane: Pane;
}

/** One picture of the map, without anything that lies over it for a moment. */
export function drawMap(pen: Pen, map: PMapDocument, { matrix, pane }: View, more?: Partial<PenView>): void {
  // `skipCalc` spares the boundaries only: relationships are calculated for each picture.
  if (!map.ports.frames.skipCalc) calcBoundaries(map);
  calcRelationships(map);

  // `more` is spread last, so a caller can add to these values or replace them.
  pen.begin({ matrix, ratio: pane.ratio, shadow: shadowOf(map, matrix, pane), ...more });
  drawBackground(pen, map, matrix, pane);
  // Reversed, so that the first boundary in the order is painted last and lies on top of the
  // others.
  for (const boundary of stableOrderAllBoundariesByLevel(map).reverse()) drawBoundary(pen, boundary);
  const topics = topicsFromBottom(map);
  // All ties come before the first topic, so that no tie runs across one. They aren't tested
  // against the visible area, since a tie can cross it while its topic lies outside.
  for (const topic of topics) drawTie(pen, topic);
  // Unselected relationships pass beneath the topics; the selected ones follow after them, on top.
  drawRelationships(pen, map, false);
  // In map units, like the boxes of the topics it is compared with.
  const seen = visibleArea(matrix, pane);
  for (const topic of topics) if (topic.box.rect.isIntersecting(seen)) drawTopic(pen, topic);
  drawRelationships(pen, map, true);
}

/** What the user is doing with the map just now; drawn after it. */
export function drawOverlays(pen: Pen, map: PMapDocument, { matrix, pane }: View, tip: Tip): void {
  // Doesn't begin the pen anew, so it relies on what `drawMap` has set up. Later calls cover
  // earlier ones, and the tooltip lies over all.
  drawRelationMover(pen, map);
  drawTieMenu(pen, map);
  drawQuickMenu(pen, map);
  drawAlternateMenu(pen, map);
  drawLineMover(pen, map);
  drawReParentMenu(pen, map);
  drawResizeImageMenu(pen, map);
  drawPlaceHolder(pen, map);
  drawSelectionRectangle(pen, map);
  drawFocusLens(pen, map, visibleArea(matrix, pane));
  drawReaderMenu(pen, map);
  drawToolTip(pen, map, tip, pane.ratio);
}

function drawRelationships(pen: Pen, map: PMapDocument, isSelected: boolean): void {
  for (const relationship of map.relationships) {
    if (relationship.isVisible && relationship.isSelected === isSelected) drawRelationship(pen, relationship);
  }
}

/** As long as everything else: shadows grow with the map. */
function shadowOf(map: PMapDocument, matrix: MatrixF, { ratio }: Pane): Shadow | undefined {
  if (map.ports.frames.skipShadow) return undefined;
  const { scaleX, scaleY } = extract(matrix);
  // Canvas shadows ignore the transformation, so ratio and scale are multiplied in here. With
  // ratio 2 and both scales 0.5, blur is 10 * 2 * 1 = 20 and each offset 5 * 2 * 0.5 = 5.
  return {
    color: contrastColor(map),
    blur: 10 * ratio * (scaleX + scaleY),
    dx: 5 * ratio * scaleX,
    dy: 5 * ratio * scaleY,
  };
}
