/**
 * The commands that change how the selected items look: mostly a row each, with the kind of edit, what it takes when
 * no value is given, and the items in their order. How a change is animated is in the table of edits (`properties/edits.ts`).
 */
import { randomColor } from '../../../foundation/colors/colors.ts';
import type { Size } from '../../../foundation/geometry/point.ts';
import type { Cell } from '../../properties/cell.ts';
import { EditKind } from '../../properties/edits.ts';
import type { ImagePosition } from '../../properties/enums.ts';
import type { ValueOf } from '../../properties/fieldKinds.ts';
import { FONT_FIELDS } from '../../properties/fields.ts';
import { FONT_FORMAT_NAMES, FONT_FORMATS, type FontFormatName } from '../../properties/fontFormats.ts';
import { edit } from '../edit.ts';
import { isRelationship, type MapItem } from '../item.ts';
import type { Relationship } from '../items/relationship.ts';
import type { Topic } from '../items/topic.ts';
import type { MindMap } from '../map.ts';
import { changeFormat, type Format } from './changeFormat.ts';

const {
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
  property_Change_Topic_iconPosition,
  property_Change_Topic_imagePosition,
  property_Change_Topic_imageSize,
} = EditKind;

type Command<T> = (map: MindMap, value?: T) => void;

/**
 * The default is evaluated at each call, not once for the command. All selected items therefore
 * share one random colour, and the next call draws another.
 */
const colored =
  <Item extends MapItem>(format: Format<string, Item>): Command<string> =>
  (map, color = randomColor()) =>
    changeFormat(map, format, color);

/**
 * `NoInfer` lets the cell alone decide what `T` is; otherwise a plain `0` as the usual value would
 * take part in that. The usual value stands in for `undefined` only.
 */
const formatted =
  <T, Item extends MapItem>(usual: NoInfer<T>, format: Format<T, Item>): Command<T> =>
  (map, value = usual) =>
    changeFormat(map, format, value);

/**
 * The selection is read through functions, since the formats below are built once, when the module
 * loads, and must see what is selected when a command runs.
 */
const topics = (map: MindMap) => map.selectedTopics;
const relationships = (map: MindMap) => map.selectedRelationships;
const boundaries = (map: MindMap) => map.selectedBoundaries;
const linesAndBoundaries = (map: MindMap) => [...relationships(map), ...boundaries(map)];

/** A relationship without a label has no text to format. */
const texts = (map: MindMap) => [...topics(map), ...relationships(map).filter((line) => line.hasText)];
/**
 * A relationship keeps the font of its label in a text node, while a topic has its font itself.
 */
const textPartOf = (item: Topic | Relationship) => (isRelationship(item) ? item.textNode : item);

/**
 * The formats of a font have values of different types, so they are `unknown` here; `FontCommands`
 * gives callers the exact type back.
 */
const ofFont = (name: FontFormatName): Command<unknown> =>
  formatted<unknown, Topic | Relationship>(FONT_FORMATS[name].usual, {
    kind: FONT_FIELDS[name].id,
    items: texts,
    cell: (item) => textPartOf(item).font[name],
    remembered: (style) => style[name],
  });

/** A command for each format of a font, under the name of its entry point. */
type FontCommands = {
  /**
   * The key is renamed to the entry point, so callers write `fontCommands.changeFontSize`, and its
   * value has the type of that one field.
   */
  readonly [F in FontFormatName as (typeof FONT_FORMATS)[F]['entryPoint']]: Command<
    ValueOf<(typeof FONT_FIELDS)[F]>
  >;
};

// `Object.fromEntries` loses the types of the names.
export const fontCommands = Object.fromEntries(
  FONT_FORMAT_NAMES.map((name) => [FONT_FORMATS[name].entryPoint, ofFont(name)]),
) as FontCommands;

/**
 * If only relationships without a label are selected, no item takes the colour, and the next new
 * relationship does not get it either.
 */
export const changeFontColor = colored({
  kind: property_Change_TextNode_fontColor,
  items: texts,
  cell: (item) => textPartOf(item).fontColor,
  remembered: (style) => style.fontColor,
});

/**
 * Relationships have no part in this, so nothing is remembered. Boundaries are recorded before
 * topics, an order that the tests rely on.
 */
