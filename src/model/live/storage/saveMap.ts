import { userValues } from '../../properties/cell.ts';
import { MAP_FIELDS } from '../../properties/fields.ts';
import { type MapRecord, mapSchema } from '../../records/mapDocument.ts';
import { addHiddenCentral } from '../../records/mapRules.ts';
import { newRecord } from '../../records/schema.ts';
import { withStoredWidth } from '../../records/storedWidth.ts';
import type { Topic } from '../items/topic.ts';
import type { MindMap } from '../map.ts';
import { contentHash, drawnWidth } from '../measures/drawnWidth.ts';
import type { DataOf } from '../pictures/resources.ts';
import { asOthersSeeIt } from '../visibility.ts';

interface SaveOptions {
  /** Pictures travel inside the record, for maps that leave the hosting service. */
  pictures?: DataOf;
  /** Draws the map as a small PNG. Returns its Base64 text, or undefined when drawing fails. */
  thumbnail?(): string | undefined;
}

/** The open map as a record. Holds what the user or a file set; what follows the map's style is left out. */
export const mapRecord = (map: MindMap, options: SaveOptions = {}): MapRecord =>
  asOthersSeeIt(map, () => recordOf(map, options));

function recordOf(map: MindMap, { pictures, thumbnail }: SaveOptions): MapRecord {
  return addHiddenCentral(
    newRecord(mapSchema, {
      // A map without an identifier is stored without one.
      guid: undefined,
      ...userValues(map, MAP_FIELDS),
      _metadata_: map.metadata,
      backgroundImage: map.backgroundImage.toRecord(pictures),
      foregroundImage: map.foregroundImage.toRecord(pictures),
      mapIcons: map.mapIcons.toRecord(pictures),
      mapImages: map.mapImages.toRecord(pictures),
      mapStyles: map.mapStyles.toRecord(),
      _metaobj_: map.metaObject.toRecord(thumbnail),
      attachments: map.attachments.map((attachment) => attachment.toRecord()),
      viewPresentations: map.viewPresentations.map((presentation) => presentation.toRecord()),
      boundaries: map.boundaries.map((boundary) => boundary.toRecord()),
      relationships: map.relationships.map((relationship) => relationship.toRecord()),
      topics: withSiblingsInOrder(map.topics.toSorted(byDepth)).map((topic) =>
        withStoredWidth(topic.toRecord(), drawnWidth(topic), contentHash(topic)),
      ),
    }),
  );
}

/** Parents before their subtopics, and the central topic first; equal ones in the order in which they were made. */
const byDepth = (a: Topic, b: Topic) => a.depth - b.depth || a.rootType - b.rootType;

/** Puts subtopics in the order that they have on their topic, since opening a map goes by the order of this list. */
function withSiblingsInOrder(topics: readonly Topic[]): Topic[] {
  const next = new Map<Topic, Iterator<Topic>>();
  return topics.map((topic) => {
    const { parentTopic, isSubtopic } = topic;
    if (!parentTopic || !isSubtopic) return topic;
    const siblings = next.get(parentTopic) ?? parentTopic.children.values();
    next.set(parentTopic, siblings);
    return siblings.next().value ?? topic;
  });
}
