/** What lies behind the map: its colour, a background picture, and a foreground picture on top of that. */

import { MAP_LAYER, type Opacity } from '../../animation/fades.ts';
import { parallaxByFactor, scaledAndMoved, valuesOf } from '../../animation/viewMatrix.ts';
import { Matrix } from '../../foundation/geometry/matrix.ts';
import { type PagePoint, Point, Size } from '../../foundation/geometry/point.ts';
import { Rect } from '../../foundation/geometry/rect.ts';
import type { MindMap } from '../../model/live/map.ts';
import { opacityOfTransparency } from '../../model/live/measures/penWidths.ts';
import type { Picture } from '../../model/live/ports.ts';
import { BackgroundPlacement, BackgroundTransform } from '../../model/properties/enums.ts';
import type { CanvasPen } from '../canvas/canvasPen.ts';
import { inkOf } from '../canvas/ink.ts';
import type { Pane } from '../canvas/surface.ts';
import type { FrameView } from './painter.ts';

interface Ground {
  pen: CanvasPen;
  picture: Picture;
  pane: Pane;
  /** The view's matrix, without rotation and skew if the picture shall not follow these. */
  matrix: Matrix;
  /** The place of the map's origin on the page as long as the view hasn't been moved. */
  rest: PagePoint;
}

type Placement = (ground: Ground) => void;

const sizeOf = ({ naturalWidth, naturalHeight }: Picture) => new Size(naturalWidth, naturalHeight);

/** In its natural size; the corner stands on a whole number, so that an unzoomed picture stays sharp. */
function drawAround({ pen, picture }: Ground, center: Point): void {
  const { width, height } = sizeOf(picture);
  const corner = new Point(center.x - Math.trunc(width / 2), center.y - Math.trunc(height / 2));
  pen.image(picture, Rect.at(corner, sizeOf(picture)));
}

const onMap: Placement = (ground) => {
  ground.pen.inMapBy(ground.matrix);
  drawAround(ground, new Point());
};

/** Moves slower than the map. */
const withParallax: Placement = (ground) => {
  const { pen, matrix, rest } = ground;
  pen.inMapBy(matrix);
  drawAround(ground, parallaxByFactor(valuesOf(matrix), rest));
};

/** Tiles that begin at the map's origin. A mirrored grid of tiles covers the same places with mirrored pictures. */
const tiled =
  (flipX: 1 | -1, flipY: 1 | -1): Placement =>
  ({ pen, picture, pane, matrix }) =>
    pen.tiles(picture, matrix.getCopy().scalePrepend(flipX, flipY), pane);

const onScreenTiled: Placement = ({ pen, picture, pane }) => pen.tiles(picture, Matrix.identity, pane);

const onScreenCenter: Placement = (ground) => {
  const { pen, pane } = ground;
  pen.inPage();
  drawAround(ground, new Point(pane.width / 2, pane.height / 2));
};

/** Scaled to the window, by a factor that is chosen from those of its width and its height. */
const onScreenScaled =
  (choose: (a: number, b: number) => number): Placement =>
  ({ pen, picture, pane }) => {
    const size = sizeOf(picture);
    const rect = Rect.at(new Point(), size.times(choose(pane.width / size.width, pane.height / size.height)));
    rect.setCenter(new Point(pane.width / 2, pane.height / 2));
    pen.inPage();
    pen.image(picture, rect);
  };

const onScreenStretched: Placement = ({ pen, picture, pane }) => {
  pen.inPage();
  pen.image(picture, new Rect(0, 0, pane.width, pane.height));
};

const BACKGROUND: Record<BackgroundPlacement, Placement> = {
  [BackgroundPlacement.centerBackground]: onMap,
  [BackgroundPlacement.normalBackground]: tiled(1, 1),
  [BackgroundPlacement.flipBackgroundHorizontally]: tiled(-1, 1),
  [BackgroundPlacement.flipBackgroundVertically]: tiled(1, -1),
  [BackgroundPlacement.flipBackgroundHorizontallyAndVertically]: tiled(-1, -1),
  [BackgroundPlacement.fitBackground]: onScreenScaled(Math.min),
  [BackgroundPlacement.fillBackground]: onScreenScaled(Math.max),
  [BackgroundPlacement.stretchBackground]: onScreenStretched,
  [BackgroundPlacement.fixedOnScreen]: onScreenTiled,
};

const FOREGROUND: Record<BackgroundTransform, Placement> = {
  [BackgroundTransform.fixedOnMap]: onMap,
  [BackgroundTransform.fixedOnMapSK]: onMap,
  [BackgroundTransform.fixedOnScreen]: onScreenCenter,
  [BackgroundTransform.parallax]: withParallax,
  [BackgroundTransform.parallaxSK]: withParallax,
};

/** These always turn and skew with the map. */
const ALWAYS_TURNS: ReadonlySet<BackgroundTransform> = new Set([
  BackgroundTransform.fixedOnMapSK,
  BackgroundTransform.parallaxSK,
]);

interface BackgroundLayer {
  strength: Opacity | undefined;
  picture: Picture | undefined;
  placement: Placement | undefined;
  /** In percent. */
  transparency: number;
  /** It turns and skews with the map. */
  turns: boolean;
}

/** Everything needed to draw the background, as it is now. */
export interface Background {
  readonly color: string;
  readonly strength: Opacity | undefined;
  readonly layers: readonly BackgroundLayer[];
}

export const backgroundOf = (map: MindMap): Background => ({
  color: inkOf(map.bgColor.getValue()).web,
  strength: map.opacities[MAP_LAYER.color],
  layers: layersOf(map),
});

function layersOf(map: MindMap): BackgroundLayer[] {
  const transform = map.fgImageTransform.getValue();
  return [
    {
      strength: map.opacities[MAP_LAYER.background],
      picture: map.backgroundImage.picture,
      placement: BACKGROUND[map.bgImagePlacement.getValue()],
      transparency: map.bgimageTransparency.getValue(),
      turns: map.bgIsTransformable.getValue(),
    },
    {
      strength: map.opacities[MAP_LAYER.foreground],
      picture: map.foregroundImage.picture,
      placement: FOREGROUND[transform],
      transparency: map.fgimageTransparency.getValue(),
      turns: map.fgIsTransformable.getValue() || ALWAYS_TURNS.has(transform),
    },
  ];
}

/** Covers the whole surface, so it needn't be cleared before. */
export function drawBackground(pen: CanvasPen, background: Background, view: FrameView): void {
  const { matrix, pane, rest = new Point(pane.width / 2, pane.height / 2) } = view;
  pen.inPage();
  pen.fade(background.strength);
  pen.fillRect(new Rect(0, 0, pane.width, pane.height), background.color);
  for (const { strength, picture, placement, transparency, turns } of background.layers) {
    if (!placement || !picture || !pen.canDraw(picture)) continue;
    pen.fade(strength, opacityOfTransparency(transparency));
    placement({ pen, picture, pane, rest, matrix: turns ? matrix : scaledAndMoved(valuesOf(matrix)) });
  }
  pen.resetAlpha();
  pen.inMap();
}
