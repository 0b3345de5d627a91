/**
 * Every persistent field of every kind of item, in the order in which it is stored. Live cells, stored records, automatic values,
 * undo's setters, copies and what is shared derive from these rows. A new stored field also needs a higher `SHARING_VERSION`, and
 * one that people can change a number in `edits.ts` and a command.
 */

import { type EditKind, PropertyId } from './edits.ts';
import type {
  Alignment,
  ApplicationId,
  BackgroundPlacement,
  BackgroundTransform,
  BoundaryShape,
  DependencyType,
  DirectionType,
  EndpointShape,
  ImagePosition,
  ImageType,
  LayoutType,
  MapElementType,
  NumberingType,
  PenPattern,
  PenWidth,
  RelationshipShape,
  SpecialFlag,
  TieShape,
  TopicShape,
  TopicSpace,
  TopicType,
} from './enums.ts';
import {
  dateField,
  enumField,
  type FieldTable,
  flagField,
  guidField,
  intField,
  liveOnly,
  storedOnly,
  textField,
} from './fieldKinds.ts';
import { byFontFormat, FONT_FORMATS, type FontFormatName } from './fontFormats.ts';

/**
 * The keys are also the member names of the stored record, as `ValuesOf` takes them over, so the
 * small i in `bgimageTransparency` is part of the format and recurs in `MAP_STYLE_FIELDS`. No
 * table is annotated as `FieldTable`: that would widen its keys to string, and the types derived
 * from it would lose their members. Changing the pattern, the foreground picture or the theme has
 * numbers too (6010, 6011 and 6006), but no row here carries them.
 */
export const MAP_FIELDS = {
  atRiskColor: textField(),
  bgColor: textField(PropertyId.property_Change_Map_bgColor),
  bgImage: textField(),
  bgImageId: guidField(),
  bgImagePlacement: enumField<BackgroundPlacement>(PropertyId.property_Change_Map_bgImagePlacement),
  bgimageTransparency: intField(PropertyId.property_Change_Map_bgImageTransparency),
  fgimageTransparency: intField(PropertyId.property_Change_Map_fgImageTransparency),
  fgImageTransform: enumField<BackgroundTransform>(PropertyId.property_Change_Map_fgImageTransform),
  dateCreated: dateField(),
  dateModified: dateField(),
  filterAppliedOnMap: flagField(),
  guid: guidField(),
  lastAccessor: enumField<ApplicationId>(),
  layout: enumField<LayoutType>(),
  layoutBalanced: flagField(),
  message: textField(),
  name: textField(),
  originalFilepath: textField(),
  passDueColor: textField(),
  showAtRiskColor: flagField(),
  showPassDueColor: flagField(),
  showTasks: flagField(),
  showYearsInTasks: flagField(),
  styleId: guidField(),
  version: textField(),
  zoomLevel: intField(),
  hasRainbowStyle: flagField(PropertyId.property_Change_Map_hasRainbowStyle),
  bgIsTransformable: flagField(PropertyId.property_Change_Map_bgIsTransformable),
  fgIsTransformable: flagField(PropertyId.property_Change_Map_fgIsTransformable),
  bgImageScale: intField(),
  bgImageFrame: flagField(),
  fileFormat: textField(),
  hasCentral: flagField(),
} as const;

/**
 * A row's number is what ties a changed value to its kind of edit: `collapsed` is recorded under
 * 1002, which folds the branch on the map. Rows without a number, such as `posReal` and
 * `topicWidth`, get 9999. `lineWidth` and `tieWidth` hold steps and not widths, so 3 means two and
 * a quarter units. `refId` is in the record alone, so code that goes through the cell's names does
 * not meet it. `fontColor` shares 1011 with a relationship's label, so that number alone does not
 * tell which of the two was changed.
 */
