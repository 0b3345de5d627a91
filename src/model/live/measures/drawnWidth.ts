import { Guid } from '../../../foundation/guid.ts';
import type { Topic } from '../items/topic.ts';
import { boxWithImage } from './boxWithImage.ts';
import { getCssFont } from './webFont.ts';

/** Undefined while a picture of the user's own is loading: it may need less room than is reserved for it. */
export function drawnWidth(topic: Topic): number | undefined {
  const rect = boxWithImage(topic);
  const isKnown =
    rect.equals(topic.box.rect) || topic.map.ports.library.isTopicImage(topic.imageId.getValue());
  return isKnown ? rect.width : undefined;
}

/** A short hash of everything that the width depends on, except the fonts of this computer. */
export function contentHash(topic: Topic): string {
  const { text, shape, lineWidth, imageId, imageSize, imagePosition, iconPosition, shownFont, icons, box } =
    topic;
  const cells = [text, shape, lineWidth, imageId, imageSize, imagePosition, iconPosition];
  const shown = [getCssFont(shownFont), icons.length, box.measures.indicatorKinds.length];
  return Guid.from([...shown, ...cells.map((cell) => cell.getValue())].join('\n')).slice(0, 8);
}