export const changeFillColor = colored({
  kind: property_Change_Item_fillColor,
  items: (map) => [...boundaries(map), ...topics(map)],
  cell: (item) => item.fillColor,
});

/**
 * The order differs from that of the line width: here topics come before boundaries. One
 * relationship among the selected items is enough for the colour to be remembered.
 */
export const changeLineColor = colored({
  kind: property_Change_Line_lineColor,
  items: (map) => [...relationships(map), ...topics(map), ...boundaries(map)],
  cell: (item) => item.lineColor,
  remembered: (style) => style.lineColor,
});

/**
 * Relationships, then boundaries, then topics; the tests compare the recorded kinds in this order.
 */
export const changeLineWidth = formatted(0, {
  kind: property_Change_Line_lineWidth,
  items: (map) => [...linesAndBoundaries(map), ...topics(map)],
  cell: (item) => item.lineWidth,
  remembered: (style) => style.lineWidth,
});

/**
 * Topics are left out, so with only topics selected the step stays empty.
 */
export const changeLinePattern = formatted(0, {
  kind: property_Change_Line_linePattern,
  items: linesAndBoundaries,
  cell: (item) => item.linePattern,
  remembered: (style) => style.linePattern,
});

export const changeTopicShape = formatted(0, {
  kind: property_Change_Topic_shape,
  items: topics,
  cell: (topic) => topic.shape,
});

export const changeBoundaryShape = formatted(0, {
  kind: property_Change_Boundary_shape,
  items: boundaries,
  cell: (boundary) => boundary.boundaryShape,
});

/**
 * Automatic control points depend on the shape and are refreshed right after it is set. Without a
 * selected relationship no item changes, but the next new one still takes the shape.
 */
export const changeRelationshipShape = formatted(0, {
  kind: property_Change_Relation_relationshipShape,
  items: relationships,
  cell: (relationship) => relationship.relationshipShape,
  remembered: (style) => style.relationshipShape,
  forNextAnyway: true,
});

/**
 * The two ends are separate commands with their own kinds of edit, so changing both takes two
 * steps unless a group joins them.
 */
export const changeRelationshipRef1PointShape = formatted(0, {
  kind: property_Change_Relation_ref1PointShape,
  items: relationships,
  cell: (relationship) => relationship.ref1PointShape,
  remembered: (style) => style.ref1PointShape,
  forNextAnyway: true,
});

export const changeRelationshipRef2PointShape = formatted(0, {
  kind: property_Change_Relation_ref2PointShape,
  items: relationships,
  cell: (relationship) => relationship.ref2PointShape,
  remembered: (style) => style.ref2PointShape,
  forNextAnyway: true,
});

/**
 * Subtopics with an automatic width are computed anew below each selected topic, down to those
 * that have a width of their own.
 */
export const changeTieWidth = formatted(0, {
  kind: property_Change_Topic_tieWidth,
  items: topics,
  cell: (topic) => topic.tieWidth,
});

/** The ties to the subtopics. */
export const changeTieShape = formatted(0, {
  kind: property_Change_Topic_tieShape,
  items: topics,
  cell: (topic) => topic.tieShape,
});

/** Called without a side, each goes back to the one that the map's style says. */
const onSide =
  (kind: EditKind, cell: (topic: Topic) => Cell<ImagePosition>): Command<ImagePosition> =>
  (map, position) =>
    edit(map, kind, () => {
      // The position may be `undefined` here and is passed on as it is, which is why this does not
      // go through `changeFormat` with its usual value.
      for (const topic of topics(map)) cell(topic).editUserValue(position);
    });

export const changeIconPosition = onSide(property_Change_Topic_iconPosition, (topic) => topic.iconPosition);
export const changeImagePosition = onSide(
  property_Change_Topic_imagePosition,
  (topic) => topic.imagePosition,
);

/** The image of the topic that was selected last, or of another one. */
export function changeImageSize(map: MindMap, size: Size, topic = map.lastSelectedTopic): void {
  // Without a topic no edit is opened, so the history stays as it was. The cell takes the size as
  // text.
  if (topic) edit(map, property_Change_Topic_imageSize, () => topic.imageSize.editValue(String(size)));
}
