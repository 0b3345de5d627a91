import { GuidD } from '../../../foundation/guid.ts';
import { boxOf } from '../clearance/boxOf.ts';
import type { PTopic } from '../items/topic.ts';
import { getWebFont } from './webFont.ts';

/** Nothing as long as a picture is on its way: people's own ones may need less room than is kept for them until they come. */
export function drawnWidth(topic: PTopic): number | undefined {
  const rect = boxOf(topic);
  const isKnown =
    rect.equals(topic.box.rect) || topic.map.ports.library.isTopicImage(topic.imageId.getValue());
  return isKnown ? rect.width : undefined;
}

/** A short sign for all that the width comes from, but for the letters of this computer. */
export function signOfContent(topic: PTopic): string {
  const { text, shape, lineWidth, imageId, imageSize, imagePosition, iconPosition, shownFont, icons, box } =
    topic;
  const cells = [text, shape, lineWidth, imageId, imageSize, imagePosition, iconPosition];
  const shown = [getWebFont(shownFont), icons.length, box.measures.indicatorKinds.length];
  return GuidD.from([...shown, ...cells.map((cell) => cell.getValue())].join('\n')).slice(0, 8);
}
