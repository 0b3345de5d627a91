/** Where the user was last: while nothing is selected, keys go on there. */
import type { GuidD } from '../../foundation/guid.ts';
import type { PTopic } from './items/topic.ts';
import type { PMapDocument } from './map.ts';
import { ancestorsOf } from './walks.ts';

export interface LastPlace {
  readonly topic: PTopic;
  /** The topic, then those that replace it once it is deleted: the siblings after it, those before it, and its ancestors. */
  readonly heirs: readonly GuidD[];
}

export function placeOf(topic: PTopic): LastPlace {
  const above = ancestorsOf(topic);
  const siblings = [above[0]?.children, above[0]?.callouts].find((list) => list?.includes(topic)) ?? [topic];
  const at = siblings.indexOf(topic);
  const heirs = [...siblings.slice(at), ...siblings.slice(0, at).reverse(), ...above];
  return { topic, heirs: heirs.map(({ guID }) => guID) };
}

/** None in an empty map. */
export function lastTopic(map: PMapDocument): PTopic | null {
  const heirs = map.getTopicsByUID(map.lastPlace?.heirs ?? []);
  return heirs.find((topic) => topic.isVisible) ?? map.central ?? map.floats[0] ?? null;
}
