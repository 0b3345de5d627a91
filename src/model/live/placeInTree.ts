/** The place of each topic in the tree, as screen readers announce it. */
import { isTopic, type TopicParent } from './item.ts';
import type { Topic } from './items/topic.ts';
import type { MindMap } from './map.ts';
import { pushReversed, rootsOf } from './walks.ts';

export interface PlaceInTree {
  readonly topic: Topic;
  /** 1 for topics that hang on no other. */
  readonly level: number;
  /** Among those that hang on the same item, from 1. */
  readonly position: number;
  /** The number of topics that hang on the same item, with this one. */
  readonly siblingCount: number;
}

/** The subtopics come before the callouts. */
const hangingBelow = (item: TopicParent): readonly Topic[] =>
  isTopic(item) ? [...item.children, ...item.callouts] : item.callouts;

/** All topics that hang on the same item, with the topic itself. */
export const siblingsOf = ({ map, parent }: Topic): readonly Topic[] =>
  parent ? hangingBelow(parent) : rootsOf(map);

const placed = (topics: readonly Topic[], level: number): PlaceInTree[] =>
  topics.map((topic, index) => ({ topic, level, position: index + 1, siblingCount: topics.length }));

/** Every topic before those that hang on it; callouts of lines and boundaries come last. */
export function placesInTree(map: MindMap): PlaceInTree[] {
  const lines = [...map.relationships, ...map.boundaries];
  const waiting = [rootsOf(map), ...lines.map(hangingBelow)].flatMap((topics) => placed(topics, 1)).reverse();
  const places: PlaceInTree[] = [];
  for (let place = waiting.pop(); place; place = waiting.pop()) {
    places.push(place);
    pushReversed(waiting, placed(hangingBelow(place.topic), place.level + 1));
  }
  return places;
}
