/**
 * What the stored fields of a map may hold. The numbers are part of the file format; a number that is no member is kept as it
 * stands.
 */

/** These stand in `shapes`, which comes before this folder and so can't import them from here. */
export { BoundaryShape, TieShape, TopicShape } from '../../shapes/shapeNumbers.ts';

/** What kind of topic it is; a map style also files its topic entries by it. */
export enum TopicType {
  styleTopicElement = 0,
  centralElement = 1,
  topicElement = 2,
  calloutElement = 3,
  floatingElement = 4,
}

/** How a map or a topic places its children; new maps use free placement. */
export enum LayoutType {
  noMapLayout = 0,
  fourDirectionLayout = 1,
  mapLayout = 2,
  leftMapLayout = 3,
  rightMapLayout = 4,
  orgLayout = 5,
  upOrgLayout = 6,
  downOrgLayout = 7,
  splitTreeType = 8,
  leftTreeType = 9,
  rightTreeType = 10,
  freeLayoutType = 11,
}

export enum DirectionType {
  directionCenter = 0,
  directionRight = 1,
  directionDown = 2,
  directionLeft = 3,
  directionUp = 4,
}

/** A spacing step between topics. */
export enum TopicSpace {
  extraSmall = 0,
  small = 1,
  medium = 2,
  large = 3,
  extraLarge = 4,
}

export enum Alignment {
  alignLeft = 0,
  alignRight = 1,
  alignTop = 2,
  alignBottom = 3,
  alignCenter = 4,
}

/** Where a topic's picture or icons stand beside its text. */
export enum ImagePosition {
  imageTop = 0,
  imageBottom = 1,
  imageLeft = 2,
  imageRight = 3,
}

export enum NumberingType {
  numeric = 0,
  capitalRoman = 1,
  smallRoman = 2,
  capitalLetters = 3,
  smallLetters = 4,
}

/** Bits that combine. */
export enum SpecialFlag {
  none = 0,
  floatingAsCentral = 1,
}

/** Steps of line width, named after their width in map units. */
export enum PenWidth {
  halfPenWidth = 0,
  onePenWidth = 1,
  oneAndAHalfPenWidth = 2,
  twoAndAQuarterPenWidth = 3,
  threePenWidth = 4,
  fourAndAHalfPenWidth = 5,
  sixPenWidth = 6,
  eightPenWidth = 7,
  twelvePenWidth = 8,
}

export enum PenPattern {
  solidLinePenPattern = 0,
  dashPenPattern = 1,
  dotPenPattern = 2,
  dashDotPenPattern = 3,
  dashDotDotPenPattern = 4,
}

export enum RelationshipShape {
  bezierLineShape = 0,
  straightLineShape = 1,
  elbowLineShape = 2,
  angledLineShape = 3,
  normalAngledLineShape = 4,
}

/** What is drawn at an end of a relationship. */
export enum EndpointShape {
  noRelationshipEndpoint = 0,
  dotRelationshipEndpoint = 1,
  diamondRelationshipEndpoint = 2,
  arrowRelationshipEndpoint = 3,
  shearedArrowRelationshipEndpoint = 4,
  triangleRelationshipEndpoint = 5,
}

export enum DependencyType {
  finishToStart = 0,
  startToFinish = 1,
  startToStart = 2,
  finishToFinish = 3,
}

/** How the background picture covers the map. */
export enum BackgroundPlacement {
  centerBackground = 0,
  normalBackground = 1,
  flipBackgroundHorizontally = 2,
  flipBackgroundVertically = 3,
  flipBackgroundHorizontallyAndVertically = 4,
  fitBackground = 5,
  fillBackground = 6,
  stretchBackground = 7,
  fixedOnScreen = 8,
}

/** How the foreground picture follows the view. */
export enum BackgroundTransform {
  fixedOnMap = 0,
  fixedOnMapSK = 1,
  fixedOnScreen = 2,
  parallax = 3,
  parallaxSK = 4,
}

export enum ImageType {
  pngImage = 0,
  jpegImage = 1,
  svgImage = 2,
}

/** The kind of element a style entry is for. */
export enum MapElementType {
  unknownMapElement = 0,
  topicMapElement = 1,
  boundaryMapElement = 2,
  relationshipMapElement = 3,
  decorationMapElement = 4,
}

/** The kind of application that last wrote a map. */
export enum ApplicationId {
  ovDesktop = 0,
  ovWeb = 1,
  oViPad = 2,
  oViPhone = 3,
  ovApiExternal = 4,
  ovWebApiExternal = 5,
  external = 6,
}
