/** Rules for a stored map as a whole, applied before its items are loaded or after they have been written. */
import { Guid } from '../../foundation/guid.ts';
import { BackgroundTransform, LayoutType, TopicType } from '../properties/enums.ts';
import type { MapRecord } from './mapDocument.ts';
import { newRecord } from './schema.ts';
import { type TopicRecord, topicSchema } from './topicRecord.ts';

/** Resets a foreground transparency and movement that are out of range, as another edition stores them. */
export function fixBadValuesFromDesktop(map: MapRecord): MapRecord {
  const { fgimageTransparency = 0, fgImageTransform = 0 } = map;
  return {
    ...map,
    ...(fgimageTransparency > 100 && { fgimageTransparency: 0 }),
    ...(fgImageTransform > BackgroundTransform.parallaxSK && {
      fgImageTransform: BackgroundTransform.fixedOnMap,
    }),
  };
}

/** The first topic to be made decides, then the style of central topics; a map without topics keeps its own layout. */
export function determineMapLayout(
  map: MapRecord,
  firstTopic: TopicRecord | undefined,
): LayoutType | undefined {
  if (!firstTopic) return map.layout;
  if (firstTopic.layout !== undefined) return firstTopic.layout;
  const central = map.mapStyles?.topicStyles.find((style) => style.topicType === TopicType.centralElement);
  return central ? (central.layout ?? LayoutType.noMapLayout) : LayoutType.freeLayoutType;
}

/** Whether the tree below a topic without parent has to be arranged. */
export function needsBalanceLayout(topic: TopicRecord, mapLayout: LayoutType): boolean {
  return (topic.layout ?? mapLayout) !== LayoutType.freeLayoutType;
}

/** Whether this editor has stored the topic: only it stores each position under both names, even that of a hidden topic. */
export const isPlacedByThisEditor = ({ posReal, freeDesired }: TopicRecord): boolean =>
  Boolean(posReal) && posReal === freeDesired;

/**
 * Some programs need a central topic, so a map that does not begin with one gets a hidden one, which loading removes again.
 * `hasCentral: false` marks such a map. It must not stay once the map has a central topic of its own, or loading would remove
 * that one.
 */
export function addHiddenCentral(map: MapRecord): MapRecord {
  const { centralElement } = TopicType;
  const [first] = map.topics;
  if (first && (first.topicType ?? centralElement) === centralElement) {
    return map.hasCentral === false ? { ...map, hasCentral: undefined } : map;
  }
  const hidden = newRecord(topicSchema, {
    guid: Guid.create(),
    topicType: centralElement,
    layout: LayoutType.freeLayoutType,
    message: 'hasCentral = false',
    visible: false,
  });
  return { ...map, hasCentral: false, topics: [hidden, ...map.topics] };
}
