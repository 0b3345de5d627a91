import type { Rect } from '../../../foundation/geometry/rect.ts';
import type { Topic } from '../items/topic.ts';
import { boxWithImage } from './boxWithImage.ts';

/**
 * Whether a topic grows to the left when it gets subtopics or a longer text: always away from its parent, and a callout as
 * its parent does. `boxAt` can give other boxes than the current ones.
 */
export function growsLeft(topic: Topic, boxAt: (topic: Topic) => Rect = boxWithImage): boolean {
  let parent = topic;
  while (parent.isCallout && parent.parentTopic) parent = parent.parentTopic;
  const { central, floats } = topic.map;
  const reference = parent.isCallout ? (central ?? floats[0]) : parent.parentTopic;
  return reference ? isLeftOf(boxAt(parent), boxAt(reference)) : false;
}

export const isLeftOf = (box: Rect, other: Rect): boolean => box.getCenter().x <= other.getCenter().x;
