import type { QLineF } from '../../foundation/line.ts';
import type { MapPoint } from '../../foundation/point.ts';
import { RectF } from '../../foundation/rect.ts';

/** What is drawn over the map for a moment: previews of a drag, menus on the canvas, the place of the next topic. */
export class MapOverlays {
  selectionRectangle: RectF | null = null;
  /** Preview of the tie to a topic that is being drawn out. */
  lineMover: QLineF | null = null;
  /** Preview of a relationship that is being drawn out. */
  relationMover: QLineF | null = null;
  quickMenu: MapPoint | null = null;
  tieMenu: MapPoint | null = null;
  placeHolder: RectF | null = null;
  /** Outlives the placeholder: content without a target is pasted there. */
  lastPlaceHolder = new RectF(0, 0, 0, 0);
}
