/** The automatic value of every cell: one table for each kind of item that follows the map's style. */
import { contrast, READABLE, rgbOf } from '../../foundation/colors/contrast.ts';
import { Guid } from '../../foundation/guid.ts';
import { ItemType } from './editEnums.ts';
import {
  Alignment,
  BackgroundPlacement,
  BackgroundTransform,
  BoundaryShape,
  EndpointShape,
  ImagePosition,
  LayoutType,
  PenWidth,
  TopicShape,
} from './enums.ts';
import { type CellNames, type Field, type FieldTable, type ValueOf, ValueType } from './fieldKinds.ts';
import type {
  BOUNDARY_FIELDS,
  BOUNDARY_STYLE_FIELDS,
  CUSTOM_PROPERTY_FIELDS,
  FONT_FIELDS,
  MAP_FIELDS,
  MAP_STYLE_FIELDS,
  RELATIONSHIP_FIELDS,
  RELATIONSHIP_STYLE_FIELDS,
  REMEMBERED_STYLE_FIELDS,
  TEXT_NODE_FIELDS,
  TOPIC_FIELDS,
  TOPIC_STYLE_FIELDS,
} from './fields.ts';
import { byFontFormat } from './fontFormats.ts';
import {
  automaticBoundaryFill,
  automaticBoundaryLineColor,
  automaticLineColor,
  automaticLineWidth,
  automaticText,
  automaticTieShape,
  automaticTieWidth,
  type StyledBoundary,
  type StyledMap,
  type StyledTopic,
  styleEntryOf,
  type TopicStyleEntry,
} from './styleRules.ts';

/**
 * The rules that compute the automatic values of an item. A field without a rule, or whose rule returns undefined, has its
 * initial value; a date has the present time.
 */
export type Defaults<F extends FieldTable, Item> = {
  readonly [K in CellNames<F>]?: (item: Item) => ValueOf<F[K]> | undefined;
};

/** Computes the value of an automatic cell. Each item calls this with the table for its kind. */
export function automaticValue<Item, T>(
  defaults: Readonly<Record<string, ((item: Item) => unknown) | undefined>>,
  item: Item,
  name: string,
  field: Field<T>,
): T {
  const value = defaults[name]?.(item);
  if (value !== undefined) return value as T; // each rule is checked against the field of its name
  return field.code === ValueType.dateTime ? (Date.now() as T) : field.initial;
}

interface InMap {
  readonly map: StyledMap;
}

export const MAP_DEFAULTS: Defaults<typeof MAP_FIELDS, InMap> = {
  layout: () => LayoutType.freeLayoutType,
  bgColor: ({ map }) => map.mapStyles.bgColor.getValue(),
  fgImageTransform: ({ map }) =>
    map.surroundings.iOS ? BackgroundTransform.fixedOnMap : BackgroundTransform.parallax,
  bgImage: () => Guid.empty,
  bgImagePlacement: () => BackgroundPlacement.normalBackground,
  bgIsTransformable: () => true,
  fgIsTransformable: () => true,
  hasRainbowStyle: ({ map }) => map.mapStyles.hasRainbowStyle.getValue(),
  hasCentral: () => true,
};

export const MAP_STYLE_DEFAULTS: Defaults<typeof MAP_STYLE_FIELDS, unknown> = {
  bgColor: () => '0xadd8e6',
  bgImage: () => Guid.empty,
  bgImagePlacement: () => BackgroundPlacement.normalBackground,
};

/** Makes a rule that reads the topic's style entry; without an entry it returns undefined. */
const styled =
  <T>(rule: (entry: TopicStyleEntry, topic: StyledTopic) => T) =>
  (topic: StyledTopic): T | undefined => {
    const entry = styleEntryOf(topic);
    return entry && rule(entry, topic);
  };

export const TOPIC_DEFAULTS: Defaults<typeof TOPIC_FIELDS, StyledTopic> = {
  visible: () => true,
  posReal: () => '0,0',
  iconPosition: styled((entry) => entry.iconPosition.getValue()),
  imagePosition: styled((entry) => entry.imagePosition.getValue()),
  iconAlignment: styled((entry) => entry.iconAlignment.getValue()),
  imageAlignment: styled((entry) => entry.imageAlignment.getValue()),
  textAlignment: styled((entry) => entry.textAlignment.getValue()),
  fillColor: styled((entry) => entry.fillColor.getValue()),
  linePattern: styled((entry) => entry.linePattern.getValue()),
  // Text must stay readable on a map whose style has no entries.
  fontColor: (topic) => styleEntryOf(topic)?.fontColor.getValue() ?? '0x2b3444',
  shape: styled((entry) => entry.shape.getValue()),
  lineColor: styled(automaticLineColor),
  lineWidth: styled(automaticLineWidth),
  text: styled(automaticText),
  tieWidth: styled(automaticTieWidth),
  tieShape: styled(automaticTieShape),
};

export const TOPIC_STYLE_DEFAULTS: Defaults<typeof TOPIC_STYLE_FIELDS, unknown> = {
  iconPosition: () => ImagePosition.imageLeft,
  imagePosition: () => ImagePosition.imageLeft,
  iconAlignment: () => Alignment.alignCenter,
  imageAlignment: () => Alignment.alignCenter,
  textAlignment: () => Alignment.alignCenter,
  fillColor: () => '0xffffff00',
  lineColor: () => '0x000000',
  lineWidth: () => PenWidth.onePenWidth,
  fontColor: () => '0x800000',
  shape: () => TopicShape.roundedRectangleShape,
  tieWidth: () => PenWidth.onePenWidth,
};

