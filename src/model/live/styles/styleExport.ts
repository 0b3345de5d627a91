import { GuidD } from '../../../foundation/guid.ts';
import { EMapElementType, ETopicType } from '../../properties/enums.ts';
import { FONT_CELLS } from '../../properties/fontFormats.ts';
import type { Property } from '../../properties/property.ts';
import type { DFont } from '../../records/smallRecords.ts';
import type {
  DBoundaryStyle,
  DMapStyle,
  DRelationshipStyle,
  DTopicStyle,
} from '../../records/styleRecords.ts';
import type { PBoundary } from '../items/boundary.ts';
import type { PRelationship } from '../items/relationship.ts';
import type { PFont } from '../items/textParts.ts';
import type { PTopic } from '../items/topic.ts';
import type { PMapDocument } from '../map.ts';

type Shown<Item, Name extends keyof Item> = { [K in Name]: Item[K] extends Property<infer T> ? T : never };

/** What cells show, whether the user set it or not. */
function shown<Item extends Record<Name, Property<unknown>>, Name extends keyof Item>(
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
export function exportMapStyle(map: PMapDocument): DMapStyle {
  const name = map.name.getValue();
  const [relationship] = map.relationships;
  const [boundary] = map.boundaries;
  const { centralElement, calloutElement, floatingElement } = ETopicType;
  const callout = map.topics.find((topic) => topic.isCallout);
  return {
    guid: map.ports.styles.nameToGuid(name),
    name,
    ...shown(map, ['bgColor', 'bgImage', 'bgimageTransparency', 'bgImagePlacement', 'zoomLevel']),
    hasRainbowStyle: map.hasRainbowStyle.getValue(),
    relationshipStyle: relationship
      ? toRelationshipStyle(relationship)
      : map.mapStyles.relationshipStyle.getDB(),
    boundaryStyle: boundary ? toBoundaryStyle(boundary) : map.mapStyles.boundaryStyle.getDB(),
    topicStyles: [
      ...branchStyles(map.central, centralElement),
      ...branchStyles(map.floats[0], floatingElement),
      ...branchStyles(callout, calloutElement),
    ],
  };
}

// These are exported for hosts and other programs that put styles together.

export const toRelationshipStyle = (relationship: PRelationship): DRelationshipStyle => ({
  guid: GuidD.create(),
  elementType: EMapElementType.relationshipMapElement,
  name: 'RelationshipStyle',
  ...shown(relationship, ['relationshipShape', 'fillColor', 'lineColor', 'linePattern', 'lineWidth']),
  ...shown(relationship, ['ref1PointShape', 'ref2PointShape']),
});

export const toBoundaryStyle = (boundary: PBoundary): DBoundaryStyle => ({
  guid: GuidD.create(),
  elementType: EMapElementType.boundaryMapElement,
  name: 'BoundaryStyle',
  ...shown(boundary, ['boundaryShape', 'fillColor', 'lineColor', 'linePattern', 'lineWidth']),
});

export const toTopicStyle = (topic: PTopic, topicType: ETopicType, level: number): DTopicStyle => ({
  guid: GuidD.create(),
  elementType: EMapElementType.topicMapElement,
  name: 'TopicStyle',
  topicType,
  level,
  ...shown(topic, ['iconPosition', 'imagePosition', 'iconAlignment', 'imageAlignment', 'textAlignment']),
  ...shown(topic, ['fillColor', 'lineColor', 'lineWidth', 'linePattern', 'fontColor', 'text', 'shape']),
  ...shown(topic, ['tieWidth', 'tieShape']),
  font: toFontStyle(topic.font),
});

export const toFontStyle = (font: PFont): DFont => ({ guid: GuidD.create(), ...shown(font, FONT_CELLS) });

/** The entries of a kind of branch, from a topic down along the first subtopics. */
function branchStyles(root: PTopic | null | undefined, topicType: ETopicType): DTopicStyle[] {
  const entries: DTopicStyle[] = [];
  for (let topic = root; topic && entries.length <= DEEPEST_LEVEL; topic = topic.children[0]) {
    entries.push(toTopicStyle(topic, topicType, entries.length));
  }
  return entries;
}
