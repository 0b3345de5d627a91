import { boxOf } from '../clearance/boxOf.ts';
import type { PTopic } from '../items/topic.ts';

/** Nothing as long as a picture is on its way: people's own ones may need less room than is kept for them until they come. */
export function drawnWidth(topic: PTopic): number | undefined {
  const rect = boxOf(topic);
  const isKnown =
    rect.equals(topic.box.rect) || topic.map.ports.library.isTopicImage(topic.imageId.getValue());
  return isKnown ? rect.width : undefined;
}