export const TOPIC_FIELDS = {
  alert: intField(),
  collapsed: flagField(PropertyId.property_Change_Topic_IsCollapsed),
  controlled: flagField(),
  customAction: textField(),
  dateCreated: dateField(),
  dateModified: dateField(),
  deleted: flagField(),
  fillColor: textField(PropertyId.property_Change_Topic_fillColor),
  fillColorGradient: flagField(),
  filtered: flagField(),
  fontColor: textField(PropertyId.property_Change_TextNode_fontColor),
  freeDesired: textField(),
  freeDirection: enumField<DirectionType>(),
  freeLayout: enumField<LayoutType>(),
  guid: guidField(),
  html: textField(),
  iconAlignment: enumField<Alignment>(),
  iconPosition: enumField<ImagePosition>(PropertyId.property_Change_Topic_iconPosition),
  imageAlignment: enumField<Alignment>(),
  imageId: guidField(PropertyId.property_Change_Topic_image),
  imagePosition: enumField<ImagePosition>(PropertyId.property_Change_Topic_imagePosition),
  imageSize: textField(PropertyId.property_Change_Topic_imageSize),
  keyNode: flagField(),
  layout: enumField<LayoutType>(PropertyId.property_Change_Topic_LayoutStructure),
  lineColor: textField(PropertyId.property_Change_Topic_lineColor),
  linePattern: enumField<PenPattern>(PropertyId.property_Change_Topic_linePattern),
  lineWidth: enumField<PenWidth>(PropertyId.property_Change_Topic_lineWidth),
  link: textField(PropertyId.property_Change_Topic_link),
  mapStyleIdDynamic: guidField(),
  mapStyleIdStatic: guidField(),
  message: textField(),
  messageAction: textField(),
  messageActionSC: textField(),
  numberingDepth: intField(),
  numberingType: enumField<NumberingType>(),
  parentDirection: enumField<DirectionType>(),
  posDesired: textField(),
  posReal: textField(),
  refId: storedOnly(guidField()),
  rollupTopic: flagField(),
  rotation: intField(PropertyId.property_Change_Topic_rotation),
  shape: enumField<TopicShape>(PropertyId.property_Change_Topic_shape),
  shapeId: guidField(),
  shrinkSubtopics: intField(),
  sizeConstraint: textField(),
  special: enumField<SpecialFlag>(),
  styleId: guidField(),
  taskId: guidField(),
  text: textField(PropertyId.property_Change_Topic_Text),
  textAlignment: enumField<Alignment>(),
  textAllTextWidth: intField(),
  textDesiredWidth: intField(),
  textDrawWidth: intField(),
  textMaxOneWordWidth: intField(),
  tieShape: enumField<TieShape>(PropertyId.property_Change_Topic_tieShape),
  tieWidth: enumField<PenWidth>(PropertyId.property_Change_Topic_tieWidth),
  topicHeight: intField(),
  topicType: enumField<TopicType>(),
  topicWidth: intField(),
  visible: flagField(),
  zOrder: textField(),
  treeDistance: enumField<TopicSpace>(),
  levelDistance: enumField<TopicSpace>(),
} as const;

/**
 * Of each control point only the polar form has a number, so a moved point is recorded as a change
 * of `control1polar` under 3001 or of `control2polar` under 3002, and not of `control1` or
 * `control2`. The ids of the two ends are in the record alone, while the shapes drawn there are in
 * the cell too. The label's text is not a row here; it belongs to `TEXT_NODE_FIELDS` and is
 * recorded under 3010.
 */
export const RELATIONSHIP_FIELDS = {
  control1: textField(),
  control1polar: textField(PropertyId.property_Change_Relation_ControlPoint1),
  control2: textField(),
  control2polar: textField(PropertyId.property_Change_Relation_ControlPoint2),
  dateCreated: dateField(),
  dateModified: dateField(),
  deleted: flagField(),
  dependency: enumField<DependencyType>(),
  fillColor: textField(PropertyId.property_Change_Relation_fillColor),
  guid: guidField(),
  lineColor: textField(PropertyId.property_Change_Relation_lineColor),
  linePattern: enumField<PenPattern>(PropertyId.property_Change_Relation_linePattern),
  lineWidth: enumField<PenWidth>(PropertyId.property_Change_Relation_lineWidth),
  message: textField(),
  ref1Id: storedOnly(guidField()),
  ref1PointShape: enumField<EndpointShape>(PropertyId.property_Change_Relation_ref1PointShape),
  ref2Id: storedOnly(guidField()),
  ref2PointShape: enumField<EndpointShape>(PropertyId.property_Change_Relation_ref2PointShape),
  relationshipShape: enumField<RelationshipShape>(PropertyId.property_Change_Relation_relationshipShape),
  styleId: guidField(),
  visible: flagField(),
  zOrder: textField(),
} as const;

