/**
 * The commands that change how the selected items look: mostly a row each, with the kind of edit, what it takes when
 * no value is given, the items in their order, and how the change shows.
 */
import { OVColor } from '../../../foundation/colors.ts';
import type { Size } from '../../../foundation/point.ts';
import { TRMainNameEnum } from '../../properties/edits.ts';
import type { EImagePosition } from '../../properties/enums.ts';
import type { Property } from '../../properties/property.ts';
import { edit } from '../edit.ts';
import { isRelationship, type MapItem } from '../item.ts';
import type { PRelationship } from '../items/relationship.ts';
import type { PTopic } from '../items/topic.ts';
import type { PMapDocument } from '../map.ts';
import { fixUrlPrefix } from '../pictures/addresses.ts';
import { branchOf, isMapItem } from '../walks.ts';
import { changeColor, changeInFade, type FadedFormat, type Format } from './changeFormat.ts';

const {
  property_Change_Font_font_name,
  property_Change_Font_font_size,
  property_Change_Font_font_bold,
  property_Change_Font_font_italic,
  property_Change_TextNode_fontColor,
  property_Change_Item_fillColor,
  property_Change_Line_lineColor,
  property_Change_Line_lineWidth,
  property_Change_Line_linePattern,
  property_Change_Topic_shape,
  property_Change_Boundary_shape,
  property_Change_Relation_relationshipShape,
  property_Change_Relation_ref1PointShape,
  property_Change_Relation_ref2PointShape,
  property_Change_Topic_tieWidth,
  property_Change_Topic_tieShape,
  property_Change_Topic_link,
  property_Change_Topic_iconPosition,
  property_Change_Topic_imagePosition,
  property_Change_Topic_imageSize,
  property_Change_Topic_note_html,
} = TRMainNameEnum;

type Command<T> = (map: PMapDocument, value?: T) => void;

const colored =
  <Item extends MapItem>(format: Format<string, Item>): Command<string> =>
  (map, color = OVColor.randomOVColor()) =>
    changeColor(map, format, color);

const faded =
  <T, Item extends MapItem>(usual: NoInfer<T>, format: FadedFormat<T, Item>): Command<T> =>
  (map, value = usual) =>
    changeInFade(map, format, value);

const topics = (map: PMapDocument) => map.selectedTopics;
const relationships = (map: PMapDocument) => map.selectedRelationships;
const boundaries = (map: PMapDocument) => map.selectedBoundaries;
const all = (map: PMapDocument) => map.selectedItems.filter(isMapItem);
const linesAndBoundaries = (map: PMapDocument) => [...relationships(map), ...boundaries(map)];

/** A relationship without a label has no text to format. */
const texts = (map: PMapDocument) => [...topics(map), ...relationships(map).filter((line) => line.hasText)];
const textOf = (item: PTopic | PRelationship) => (isRelationship(item) ? item.textNode : item);

export const changeFontName = faded('Verdana', {
  kind: property_Change_Font_font_name,
  items: texts,
  cell: (item) => textOf(item).font.name,
  remembered: (style) => style.name,
  layers: 'text',
});

export const changeFontSize = faded(12, {
  kind: property_Change_Font_font_size,
  items: texts,
  cell: (item) => textOf(item).font.size,
  remembered: (style) => style.size,
  layers: 'text',
});

export const changeFontBold = faded(false, {
  kind: property_Change_Font_font_bold,
  items: texts,
  cell: (item) => textOf(item).font.bold,
  remembered: (style) => style.bold,
  layers: 'text',
});

export const changeFontItalic = faded(false, {
  kind: property_Change_Font_font_italic,
  items: texts,
  cell: (item) => textOf(item).font.italic,
  remembered: (style) => style.italic,
  layers: 'text',
});

export const changeFontColor = colored({
  kind: property_Change_TextNode_fontColor,
  items: texts,
  cell: (item) => textOf(item).fontColor,
  remembered: (style) => style.fontColor,
});

export const changeFillColor = colored({
  kind: property_Change_Item_fillColor,
  items: (map) => [...boundaries(map), ...topics(map)],
  cell: (item) => item.fillColor,
});

export const changeLineColor = colored({
  kind: property_Change_Line_lineColor,
  items: (map) => [...relationships(map), ...topics(map), ...boundaries(map)],
  cell: (item) => item.lineColor,
  remembered: (style) => style.lineColor,
});

