import { fuzzyCompare } from '../../../foundation/geometry/coordinates.ts';
import { Size } from '../../../foundation/geometry/point.ts';
import type { Rect } from '../../../foundation/geometry/rect.ts';
import { Guid } from '../../../foundation/guid.ts';
import type { Topic } from '../items/topic.ts';
import { measureTopic } from './topicMeasures.ts';

/** Assumed size of a picture that has not been loaded yet. */
const UNKNOWN_IMAGE_SIZE = new Size(100, 100);

/** A topic's box with the room for an image that is still on its way: when that comes, nothing has to move again. */
export function boxWithImage(topic: Topic): Rect {
  return withComingImage(topic, topic.box.rect);
}

/** A copy of a present or former box of the topic, with the room for an image that is still on its way. */
export function withComingImage(topic: Topic, rect: Rect): Rect {
  const box = rect.getCopy();
  if (!isImageComing(topic)) return box;
  const { width, height } = sizeWithImage(topic);
  box.width += width - topic.box.rect.width;
  box.height += height - topic.box.rect.height;
  return box;
}

/** The size of a topic with the room for its image, which may still have to be loaded. */
export const sizeWithImage = (topic: Topic): Size => measureTopic(topic, UNKNOWN_IMAGE_SIZE).outline.size;

const isImageComing = ({ imageId, image }: Topic) => !image?.picture && !Guid.isEmpty(imageId.getValue());

export const haveSameSize = (a: Rect, b: Rect): boolean =>
  fuzzyCompare(a.width, b.width) && fuzzyCompare(a.height, b.height);
