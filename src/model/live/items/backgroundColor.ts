import { getAlpha, multiplyAlpha } from '../../../foundation/colors/colors.ts';
import { blendOver, type Rgb, rgbOf } from '../../../foundation/colors/contrast.ts';
import { BackgroundPlacement } from '../../properties/enums.ts';
import type { MindMap } from '../map.ts';
import { opacityOfTransparency } from '../measures/penWidths.ts';
import type { Topic } from './topic.ts';

/** The map's background colour with the background picture on it, unless that only covers the middle. */
function mapColor({ bgColor, backgroundImage, bgImagePlacement, bgimageTransparency, ports }: MindMap): Rgb {
  const color = rgbOf(bgColor.getValue());
  const { picture } = backgroundImage;
  const coversMap = bgImagePlacement.getValue() !== BackgroundPlacement.centerBackground;
  const above = picture && coversMap ? ports.pictures.colorOf(picture) : undefined;
  if (!above) return color;
  return blendOver(multiplyAlpha(above, opacityOfTransparency(bgimageTransparency.getValue())), color);
}

const alphaOf = (fill: { getValue(): string }) => getAlpha(fill.getValue()) ?? 1;

/**
 * The colour behind a topic's text, mixed from the topic's fill, the boundaries around it and the map. Returns undefined
 * when the user has chosen none of the colours that show there.
 */
export function chosenBackgroundOf(topic: Topic): Rgb | undefined {
  const fills = [topic.fillColor];
  for (let current: Topic | null = topic; current; current = current.parentTopic) {
    for (const boundary of current.boundaries) fills.push(boundary.fillColor);
  }
  const opaque = fills.findIndex((fill) => alphaOf(fill) === 1);
  const seen = fills.slice(0, opaque < 0 ? undefined : opaque + 1).filter((fill) => alphaOf(fill) > 0);
  const { map } = topic;
  const isMapChosen = !map.bgColor.isAutomatic() || map.backgroundImage.hasImage;
  if (!seen.some((fill) => !fill.isAutomatic()) && !(opaque < 0 && isMapChosen)) return undefined;
  return seen.reduceRight((below, fill) => blendOver(fill.getValue(), below), mapColor(map));
}
