import type { Rect } from '../../../foundation/geometry/rect.ts';
import type { Topic } from '../items/topic.ts';
import { boxOf } from './boxOf.ts';

/**
 * Whether a topic grows to the left when it gets subtopics or a longer text: always away from its parent, and a callout as
 * its host does. `boxAt` can give other boxes than the current ones.
 */
export function growsLeft(topic: Topic, boxAt: (topic: Topic) => Rect = boxOf): boolean {
  let host = topic;
  while (host.isCallout && host.parentTopic) host = host.parentTopic;
  const { central, floats } = topic.map;
  const reference = host.isCallout ? (central ?? floats[0]) : host.parentTopic;
  return reference ? isLeftOf(boxAt(host), boxAt(reference)) : false;
}

export const isLeftOf = (box: Rect, other: Rect): boolean => box.getCenter().x <= other.getCenter().x;
