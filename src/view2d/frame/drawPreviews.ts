/** What lies over the map for a moment: previews of drags, the rubber band, the focus lens, the tooltip. */
import { HSLColor, RGBColor, toWebColor } from '../../foundation/colors/colors.ts';
import { Bezier } from '../../foundation/geometry/bezier.ts';
import { convexHull } from '../../foundation/geometry/hull.ts';
import type { SurfacePoint } from '../../foundation/geometry/point.ts';
import { Rect } from '../../foundation/geometry/rect.ts';
import type { MindMap } from '../../model/live/map.ts';
import { RelationshipShape } from '../../model/properties/enums.ts';
import { polygonPath, roundedRectPath } from '../../shapes/outlinePath.ts';
import type { CanvasPen } from '../canvas/canvasPen.ts';
import type { Pane } from '../canvas/surface.ts';
import { drawRelationshipPreview } from '../items/drawRelationship.ts';

const CHOSEN = '#6A76FF';
const RIM = 'darkblue';

/** The relationship that is being drawn out, already in the look that it will have. */
export function drawNewRelationship(pen: CanvasPen, map: MindMap): void {
  const { relationshipPreview } = map.overlays;
  if (!relationshipPreview) return;
  const style = map.nextRelationshipStyle;
  const bezier = Bezier.forPreview();
  bezier.startPoint = relationshipPreview.p1;
  bezier.endPoint = relationshipPreview.p2;
  const isLevel = style.relationshipShape.getValue() === RelationshipShape.normalAngledLineShape;
  bezier.recalculate(isLevel ? 0 : null);
  drawRelationshipPreview(pen, bezier, style);
}

export function drawTiePreview(pen: CanvasPen, { overlays: { tiePreview } }: MindMap): void {
  if (!tiePreview) return;
  const { p1, p2 } = tiePreview;
  pen.strokeLine(p1.x, p1.y, p2.x, p2.y, '#009999', 1);
}

export function drawPlaceMark(pen: CanvasPen, { overlays: { placeMark } }: MindMap): void {
  if (!placeMark) return;
  const frame = roundedRectPath(placeMark, 4);
  pen.strokePath(frame, 'lightgray', 1);
  pen.setAlpha(0.1);
  pen.fillPath(frame, 'gray');
  pen.resetAlpha();
}

/** The rubber band, and a line around all the topics that it has selected. */
export function drawSelectionRectangle(pen: CanvasPen, map: MindMap): void {
  const { selectionRectangle } = map.overlays;
  if (!selectionRectangle) return;
  pen.setAlpha(0.4);
  pen.fillRect(selectionRectangle, '#E5ECF3');
  pen.strokeRect(selectionRectangle, RIM, 1);
  const corners = map.selectedTopics.flatMap(({ box }) => box.rect.corners);
  if (corners.length > 2) pen.drawPath(polygonPath(convexHull(corners)), CHOSEN, RIM, 1);
  pen.resetAlpha();
}

/** The inverse of the background colour, for shadows and for the handle of the lens. */
export const contrastColor = (map: MindMap): string =>
  toWebColor(HSLColor.fromHex(map.bgColor.getValue()).invert().toHex());

/** How strong the veil is, and over which distance it grows from nothing, in map units. */
const VEIL = { opacity: 0.6, growth: 200 };
const RING = 10;

/** Veils everything but one topic, under a magnifying glass. `seen` is what the window shows of the map. */
export function drawFocusLens(pen: CanvasPen, map: MindMap, seen: Rect): void {
  const { focusLens, focusLensCenter, focusLensSize } = map.overlays;
  const box = map.lastSelectedTopic?.box;
  const flies = focusLensCenter && focusLensSize;
  const center = flies ? focusLensCenter : box?.center;
  const size = flies ? focusLensSize : box?.size;
  if (!focusLens || !center || !size) return;

  const radius = Math.SQRT2 * (10 + Math.max(size.width, size.height) / 2);
  const { r, g, b } = RGBColor.fromHex(map.bgColor.getValue());
  const veil = pen.context.createRadialGradient(
    center.x,
    center.y,
    radius,
    center.x,
    center.y,
    radius + VEIL.growth,
  );
  veil.addColorStop(0, `rgba(${r}, ${g}, ${b}, 0)`);
  veil.addColorStop(1, `rgba(${r}, ${g}, ${b}, ${VEIL.opacity})`);
  pen.fillRect(seen, veil);

  const color = contrastColor(map);
  pen.setAlpha(0.8);
  pen.strokeCircle(center.x, center.y, radius + RING / 2, color, RING);
  pen.turnAt(center.x, center.y, Math.PI / 4);
  pen.fillRect(new Rect(center.x + radius + RING, center.y, 200, RING), color);
  pen.inMap();
  pen.resetAlpha();
}

export interface Tip {
  readonly label: string;
  readonly position: SurfacePoint | null;
  readonly block: boolean;
}

const TIP_FONT = '16px Arial';

const TIP_HEIGHT = 25.6;
/** Free room between the words and the edge of the window. */
const TIP_MARGIN = 8;

/** Draws the tip beside the pointer, in the same size at every zoom, and completely inside the window. */
export function drawToolTip(pen: CanvasPen, map: MindMap, { label, position, block }: Tip, pane: Pane): void {
  if (block || !position) return;
  const pointer = position.dividedBy(pane.ratio);
  const width = map.ports.measurer.measureWidth(label, TIP_FONT) + 8;
  const x = Math.max(TIP_MARGIN, Math.min(pointer.x + 12, pane.width - width - TIP_MARGIN));
  const isLow = pointer.y + 18 + TIP_HEIGHT > pane.height;
  const y = isLow ? pointer.y - 18 - TIP_HEIGHT : pointer.y + 18;
  pen.inPage();
  pen.drawPath(roundedRectPath(new Rect(x, y, width, TIP_HEIGHT), 2), 'white', CHOSEN, 1);
  pen.alignText('start', 'top');
  pen.fillText(label, x + 4, y + 4.8, CHOSEN, TIP_FONT);
  pen.inMap();
}