/**
 * Boundaries have their own numbers for the looks they share with topics: a fill is 2006 here and
 * 1009 there. The kinds for lines and fills of any selected items, 4001 to 4003 and 5001, stand in
 * no row of any table, so a field can't be found by them.
 */
export const BOUNDARY_FIELDS = {
  boundaryShape: enumField<BoundaryShape>(PropertyId.property_Change_Boundary_shape),
  dateCreated: dateField(),
  dateModified: dateField(),
  deleted: flagField(),
  fillColor: textField(PropertyId.property_Change_Boundary_fillColor),
  guid: guidField(),
  lineColor: textField(PropertyId.property_Change_Boundary_lineColor),
  linePattern: enumField<PenPattern>(PropertyId.property_Change_Boundary_linePattern),
  lineWidth: enumField<PenWidth>(PropertyId.property_Change_Boundary_lineWidth),
  message: textField(),
  styleId: guidField(),
  visible: flagField(),
} as const;

/** The edits that change the fields of a font. Fields that are only kept for other programs have none. */
const FONT_EDITS: Readonly<Record<FontFormatName, EditKind>> = byFontFormat(
  (name) => PropertyId[FONT_FORMATS[name].edit],
);

/**
 * Must stand below `FONT_EDITS`, which is read while the module loads. The numbers come from
 * `FONT_FORMATS`, as does the list of fading text edits in `editAnimations.ts`, so both follow a
 * change there.
 */
export const FONT_FIELDS = {
  guid: guidField(),
  bold: flagField(FONT_EDITS.bold),
  italic: flagField(FONT_EDITS.italic),
  name: textField(FONT_EDITS.name),
  size: intField(FONT_EDITS.size),
  strikethrough: flagField(),
  underline: flagField(),
} as const;

/**
 * A changed note is recorded through its `html`, under 1019. With topics and labels it is the
 * other way round: there `text` has the number and `html` has none.
 */
export const NOTE_FIELDS = {
  guid: guidField(),
  html: textField(PropertyId.property_Change_Topic_note_html),
  text: textField(),
} as const;

/** A relationship's label. */
export const TEXT_NODE_FIELDS = {
  guid: guidField(),
  fontColor: textField(PropertyId.property_Change_TextNode_fontColor),
  text: textField(PropertyId.property_Change_Relation_Text),
  html: textField(),
} as const;

/**
 * `data` is a text whatever `type` says, and `type` is a plain integer that no enumeration limits
 * here. The kinds 1901 to 1903 have no word, so `actionWord` gives undefined for them, and they
 * show at once. Creating and deleting a whole property are methods, 291 to 294.
 */
export const CUSTOM_PROPERTY_FIELDS = {
  guid: guidField(),
  name: textField(PropertyId.property_Change_CustomProperty_name),
  type: intField(PropertyId.property_Change_CustomProperty_type),
  data: textField(PropertyId.property_Change_CustomProperty_data),
  listItems: textField(),
  basic: flagField(),
  editable: flagField(),
  isVisible: flagField(),
  orderIndex: intField(),
} as const;

/**
 * Each name here is also a name in `MAP_FIELDS`, with the same kind of value, so the two can be
 * matched by key. No row of a style table has a number: changes to style entries are not recorded
 * field by field.
 */
