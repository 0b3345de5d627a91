/** Converts the theme of a MindMaster document to a map style. */
import { TopicType } from '../../model/properties/enums.ts';
import { newRecord } from '../../model/records/schema.ts';
import {
  type MapStyleRecord,
  type TopicStyleRecord,
  topicStyleSchema,
} from '../../model/records/styleRecords.ts';
import { colorOf, fontFormats, penWidthOf, shapeOf } from './mindMasterValues.ts';
import type { MMStyle, MMTheme } from './model.ts';

const { centralElement, floatingElement, calloutElement } = TopicType;

/** The theme's styles for topics, by their level below the root of their tree and by the type of that root. */
const ENTRIES = [
  [0, centralElement, 'root_style'],
  [1, centralElement, 'root_children_style'],
  [2, centralElement, 'nodes_style'],
  [0, floatingElement, 'root_children_style'],
  [1, floatingElement, 'nodes_style'],
  [0, calloutElement, 'nodes_style'],
  [1, calloutElement, 'nodes_style'],
] as const;

/** The style `usual` with the theme's shapes, colours, lines and fonts. */
export function styleOf(theme: MMTheme, usual: MapStyleRecord): MapStyleRecord {
  const topicStyles = ENTRIES.map(([level, topicType, name]) => {
    const entry = usual.topicStyles.find((style) => style.level === level && style.topicType === topicType);
    return withThemeStyle(entry ?? newRecord(topicStyleSchema, { level, topicType }), theme[name]);
  });
  return { ...usual, topicStyles };
}

function withThemeStyle(entry: TopicStyleRecord, style: Partial<MMStyle> = {}): TopicStyleRecord {
  return {
    ...entry,
    shape: shapeOf(style.boxStyle),
    fontColor: colorOf(style.color),
    fillColor: colorOf(style.backgroundColor),
    lineColor: colorOf(style.borderColor),
    lineWidth: penWidthOf(style.borderWidth),
    font: { ...entry.font, ...fontFormats(style) },
  };
}
