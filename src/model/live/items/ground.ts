import { OVColor } from '../../../foundation/colors.ts';
import { over, type Rgb, rgbOf } from '../../../foundation/contrast.ts';
import type { PTopic } from './topic.ts';

interface Ground {
  readonly color: Rgb;
  /** The user chose a colour that shows there. */
  readonly isChosen: boolean;
}

/** What lies behind the text of a topic: its fill, the boundaries around it, and the map. */
export function groundOf(topic: PTopic): Ground {
  const fills = [topic.fillColor];
  for (let inside: PTopic | null = topic; inside; inside = inside.pTarent) {
    for (const boundary of inside.boundaries) fills.push(boundary.fillColor);
  }
  const alphas = fills.map((fill) => OVColor.getOvColorAlpha(fill.getValue()) ?? 1);
  const opaque = alphas.indexOf(1);
  const { bgColor } = topic.map;
  const seen = fills.filter((_, at) => alphas[at] !== 0 && (opaque < 0 || at <= opaque));
  return {
    color: seen.reduceRight((below, fill) => over(fill.getValue(), below), rgbOf(bgColor.getValue())),
    isChosen: (opaque < 0 ? [...seen, bgColor] : seen).some((cell) => !cell.isAutomatic()),
  };
}
