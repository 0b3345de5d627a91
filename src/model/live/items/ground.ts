import { OVColor } from '../../../foundation/colors.ts';
import { over, type Rgb, rgbOf } from '../../../foundation/contrast.ts';
import { EBackgroundPlacement } from '../../properties/enums.ts';
import type { PMapDocument } from '../map.ts';
import { transToAlpha } from '../measures/penWidths.ts';
import type { PTopic } from './topic.ts';

/** With the picture behind the map, unless that is only in the middle. */
function mapColor({
  bgColor,
  backgroundImage,
  bgImagePlacement,
  bgimageTransparency,
  ports,
}: PMapDocument): Rgb {
  const color = rgbOf(bgColor.getValue());
  const { picture } = backgroundImage;
  const isAround = bgImagePlacement.getValue() !== EBackgroundPlacement.centerBackground;
  const above = picture && isAround ? ports.pictures.colorOf(picture) : undefined;
  if (!above) return color;
  return over(OVColor.multiplyAlphaInOvColor(above, transToAlpha(bgimageTransparency.getValue())), color);
}

const alphaOf = (fill: { getValue(): string }) => OVColor.getOvColorAlpha(fill.getValue()) ?? 1;

/**
 * What lies behind the text of a topic: its fill, the boundaries around it, and the map. Nothing where the user chose no
 * colour that shows there.
 */
export function chosenGroundOf(topic: PTopic): Rgb | undefined {
  const fills = [topic.fillColor];
  for (let inside: PTopic | null = topic; inside; inside = inside.pTarent) {
    for (const boundary of inside.boundaries) fills.push(boundary.fillColor);
  }
  const opaque = fills.findIndex((fill) => alphaOf(fill) === 1);
  const seen = fills.slice(0, opaque < 0 ? undefined : opaque + 1).filter((fill) => alphaOf(fill) > 0);
  const { map } = topic;
  const isMapChosen = !map.bgColor.isAutomatic() || map.backgroundImage.hasImage;
  if (!seen.some((fill) => !fill.isAutomatic()) && !(opaque < 0 && isMapChosen)) return undefined;
  return seen.reduceRight((below, fill) => over(fill.getValue(), below), mapColor(map));
}
