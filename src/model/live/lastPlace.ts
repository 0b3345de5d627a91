/** Where the user was last: while nothing is selected, keys go on there. */
import type { Guid } from '../../foundation/guid.ts';
import type { Topic } from './items/topic.ts';
import type { MindMap } from './map.ts';
import { ancestorsOf } from './walks.ts';

export interface LastPlace {
  readonly topic: Topic;
  /** The topic, then those that replace it once it is deleted: the siblings after it, those before it, and its ancestors. */
  readonly successors: readonly Guid[];
}

export function placeOf(topic: Topic): LastPlace {
  const above = ancestorsOf(topic);
  const siblings = [above[0]?.children, above[0]?.callouts].find((list) => list?.includes(topic)) ?? [topic];
  const at = siblings.indexOf(topic);
  const successors = [...siblings.slice(at), ...siblings.slice(0, at).reverse(), ...above];
  return { topic, successors: successors.map(({ id }) => id) };
}

/** The topic at the last place, or what has replaced it. Null in an empty map. */
export function lastTopic(map: MindMap): Topic | null {
  const successors = map.getTopics(map.userState.lastPlace?.successors ?? []);
  return successors.find((topic) => topic.isVisible) ?? map.central ?? map.floats[0] ?? null;
}
