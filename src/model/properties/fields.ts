/**
 * Every persistent field of every kind of item, in the order in which it is stored. Live cells, stored records,
 * automatic values, undo's setters and copies derive from these rows: a new field is one row.
 */
import type {
  EAlignment,
  EApplicationID,
  EBackgroundPlacement,
  EBackgroundTransform,
  EBoundaryShape,
  EDependencyType,
  EDirectionType,
  EImagePosition,
  EImageType,
  ELayoutType,
  EMapElementType,
  ENumberingType,
  EPenPattern,
  EPenWidth,
  ERelationshipEndpointShape,
  ERelationshipShape,
  ESpecialFlag,
  ETieShape,
  ETopicShape,
  ETopicSpace,
  ETopicType,
} from './enums.ts';
import {
  dateField,
  enumField,
  flagField,
  guidField,
  intField,
  liveOnly,
  storedOnly,
  textField,
} from './fieldKinds.ts';

export const MAP_FIELDS = {
  atRiskColor: textField(),
  bgColor: textField(6001),
  bgImage: textField(),
  bgImageId: guidField(),
  bgImagePlacement: enumField<EBackgroundPlacement>(6005),
  bgimageTransparency: intField(6004),
  fgimageTransparency: intField(6003),
  fgImageTransform: enumField<EBackgroundTransform>(6002),
  dateCreated: dateField(),
  dateModified: dateField(),
  filterAppliedOnMap: flagField(),
  guid: guidField(),
  lastAccessor: enumField<EApplicationID>(),
  layout: enumField<ELayoutType>(),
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
  hasRainbowStyle: flagField(6014),
  bgIsTransformable: flagField(6012),
  fgIsTransformable: flagField(6013),
  bgImageScale: intField(),
  bgImageFrame: flagField(),
  fileFormat: textField(),
  hasCentral: flagField(),
} as const;

export const TOPIC_FIELDS = {
  alert: intField(),
  collapsed: flagField(1002),
  controlled: flagField(),
  customAction: textField(),
  dateCreated: dateField(),
  dateModified: dateField(),
  deleted: flagField(),
  fillColor: textField(1009),
  fillColorGradient: flagField(),
  filtered: flagField(),
  fontColor: textField(1011),
  freeDesired: textField(),
  freeDirection: enumField<EDirectionType>(),
  freeLayout: enumField<ELayoutType>(),
  guid: guidField(),
  html: textField(),
  iconAlignment: enumField<EAlignment>(),
  iconPosition: enumField<EImagePosition>(1021),
  imageAlignment: enumField<EAlignment>(),
  imageId: guidField(1018),
  imagePosition: enumField<EImagePosition>(1022),
  imageSize: textField(1023),
  keyNode: flagField(),
  layout: enumField<ELayoutType>(1003),
  lineColor: textField(1006),
  linePattern: enumField<EPenPattern>(1008),
  lineWidth: enumField<EPenWidth>(1007),
  link: textField(1020),
  mapStyleIdDynamic: guidField(),
  mapStyleIdStatic: guidField(),
  message: textField(),
  messageAction: textField(),
  messageActionSC: textField(),
  numberingDepth: intField(),
  numberingType: enumField<ENumberingType>(),
  parentDirection: enumField<EDirectionType>(),
  posDesired: textField(),
  posReal: textField(),
  refId: storedOnly(guidField()),
  rollupTopic: flagField(),
  rotation: intField(1016),
  shape: enumField<ETopicShape>(1005),
  shapeId: guidField(),
  shrinkSubtopics: intField(),
  sizeConstraint: textField(),
  special: enumField<ESpecialFlag>(),
  styleId: guidField(),
  taskId: guidField(),
  text: textField(1001),
  textAlignment: enumField<EAlignment>(),
  textAllTextWidth: intField(),
  textDesiredWidth: intField(),
  textDrawWidth: intField(),
  textMaxOneWordWidth: intField(),
  tieShape: enumField<ETieShape>(1017),
  tieWidth: enumField<EPenWidth>(1010),
  topicHeight: intField(),
  topicType: enumField<ETopicType>(),
  topicWidth: intField(),
  visible: flagField(),
  zOrder: textField(),
  treeDistance: enumField<ETopicSpace>(),
  levelDistance: enumField<ETopicSpace>(),
} as const;

export const RELATIONSHIP_FIELDS = {
  control1: textField(),
  control1polar: textField(3001),
  control2: textField(),
  control2polar: textField(3002),
  dateCreated: dateField(),
  dateModified: dateField(),
  deleted: flagField(),
  dependency: enumField<EDependencyType>(),
  fillColor: textField(3006),
  guid: guidField(),
  lineColor: textField(3003),
  linePattern: enumField<EPenPattern>(3005),
  lineWidth: enumField<EPenWidth>(3004),
  message: textField(),
  ref1Id: storedOnly(guidField()),
  ref1PointShape: enumField<ERelationshipEndpointShape>(3008),
  ref2Id: storedOnly(guidField()),
  ref2PointShape: enumField<ERelationshipEndpointShape>(3009),
  relationshipShape: enumField<ERelationshipShape>(3007),
  styleId: guidField(),
  visible: flagField(),
  zOrder: textField(),
} as const;

export const BOUNDARY_FIELDS = {
  boundaryShape: enumField<EBoundaryShape>(2002),
  dateCreated: dateField(),
  dateModified: dateField(),
  deleted: flagField(),
  fillColor: textField(2006),
  guid: guidField(),
  lineColor: textField(2003),
  linePattern: enumField<EPenPattern>(2005),
  lineWidth: enumField<EPenWidth>(2004),
  message: textField(),
  styleId: guidField(),
  visible: flagField(),
} as const;

