/** Draws the pictures beside a topic's text. The place of one that hasn't loaded yet stays empty. */

import { ITEM_LAYER } from '../../animation/fades.ts';
import { type MapPoint, Point } from '../../foundation/geometry/point.ts';
import { Rect } from '../../foundation/geometry/rect.ts';
import type { Topic } from '../../model/live/items/topic.ts';
import { ELEMENT_MARGIN, ICON_SIZE, INDICATOR_SIZE } from '../../model/live/measures/topicMeasures.ts';
import type { Picture } from '../../model/live/ports.ts';
import { IndicatorType } from '../../model/properties/viewEnums.ts';
import type { Pen } from '../canvas/pen.ts';
import { type CanvasPicture, canvasPicture } from '../canvas/sprites.ts';

/**
 * A kind may lack an entry. Its lookup then gives undefined, but it still takes up a place in the
 * row of indicators.
 */
const INDICATORS: { readonly [K in IndicatorType]?: CanvasPicture } = {
  [IndicatorType.link]: 'myInd_link',
  [IndicatorType.note]: 'myInd_note',
  [IndicatorType.customProperty]: 'myInd_cp',
};

function indicatorPicture(kind: IndicatorType): Picture | undefined {
  const id = INDICATORS[kind];
  return id && canvasPicture(id);
}

/** The place of the next picture. One object is reused for all, as a frame may draw thousands. */
const place = new Rect();

/**
 * Overwrites the shared rectangle, so it has to be called before a function's first `pen.image`.
 * The two row functions then just shift `x`, and what they leave there is of no use to the next
 * caller.
 */
function putPlace(left: number, top: number, width: number, height: number): void {
  place.x = left;
  place.y = top;
  place.width = width;
  place.height = height;
}

export function drawImage(pen: Pen, { box, image: resource, opacities }: Topic): void {
  const { image } = box.measures;
  // A topic can have room measured for an image whose picture is still undefined; then not even
  // the pen's opacity is touched.
  if (!image || !resource?.picture) return;
  const { left, top } = box.rect;
  // The measured area includes a margin on all four sides. With a margin of 2, an area of 104 by
  // 54 leaves 100 by 50 for the picture, starting 2 to the right and 2 down.
  putPlace(
    left + image.left + ELEMENT_MARGIN,
    top + image.top + ELEMENT_MARGIN,
    image.width - 2 * ELEMENT_MARGIN,
    image.height - 2 * ELEMENT_MARGIN,
  );
  pen.fade(opacities[ITEM_LAYER.image]);
  pen.image(resource.picture, place);
}

export function drawIcons(pen: Pen, { box, icons, opacities }: Topic): void {
  const area = box.measures.icons;
  if (!area) return;
  const { left, top } = box.rect;
  pen.fade(opacities[ITEM_LAYER.icons]);
  // The margin is added at the top but not at the left, so the row starts at the very edge of its
  // area. `runImageRunner` places icons by the same rule, and the two have to stay in step.
  putPlace(left + area.left, top + area.top + ELEMENT_MARGIN, ICON_SIZE, ICON_SIZE);
  for (const { picture, visibleParts } of icons) {
    pen.image(picture, place, 1, visibleParts[0] ?? 1);
    // Moves on whether or not the picture is there, so icons don't jump sideways when an earlier
    // one arrives.
    place.x += ICON_SIZE;
  }
}

export function drawIndicators(pen: Pen, { box, opacities }: Topic): void {
  const { indicators, indicatorKinds } = box.measures;
  if (!indicators) return;
  const { left, top } = box.rect;
  // Indicators have no opacity of their own here: they fade together with the icons.
  pen.fade(opacities[ITEM_LAYER.icons]);
  putPlace(left + indicators.left, top + indicators.top, INDICATOR_SIZE, INDICATOR_SIZE);
  for (const kind of indicatorKinds) {
    pen.image(indicatorPicture(kind), place);
    place.x += INDICATOR_SIZE;
  }
}

/** Called for each picture of a topic, with its place and the size in which it is shown. For the 3D scene. */
type ImageRunner = (picture: Picture, position: MapPoint, width: number, height: number) => void;

/** Calls `runImage` for each picture of a topic. */
export function runImageRunner({ box, icons, image: resource }: Topic, runImage: ImageRunner): void {
  const { image, icons: iconArea, indicators, indicatorKinds } = box.measures;
  // Measures are relative to the topic's box, so this corner is added to every position handed out
  // below.
  const corner = box.rect.topLeft;
  if (image && resource?.picture) {
    const { width, height } = image.getSize().grownBy(-ELEMENT_MARGIN);
    const start = image.topLeft.plus(new Point(ELEMENT_MARGIN, ELEMENT_MARGIN));
    runImage(resource.picture, corner.plus(start), width, height);
  }
  const runRow = (pictures: readonly (Picture | undefined)[], start: MapPoint, size: number) => {
    pictures.forEach((picture, i) => {
      // The place follows from the index, not from how many pictures were handed out. With a size
      // of 20, the second picture is at 20 even when the first is undefined and gets no call.
      if (picture) runImage(picture, start.plus(new Point(i * size, 0)), size, size);
    });
  };
  if (iconArea) {
    const pictures = icons.map(({ picture }) => picture);
    runRow(pictures, corner.plus(iconArea.topLeft).plus(new Point(0, ELEMENT_MARGIN)), ICON_SIZE);
  }
  if (indicators)
    runRow(indicatorKinds.map(indicatorPicture), corner.plus(indicators.topLeft), INDICATOR_SIZE);
}