export const MAP_STYLE_FIELDS = {
  bgColor: textField(),
  bgImage: textField(),
  bgImagePlacement: enumField<BackgroundPlacement>(),
  bgimageTransparency: intField(),
  guid: guidField(),
  name: textField(),
  zoomLevel: intField(),
  hasRainbowStyle: flagField(),
} as const;

/**
 * Most looks have the same key as in `TOPIC_FIELDS`, but not all: there is `gradient` here and
 * `fillColorGradient` there. `elementType` and `topicType` begin at 0, which is
 * `unknownMapElement` and `styleTopicElement`, so a new entry has to be given its real kind.
 */
export const TOPIC_STYLE_FIELDS = {
  direction: enumField<DirectionType>(),
  elementType: enumField<MapElementType>(),
  fillColor: textField(),
  fontColor: textField(),
  gradient: flagField(),
  guid: guidField(),
  html: textField(),
  iconAlignment: enumField<Alignment>(),
  iconPosition: enumField<ImagePosition>(),
  imageAlignment: enumField<Alignment>(),
  imagePosition: enumField<ImagePosition>(),
  layout: enumField<LayoutType>(),
  level: intField(),
  lineColor: textField(),
  linePattern: enumField<PenPattern>(),
  lineWidth: enumField<PenWidth>(),
  name: textField(),
  shape: enumField<TopicShape>(),
  shapeId: guidField(),
  shrinkSubtopics: intField(),
  taskFlags: intField(),
  text: textField(),
  textAlignment: enumField<Alignment>(),
  tieShape: enumField<TieShape>(),
  tieWidth: enumField<PenWidth>(),
  topicType: enumField<TopicType>(),
  textWidth: intField(),
  topicWidth: intField(),
  topicHeight: intField(),
  treeDistance: enumField<TopicSpace>(),
  levelDistance: enumField<TopicSpace>(),
} as const;

/**
 * Apart from `elementType` and `name`, the keys are those of `RELATIONSHIP_FIELDS`. Control points
 * and the ids of the ends are left out, as they belong to one single line.
 */
export const RELATIONSHIP_STYLE_FIELDS = {
  elementType: enumField<MapElementType>(),
  fillColor: textField(),
  guid: guidField(),
  lineColor: textField(),
  linePattern: enumField<PenPattern>(),
  lineWidth: enumField<PenWidth>(),
  name: textField(),
  ref1PointShape: enumField<EndpointShape>(),
  ref2PointShape: enumField<EndpointShape>(),
  relationshipShape: enumField<RelationshipShape>(),
} as const;

/**
 * Take care with `elementType`: `MapElementType` has 2 for boundaries and 3 for relationships,
 * while `ItemType` has 3 for boundaries and 2 for relationships, so the two can't be exchanged.
 */
export const BOUNDARY_STYLE_FIELDS = {
  boundaryShape: enumField<BoundaryShape>(),
  elementType: enumField<MapElementType>(),
  fillColor: textField(),
  guid: guidField(),
  lineColor: textField(),
  linePattern: enumField<PenPattern>(),
  lineWidth: enumField<PenWidth>(),
  name: textField(),
} as const;

/**
 * The look that the next new relationship takes, its label's colour and font included; never stored. The record of a new
 * relationship lists the values in this order, so new rows go last.
 */
export const REMEMBERED_STYLE_FIELDS = {
  guid: liveOnly(guidField()),
  fillColor: liveOnly(textField()),
  lineColor: liveOnly(textField()),
  lineWidth: liveOnly(enumField<PenWidth>()),
  linePattern: liveOnly(enumField<PenPattern>()),
  relationshipShape: liveOnly(enumField<RelationshipShape>()),
  ref1PointShape: liveOnly(enumField<EndpointShape>()),
  ref2PointShape: liveOnly(enumField<EndpointShape>()),
  fontColor: liveOnly(textField()),
  name: liveOnly(textField()),
  size: liveOnly(intField()),
  bold: liveOnly(flagField()),
  italic: liveOnly(flagField()),
  underline: liveOnly(flagField()),
  strikethrough: liveOnly(flagField()),
} as const satisfies Readonly<Record<FontFormatName, unknown>> & FieldTable;

