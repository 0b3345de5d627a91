import { Guid } from '../../../foundation/guid.ts';
import type { Cell } from '../../properties/cell.ts';
import { MapElementType, TopicType } from '../../properties/enums.ts';
import { FONT_CELLS } from '../../properties/fontFormats.ts';
import type { FontRecord } from '../../records/smallRecords.ts';
import type {
  BoundaryStyleRecord,
  MapStyleRecord,
  RelationshipStyleRecord,
  TopicStyleRecord,
} from '../../records/styleRecords.ts';
import type { Boundary } from '../items/boundary.ts';
import type { Relationship } from '../items/relationship.ts';
import type { Font } from '../items/textParts.ts';
import type { Topic } from '../items/topic.ts';
import type { MindMap } from '../map.ts';

type Shown<Item, Name extends keyof Item> = { [K in Name]: Item[K] extends Cell<infer T> ? T : never };

/** What cells show, whether the user set it or not. */
function shown<Item extends Record<Name, Cell<unknown>>, Name extends keyof Item>(
  item: Item,
  names: readonly Name[],
): Shown<Item, Name> {
  const values = names.map((name) => [name, item[name].getValue()]);
  return Object.fromEntries(values) as Shown<Item, Name>; // each value is that of the cell of its name
}

/** A topic branch is followed this far down. */
const DEEPEST_LEVEL = 4;

/**
 * The present look of a map as a map style: that of its first relationship and boundary, and of one branch of each kind.
 * A map named after a built-in style gives that style's identifier.
 */
export function exportMapStyle(map: MindMap): MapStyleRecord {
  const name = map.name.getValue();
  const [relationship] = map.relationships;
  const [boundary] = map.boundaries;
  const { centralElement, calloutElement, floatingElement } = TopicType;
  const callout = map.topics.find((topic) => topic.isCallout);
  return {
    guid: map.ports.styles.styleIdByName(name),
    name,
    ...shown(map, ['bgColor', 'bgImage', 'bgimageTransparency', 'bgImagePlacement', 'zoomLevel']),
    hasRainbowStyle: map.hasRainbowStyle.getValue(),
    relationshipStyle: relationship
      ? toRelationshipStyle(relationship)
      : map.mapStyles.relationshipStyle.toRecord(),
    boundaryStyle: boundary ? toBoundaryStyle(boundary) : map.mapStyles.boundaryStyle.toRecord(),
    topicStyles: [
      ...branchStyles(map.central, centralElement),
      ...branchStyles(map.floats[0], floatingElement),
      ...branchStyles(callout, calloutElement),
    ],
  };
}

export const toRelationshipStyle = (relationship: Relationship): RelationshipStyleRecord => ({
  guid: Guid.create(),
  elementType: MapElementType.relationshipMapElement,
  name: 'RelationshipStyle',
  ...shown(relationship, ['relationshipShape', 'fillColor', 'lineColor', 'linePattern', 'lineWidth']),
  ...shown(relationship, ['ref1PointShape', 'ref2PointShape']),
});

export const toBoundaryStyle = (boundary: Boundary): BoundaryStyleRecord => ({
  guid: Guid.create(),
  elementType: MapElementType.boundaryMapElement,
  name: 'BoundaryStyle',
  ...shown(boundary, ['boundaryShape', 'fillColor', 'lineColor', 'linePattern', 'lineWidth']),
});

export const toTopicStyle = (topic: Topic, topicType: TopicType, level: number): TopicStyleRecord => ({
  guid: Guid.create(),
  elementType: MapElementType.topicMapElement,
  name: 'TopicStyle',
  topicType,
  level,
  ...shown(topic, ['iconPosition', 'imagePosition', 'iconAlignment', 'imageAlignment', 'textAlignment']),
  ...shown(topic, ['fillColor', 'lineColor', 'lineWidth', 'linePattern', 'fontColor', 'text', 'shape']),
  ...shown(topic, ['tieWidth', 'tieShape']),
  font: toFontStyle(topic.font),
});

export const toFontStyle = (font: Font): FontRecord => ({ guid: Guid.create(), ...shown(font, FONT_CELLS) });

/** The entries of a kind of branch, from a topic down along the first subtopics. */
function branchStyles(root: Topic | null | undefined, topicType: TopicType): TopicStyleRecord[] {
  const entries: TopicStyleRecord[] = [];
  for (let topic = root; topic && entries.length <= DEEPEST_LEVEL; topic = topic.children[0]) {
    entries.push(toTopicStyle(topic, topicType, entries.length));
  }
  return entries;
}
