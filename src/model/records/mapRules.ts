/** Rules for a stored map as a whole, applied before its items are loaded or after they have been written. */
import { GuidD } from '../../foundation/guid.ts';
import { EBackgroundTransform, ELayoutType, ETopicType } from '../properties/enums.ts';
import type { DMapDocument } from './mapDocument.ts';
import { newRecord } from './schema.ts';
import { type DTopic, topicSchema } from './topicRecord.ts';

/** Resets a foreground transparency and movement that are out of range, as another edition stores them. */
export function fixBadValuesFromDesktop(map: DMapDocument): DMapDocument {
  const { fgimageTransparency = 0, fgImageTransform = 0 } = map;
  return {
    ...map,
    ...(fgimageTransparency > 100 && { fgimageTransparency: 0 }),
    ...(fgImageTransform > EBackgroundTransform.parallaxSK && {
      fgImageTransform: EBackgroundTransform.fixedOnMap,
    }),
  };
}

/** The first topic to be made decides, then the style of central topics; a map without topics keeps its own layout. */
export function determineMapLayout(
  map: DMapDocument,
  firstTopic: DTopic | undefined,
): ELayoutType | undefined {
  if (!firstTopic) return map.layout;
  if (firstTopic.layout !== undefined) return firstTopic.layout;
  const central = map.mapStyles?.topicStyles.find((style) => style.topicType === ETopicType.centralElement);
  return central ? (central.layout ?? ELayoutType.noMapLayout) : ELayoutType.freeLayoutType;
}

/** Whether the tree below a topic without parent has to be arranged. */
export function needsBalanceLayout(topic: DTopic, mapLayout: ELayoutType): boolean {
  return (topic.layout ?? mapLayout) !== ELayoutType.freeLayoutType;
}

/** Whether this editor has stored the topic: only it stores each position under both names, even that of a hidden topic. */
export const isPlacedByThisEditor = ({ posReal, freeDesired }: DTopic): boolean =>
  Boolean(posReal) && posReal === freeDesired;

/**
 * Some programs need a central topic, so a map that does not begin with one gets a hidden one, which loading removes again.
 * `hasCentral: false` marks such a map. It must not stay once the map has a central topic of its own, or loading would remove
 * that one.
 */
export function addHiddenCentral(map: DMapDocument): DMapDocument {
  const { centralElement } = ETopicType;
  const [first] = map.topics;
  if (first && (first.topicType ?? centralElement) === centralElement) {
    return map.hasCentral === false ? { ...map, hasCentral: undefined } : map;
  }
  const hidden = newRecord(topicSchema, {
    guid: GuidD.create(),
    topicType: centralElement,
    layout: ELayoutType.freeLayoutType,
    message: 'hasCentral = false',
    visible: false,
  });
  return { ...map, hasCentral: false, topics: [hidden, ...map.topics] };
}