const RELATIONSHIP_LOOK = {
  relationshipShape: ({ map }: InMap) => map.mapStyles.relationshipStyle.relationshipShape.getValue(),
  ref1PointShape: ({ map }: InMap) => map.mapStyles.relationshipStyle.ref1PointShape.getValue(),
  ref2PointShape: ({ map }: InMap) => map.mapStyles.relationshipStyle.ref2PointShape.getValue(),
  lineColor: ({ map }: InMap) => map.mapStyles.relationshipStyle.lineColor.getValue(),
  lineWidth: ({ map }: InMap) => map.mapStyles.relationshipStyle.lineWidth.getValue(),
  linePattern: ({ map }: InMap) => map.mapStyles.relationshipStyle.linePattern.getValue(),
  fillColor: ({ map }: InMap) => map.mapStyles.relationshipStyle.fillColor.getValue(),
};

// From an end to its control point: the angle in thousandths of a radian (a quarter turn), and the distance in map units.
const CONTROL_OFFSET = '1570,250';

export const RELATIONSHIP_DEFAULTS: Defaults<typeof RELATIONSHIP_FIELDS, InMap> = {
  ...RELATIONSHIP_LOOK,
  visible: () => true,
  control1polar: () => CONTROL_OFFSET,
  control2polar: () => CONTROL_OFFSET,
};

/** For labels on the map's background, in order of preference: a soft grey if it can be read there, else black or white. */
const GREYS = ['0x666e7a', '0xc3c8cf', '0x000000', '0xffffff'];

export function readableGrey(ground: string): string {
  return GREYS.find((grey) => contrast(rgbOf(grey), rgbOf(ground)) >= READABLE) ?? '0x000000';
}

const labelColor = ({ map }: { readonly map: StyledMap | null }) =>
  readableGrey(map?.bgColor.getValue() ?? '0xffffff');
const FONT_NAME = 'Arial';
const FONT_SIZE = 11;

export const REMEMBERED_STYLE_DEFAULTS: Defaults<typeof REMEMBERED_STYLE_FIELDS, InMap> = {
  ...RELATIONSHIP_LOOK,
  fontColor: labelColor,
  name: () => FONT_NAME,
  size: () => FONT_SIZE,
};

export const RELATIONSHIP_STYLE_DEFAULTS: Defaults<typeof RELATIONSHIP_STYLE_FIELDS, unknown> = {
  ref1PointShape: () => EndpointShape.triangleRelationshipEndpoint,
  ref2PointShape: () => EndpointShape.triangleRelationshipEndpoint,
  lineColor: () => '0x800080',
  lineWidth: () => PenWidth.onePenWidth,
  fillColor: () => '0x000000',
};

export const BOUNDARY_DEFAULTS: Defaults<typeof BOUNDARY_FIELDS, StyledBoundary> = {
  visible: () => true,
  boundaryShape: ({ map }) => map.mapStyles.boundaryStyle.boundaryShape.getValue(),
  lineWidth: ({ map }) => map.mapStyles.boundaryStyle.lineWidth.getValue(),
  linePattern: ({ map }) => map.mapStyles.boundaryStyle.linePattern.getValue(),
  lineColor: automaticBoundaryLineColor,
  fillColor: automaticBoundaryFill,
};

export const BOUNDARY_STYLE_DEFAULTS: Defaults<typeof BOUNDARY_STYLE_FIELDS, unknown> = {
  boundaryShape: () => BoundaryShape.wavesBoundaryShape,
  lineColor: () => '0x000000',
  lineWidth: () => PenWidth.onePenWidth,
  fillColor: () => '0xffffff00',
};

interface StyledFont {
  /** The topic or relationship that the font belongs to. */
  readonly recordOwner: { readonly itemType: ItemType } | null;
}

const isTopic = (item: StyledFont['recordOwner']): item is StyledTopic & { itemType: ItemType } =>
  item?.itemType === ItemType.topic;

/** The font of the style entry of the topic that a font belongs to. */
const styleFont = ({ recordOwner }: StyledFont) =>
  isTopic(recordOwner) ? styleEntryOf(recordOwner)?.font : undefined;

type FontDefaults = Defaults<typeof FONT_FIELDS, StyledFont>;

export const FONT_DEFAULTS: FontDefaults = {
  // The compiler cannot follow which value belongs to which name.
  ...(byFontFormat((name) => (font: StyledFont) => styleFont(font)?.[name].getValue()) as FontDefaults),
  name: (font) => styleFont(font)?.name.getValue() ?? FONT_NAME,
  size: (font) => styleFont(font)?.size.getValue() ?? FONT_SIZE,
};

export const TEXT_NODE_DEFAULTS: Defaults<typeof TEXT_NODE_FIELDS, { readonly map: StyledMap | null }> = {
  fontColor: labelColor,
};

export const CUSTOM_PROPERTY_DEFAULTS: Defaults<typeof CUSTOM_PROPERTY_FIELDS, unknown> = {
  isVisible: () => true,
};