export const FONT_FIELDS = {
  guid: guidField(),
  bold: flagField(1014),
  italic: flagField(1015),
  name: textField(1012),
  size: intField(1013),
  strikethrough: flagField(),
  underline: flagField(),
} as const;

export const NOTE_FIELDS = {
  guid: guidField(),
  html: textField(1019),
  text: textField(),
} as const;

/** A relationship's label. */
export const TEXT_NODE_FIELDS = {
  guid: guidField(),
  fontColor: textField(1011),
  text: textField(3010),
  html: textField(),
} as const;

export const CUSTOM_PROPERTY_FIELDS = {
  guid: guidField(),
  name: textField(1901),
  type: intField(1902),
  data: textField(1903),
  listItems: textField(),
  basic: flagField(),
  editable: flagField(),
  isVisible: flagField(),
  orderIndex: intField(),
} as const;

export const MAP_STYLE_FIELDS = {
  bgColor: textField(),
  bgImage: textField(),
  bgImagePlacement: enumField<EBackgroundPlacement>(),
  bgimageTransparency: intField(),
  guid: guidField(),
  name: textField(),
  zoomLevel: intField(),
  hasRainbowStyle: flagField(),
} as const;

export const TOPIC_STYLE_FIELDS = {
  direction: enumField<EDirectionType>(),
  elementType: enumField<EMapElementType>(),
  fillColor: textField(),
  fontColor: textField(),
  gradient: flagField(),
  guid: guidField(),
  html: textField(),
  iconAlignment: enumField<EAlignment>(),
  iconPosition: enumField<EImagePosition>(),
  imageAlignment: enumField<EAlignment>(),
  imagePosition: enumField<EImagePosition>(),
  layout: enumField<ELayoutType>(),
  level: intField(),
  lineColor: textField(),
  linePattern: enumField<EPenPattern>(),
  lineWidth: enumField<EPenWidth>(),
  name: textField(),
  shape: enumField<ETopicShape>(),
  shapeId: guidField(),
  shrinkSubtopics: intField(),
  taskFlags: intField(),
  text: textField(),
  textAlignment: enumField<EAlignment>(),
  tieShape: enumField<ETieShape>(),
  tieWidth: enumField<EPenWidth>(),
  topicType: enumField<ETopicType>(),
  textWidth: intField(),
  topicWidth: intField(),
  topicHeight: intField(),
  treeDistance: enumField<ETopicSpace>(),
  levelDistance: enumField<ETopicSpace>(),
} as const;

export const RELATIONSHIP_STYLE_FIELDS = {
  elementType: enumField<EMapElementType>(),
  fillColor: textField(),
  guid: guidField(),
  lineColor: textField(),
  linePattern: enumField<EPenPattern>(),
  lineWidth: enumField<EPenWidth>(),
  name: textField(),
  ref1PointShape: enumField<ERelationshipEndpointShape>(),
  ref2PointShape: enumField<ERelationshipEndpointShape>(),
  relationshipShape: enumField<ERelationshipShape>(),
} as const;

export const BOUNDARY_STYLE_FIELDS = {
  boundaryShape: enumField<EBoundaryShape>(),
  elementType: enumField<EMapElementType>(),
  fillColor: textField(),
  guid: guidField(),
  lineColor: textField(),
  linePattern: enumField<EPenPattern>(),
  lineWidth: enumField<EPenWidth>(),
  name: textField(),
} as const;

/** The look that the next new relationship takes, its label's colour and font included; never stored. */
export const REMEMBERED_STYLE_FIELDS = {
  guid: liveOnly(guidField()),
  fillColor: liveOnly(textField()),
  lineColor: liveOnly(textField()),
  lineWidth: liveOnly(enumField<EPenWidth>()),
  linePattern: liveOnly(enumField<EPenPattern>()),
  relationshipShape: liveOnly(enumField<ERelationshipShape>()),
  ref1PointShape: liveOnly(enumField<ERelationshipEndpointShape>()),
  ref2PointShape: liveOnly(enumField<ERelationshipEndpointShape>()),
  fontColor: liveOnly(textField()),
  name: liveOnly(textField()),
  size: liveOnly(intField()),
  bold: liveOnly(flagField()),
  italic: liveOnly(flagField()),
  underline: liveOnly(flagField()),
  strikethrough: liveOnly(flagField()),
} as const;

export const STYLE_LIBRARY_FIELDS = {
  defaultStyleId: guidField(),
  guid: guidField(),
} as const;

export const ICON_FIELDS = {
  guid: guidField(),
  imageType: enumField<EImageType>(),
  markerOrder: intField(),
  name: textField(),
  markerGuiD: storedOnly(guidField()),
  markerName: storedOnly(textField()),
  base64: textField(),
  link: liveOnly(textField()),
} as const;

export const IMAGE_FIELDS = {
  bottomContentMargin: textField(),
  guid: guidField(),
  imageType: enumField<EImageType>(),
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
  imageType: enumField<EImageType>(),
  link: textField(),
  name: textField(),
  base64: textField(),
  markerOrder: liveOnly(intField()),
} as const;

export const ATTACHMENT_FIELDS = {
  dateModified: dateField(),
  guid: guidField(),
  name: textField(),
  url: textField(),
} as const;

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
