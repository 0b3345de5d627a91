/** The pictures beside a topic's text. One that has not come yet leaves its place empty. */
import { RectF } from '../../foundation/rect.ts';
import type { PTopic } from '../../model/live/topic.ts';
import { ELEMENT_MARGIN, ICON_SIZE, INDICATOR_SIZE } from '../../model/live/topicMeasures.ts';
import { PIndicatorTypeEnum } from '../../model/properties/viewEnums.ts';
import { type CanvasPicture, canvasPicture } from '../menus/sprites.ts';
import type { Pen } from '../pen.ts';

const LAYER = { image: 5, icons: 6 } as const;

/**
 * A kind may have no entry here, and then nothing is drawn for it.
 */
const INDICATORS: { readonly [K in PIndicatorTypeEnum]?: CanvasPicture } = {
  [PIndicatorTypeEnum.link]: 'myInd_link',
  [PIndicatorTypeEnum.note]: 'myInd_note',
  [PIndicatorTypeEnum.customProperty]: 'myInd_cp',
};

/** Where the next picture goes: one for all, as a frame may draw thousands. */
const place = new RectF();

/**
 * Changes the one shared rectangle, so it must run before a function's first `pen.image`; the
 * values of the previous topic are still in it.
 */
function putPlace(left: number, top: number, width: number, height: number): void {
  place.x = left;
  place.y = top;
  place.width = width;
  place.height = height;
}

export function drawImage(pen: Pen, { box, myIImage, alphas }: PTopic): void {
  const { image } = box.measures;
  if (!image || !myIImage?.picture) return;
  const { left, top } = box.rect;
  // Takes the margin off on both sides: the start moves by one margin, and the size shrinks by
  // two.
  putPlace(
    left + image.left + ELEMENT_MARGIN,
    top + image.top + ELEMENT_MARGIN,
    image.width - 2 * ELEMENT_MARGIN,
    image.height - 2 * ELEMENT_MARGIN,
  );
  pen.fade(alphas[LAYER.image]);
  pen.image(myIImage.picture, place);
}

export function drawIcons(pen: Pen, { box, icons, alphas }: PTopic): void {
  const area = box.measures.icons;
  if (!area) return;
  const { left, top } = box.rect;
  pen.fade(alphas[LAYER.icons]);
  // The row of icons is set in by the margin at the left as well as at the top, unlike that of the
  // indicators below.
  putPlace(left + area.left + ELEMENT_MARGIN, top + area.top + ELEMENT_MARGIN, ICON_SIZE, ICON_SIZE);
  for (const { picture, gammas } of icons) {
    // Without a first entry in `gammas`, 1 is passed.
    pen.image(picture, place, 1, gammas[0] ?? 1);
    place.x += ICON_SIZE;
  }
}

export function drawIndicators(pen: Pen, { box, alphas }: PTopic): void {
  const { indicators, indicatorKinds } = box.measures;
  if (!indicators) return;
  const { left, top } = box.rect;
  // Indicators share the opacity of the icons.
  pen.fade(alphas[LAYER.icons]);
  putPlace(left + indicators.left, top + indicators.top, INDICATOR_SIZE, INDICATOR_SIZE);
  for (const kind of indicatorKinds) {
    const id = INDICATORS[kind];
    if (id) pen.image(canvasPicture(id), place);
    // Stands outside the condition, so a kind without a picture leaves a gap and the others keep
    // their places.
    place.x += INDICATOR_SIZE;
  }
}