/**
 * Only single values can be rows, so the default style is given by its id, and the styles
 * themselves are not listed here.
 */
export const STYLE_LIBRARY_FIELDS = {
  defaultStyleId: guidField(),
  guid: guidField(),
} as const;

/**
 * Place decides which names the derived types get. Five of these eight rows are in both; the cell
 * adds `link` and so has six names, the record adds `markerGuiD` and `markerName` and has seven.
 * Adding, removing and exchanging icons are methods, 221 to 230, so no row needs a number.
 */
export const ICON_FIELDS = {
  guid: guidField(),
  imageType: enumField<ImageType>(),
  markerOrder: intField(),
  name: textField(),
  markerGuiD: storedOnly(guidField()),
  markerName: storedOnly(textField()),
  base64: textField(),
  link: liveOnly(textField()),
} as const;

/**
 * The margins are texts and must be parsed before any reckoning. `imageType` begins at 0, which is
 * `pngImage`, so other formats have to be set. Unlike an icon's, the `link` is stored.
 */
export const IMAGE_FIELDS = {
  bottomContentMargin: textField(),
  guid: guidField(),
  imageType: enumField<ImageType>(),
  leftContentMargin: textField(),
  link: textField(),
  markerOrder: intField(),
  name: textField(),
  rightContentMargin: textField(),
  topContentMargin: textField(),
  base64: textField(),
} as const;

/** The map's background picture, and its foreground picture. */
export const MAP_IMAGE_FIELDS = {
  guid: guidField(),
  imageType: enumField<ImageType>(),
  link: textField(),
  name: textField(),
  base64: textField(),
  markerOrder: liveOnly(intField()),
} as const;

/**
 * The date is a number of milliseconds, as in the other tables, and not a text.
 */
export const ATTACHMENT_FIELDS = {
  dateModified: dateField(),
  guid: guidField(),
  name: textField(),
  url: textField(),
} as const;

/**
 * The recorded views are no rows here; creating and deleting them are the methods 295 to 298. The
 * name has no number, so there is no kind of edit for changing it.
 */
export const PRESENTATION_FIELDS = {
  name: textField(),
  guid: guidField(),
  dateCreated: dateField(),
  dateModified: dateField(),
} as const;

/** A recorded view; its numbers are stored as texts. */
export const MATRIX_FIELDS = {
  guid: liveOnly(guidField()),
  m11: storedOnly(textField()),
  m12: storedOnly(textField()),
  m21: storedOnly(textField()),
  m22: storedOnly(textField()),
  offsetX: storedOnly(textField()),
  offsetY: storedOnly(textField()),
  /** The size of the window that the view filled. Other programs do not store it. */
  width: storedOnly(textField()),
  height: storedOnly(textField()),
} as const;

/** A recorded camera pose; its numbers are stored as texts. */
export const FRAME_3D_FIELDS = {
  guid: liveOnly(guidField()),
  positionX: storedOnly(textField()),
  positionY: storedOnly(textField()),
  positionZ: storedOnly(textField()),
  upX: storedOnly(textField()),
  upY: storedOnly(textField()),
  upZ: storedOnly(textField()),
  rotationX: storedOnly(textField()),
  rotationY: storedOnly(textField()),
  rotationZ: storedOnly(textField()),
  rotationOrder: storedOnly(textField()),
  quaternionX: storedOnly(textField()),
  quaternionY: storedOnly(textField()),
  quaternionZ: storedOnly(textField()),
  quaternionW: storedOnly(textField()),
} as const;

/** Holds the map's thumbnail. */
export const META_OBJECT_FIELDS = {
  thumb64: textField(),
  guid: liveOnly(guidField()),
} as const;

/** An icon group, an image group or an icon marker. */
export const GROUP_FIELDS = {
  guid: guidField(),
  name: textField(),
} as const;

/** An icon library or an image library. */
export const LIBRARY_FIELDS = {
  guid: guidField(),
} as const;