export const changeLineWidth = faded(0, {
  kind: property_Change_Line_lineWidth,
  items: (map) => [...linesAndBoundaries(map), ...topics(map)],
  cell: (item) => item.lineWidth,
  remembered: (style) => style.lineWidth,
  layers: 'outline',
});

export const changeLinePattern = faded(0, {
  kind: property_Change_Line_linePattern,
  items: linesAndBoundaries,
  cell: (item) => item.linePattern,
  remembered: (style) => style.linePattern,
  layers: 'outline',
  fading: all,
});

export const changeTopicShape = faded(0, {
  kind: property_Change_Topic_shape,
  items: topics,
  cell: (topic) => topic.shape,
  layers: 'all',
});

export const changeBoundaryShape = faded(0, {
  kind: property_Change_Boundary_shape,
  items: boundaries,
  cell: (boundary) => boundary.boundaryShape,
  layers: 'all',
});

export const changeRelationshipShape = faded(0, {
  kind: property_Change_Relation_relationshipShape,
  items: relationships,
  cell: (relationship) => relationship.relationshipShape,
  remembered: (style) => style.relationshipShape,
  forNextAnyway: true,
  layers: 'all',
});

export const changeRelationshipRef1PointShape = faded(0, {
  kind: property_Change_Relation_ref1PointShape,
  items: relationships,
  cell: (relationship) => relationship.ref1PointShape,
  remembered: (style) => style.ref1PointShape,
  forNextAnyway: true,
  layers: 'all',
});

export const changeRelationshipRef2PointShape = faded(0, {
  kind: property_Change_Relation_ref2PointShape,
  items: relationships,
  cell: (relationship) => relationship.ref2PointShape,
  remembered: (style) => style.ref2PointShape,
  forNextAnyway: true,
  layers: 'all',
});

export const changeTieWidth = faded(0, {
  kind: property_Change_Topic_tieWidth,
  items: topics,
  cell: (topic) => topic.tieWidth,
  layers: 'tie',
  fading: (map) => topics(map).flatMap(branchOf),
});

/** The ties to the subtopics. */
export const changeTieShape = faded(0, {
  kind: property_Change_Topic_tieShape,
  items: topics,
  cell: (topic) => topic.tieShape,
  layers: 'tie',
  fading: (map) => topics(map).flatMap((topic) => topic.children),
});

/** Makes a change of these topics that shows at once. */
function changeTopics(
  map: PMapDocument,
  kind: number,
  change: (topic: PTopic) => void,
  changed: readonly PTopic[] = topics(map),
): void {
  edit(map, kind, () => changed.forEach(change));
  map.needsRender();
}

/** The whole list of links of the selected topics, or of others; nothing takes them away. */
export function changeLinks(map: PMapDocument, links = '', of?: readonly PTopic[]): void {
  changeTopics(map, property_Change_Topic_link, ({ link }) => link.changeValue(links, links === ''), of);
}

/** One link to the web, to a file or to a mail address. */
export function changeLink(map: PMapDocument, link = ''): void {
  changeLinks(map, link && fixUrlPrefix(link));
}

/** Nothing brings back the side that the map's style says. */
export function changeIconPosition(map: PMapDocument, position?: EImagePosition): void {
  changeTopics(map, property_Change_Topic_iconPosition, (topic) =>
    topic.iconPosition.changeToNValue(position),
  );
}

/** Nothing brings back the side that the map's style says. */
export function changeImagePosition(map: PMapDocument, position?: EImagePosition): void {
  changeTopics(map, property_Change_Topic_imagePosition, (topic) =>
    topic.imagePosition.changeToNValue(position),
  );
}

/** Changes a text of one topic, if there is one. */
function changeOneTopic(
  map: PMapDocument,
  topic: PTopic | null | undefined,
  kind: number,
  cell: (topic: PTopic) => Property<string>,
  text: string,
): void {
  if (!topic) return;
  edit(map, kind, () => cell(topic).changeValue(text));
  map.needsRender();
}

export function changeImageSize(map: PMapDocument, size: Size): void {
  const { lastSelectedTopic: last } = map;
  changeOneTopic(map, last, property_Change_Topic_imageSize, ({ imageSize }) => imageSize, String(size));
}

/** The note of the topic that was selected last, or of another one. */
export function changeNotes(
  map: PMapDocument,
  html: string,
  topic: PTopic | null | undefined = map.lastSelectedTopic,
): void {
  changeOneTopic(map, topic, property_Change_Topic_note_html, ({ note }) => note.html, html);
}
