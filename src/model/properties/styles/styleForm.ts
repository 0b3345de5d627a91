/** The short form in which built-in map styles are written, and its translation to stored records. */
import { Guid } from '../../../foundation/guid.ts';
import {
  Alignment,
  BackgroundPlacement,
  BoundaryShape,
  EndpointShape,
  ImagePosition,
  LayoutType,
  PenPattern,
  PenWidth,
  RelationshipShape,
  TopicShape,
  TopicType,
} from '../enums.ts';
import type { ValuesOf } from '../fieldKinds.ts';
import type {
  BOUNDARY_STYLE_FIELDS,
  FONT_FIELDS,
  MAP_STYLE_FIELDS,
  RELATIONSHIP_STYLE_FIELDS,
  TOPIC_STYLE_FIELDS,
} from '../fields.ts';

const SHAPES = {
  rounded: TopicShape.roundedRectangleShape,
  rectangle: TopicShape.rectangleShape,
  oval: TopicShape.ovalShape,
  circle: TopicShape.circleShape,
  hexagon: TopicShape.hexagonShape,
  octagon: TopicShape.octagonShape,
  balloon: TopicShape.roundedRectangleCalloutShape,
  squareBalloon: TopicShape.rectangleCalloutShape,
  ovalBalloon: TopicShape.ovalCalloutShape,
  thought: TopicShape.thoughtBallonShape,
  underline: TopicShape.underlineShape,
} as const;

const BOUNDARIES = {
  curved: BoundaryShape.curvedLinesBoundaryShape,
  straight: BoundaryShape.straightLinesBoundaryShape,
  rounded: BoundaryShape.roundedRectangleBoundaryShape,
  rectangle: BoundaryShape.rectangleBoundaryShape,
  waves: BoundaryShape.wavesBoundaryShape,
  scallops: BoundaryShape.scallopsBoundaryShape,
  zigzag: BoundaryShape.zigZagBoundaryShape,
} as const;

const RELATIONSHIPS = {
  curved: RelationshipShape.bezierLineShape,
  elbow: RelationshipShape.elbowLineShape,
  angled: RelationshipShape.normalAngledLineShape,
} as const;

const ENDS = {
  none: EndpointShape.noRelationshipEndpoint,
  dot: EndpointShape.dotRelationshipEndpoint,
  diamond: EndpointShape.diamondRelationshipEndpoint,
  arrow: EndpointShape.arrowRelationshipEndpoint,
  sheared: EndpointShape.shearedArrowRelationshipEndpoint,
  triangle: EndpointShape.triangleRelationshipEndpoint,
} as const;

const PATTERNS = {
  solid: PenPattern.solidLinePenPattern,
  dash: PenPattern.dashPenPattern,
  dot: PenPattern.dotPenPattern,
  dashDot: PenPattern.dashDotPenPattern,
} as const;

/** Line widths in map units. */
const WIDTHS = {
  0.5: PenWidth.halfPenWidth,
  1: PenWidth.onePenWidth,
  1.5: PenWidth.oneAndAHalfPenWidth,
  2.25: PenWidth.twoAndAQuarterPenWidth,
  3: PenWidth.threePenWidth,
  4.5: PenWidth.fourAndAHalfPenWidth,
  6: PenWidth.sixPenWidth,
} as const;
type Width = keyof typeof WIDTHS;

/** The look of the topics at one depth. Without a fill they are transparent; without a line they take their parent's colour. */
interface TopicLook {
  readonly shape: keyof typeof SHAPES;
  /** In points. */
  readonly size: number;
  readonly ink: string;
  readonly fill?: string;
  readonly line?: string;
  readonly bold?: true;
  readonly italic?: true;
  readonly underline?: true;
  /** Outline width; the thinnest unless given. */
  readonly width?: Width;
  /** Width of the tie to the parent; from the usual ones for its place unless given. */
  readonly tie?: Width;
  readonly guid?: string;
}

export interface StylePalette {
  readonly name: string;
  readonly guid: string;
  readonly background: string;
  /** Each main branch gets a colour of its own. */
  readonly rainbow?: true;
  readonly font: string;
  /** The central topic, the main topics, and so on; the last look serves for all deeper topics, here and below. */
  readonly central: readonly TopicLook[];
  readonly callout: readonly TopicLook[];
  readonly floating: readonly TopicLook[];
  /** Without a line, a boundary takes the colour of the topics in it. */
  readonly boundary: {
    readonly shape: keyof typeof BOUNDARIES;
    readonly pattern: keyof typeof PATTERNS;
    readonly line?: string;
    readonly guid?: string;
  };
  readonly relationship: {
    readonly shape: keyof typeof RELATIONSHIPS;
    readonly pattern: keyof typeof PATTERNS;
    readonly line: string;
    readonly ends: readonly [first: keyof typeof ENDS, second: keyof typeof ENDS];
    readonly guid?: string;
  };
}

type StoredTopicStyle = ValuesOf<typeof TOPIC_STYLE_FIELDS> & { font: ValuesOf<typeof FONT_FIELDS> };

export type StoredMapStyle = ValuesOf<typeof MAP_STYLE_FIELDS> & {
  boundaryStyle: ValuesOf<typeof BOUNDARY_STYLE_FIELDS>;
  relationshipStyle: ValuesOf<typeof RELATIONSHIP_STYLE_FIELDS>;
  topicStyles: StoredTopicStyle[];
};

interface Branch {
  readonly type: TopicType;
  readonly texts: readonly string[];
  readonly ties: readonly Width[];
}

const CENTRAL: Branch = {
  type: TopicType.centralElement,
  texts: ['Central Topic', 'Main Topic'],
  ties: [3, 1.5, 1],
};
const CALLOUT: Branch = { type: TopicType.calloutElement, texts: ['Callout'], ties: [] };
const FLOATING: Branch = {
  type: TopicType.floatingElement,
  texts: ['Floating Topic'],
  ties: [2.25, 1],
};

/**
 * The identifier of a part of a style: the style's own, with the part's place at its end. Stored maps name these
 * parts, so this must never change.
 */
const partId = (style: StylePalette, given: string | undefined, place: string): Guid =>
  Guid.from(given ?? style.guid.slice(0, -place.length) + place);

function topicStyle(style: StylePalette, branch: Branch, look: TopicLook, level: number): StoredTopicStyle {
  return {
    topicType: branch.type,
    level,
    text: branch.texts[level] ?? 'Subtopic',
    shape: SHAPES[look.shape],
    ...(look.fill && { fillColor: look.fill }),
    ...(look.line && { lineColor: look.line }),
    fontColor: look.ink,
    lineWidth: WIDTHS[look.width ?? 0.5],
    linePattern: PenPattern.solidLinePenPattern,
    tieWidth: WIDTHS[look.tie ?? branch.ties[level] ?? 0.5],
    gradient: true,
    layout: LayoutType.mapLayout,
    iconAlignment: Alignment.alignLeft,
    imageAlignment: Alignment.alignLeft,
    textAlignment: Alignment.alignCenter,
    iconPosition: ImagePosition.imageRight,
    imagePosition: ImagePosition.imageLeft,
    textWidth: 0,
    topicWidth: 0,
    topicHeight: 0,
    guid: partId(style, look.guid, `${branch.type}00${level}`),
    font: {
      name: style.font,
      size: look.size,
      bold: look.bold ?? false,
      italic: look.italic ?? false,
      underline: look.underline ?? false,
    },
  };
}

export function toMapStyle(style: StylePalette): StoredMapStyle {
  const { boundary, relationship } = style;
  const branch = (kind: Branch, looks: readonly TopicLook[]) =>
    looks.map((look, level) => topicStyle(style, kind, look, level));
  return {
    bgColor: style.background,
    bgImage: Guid.empty,
    bgImagePlacement: BackgroundPlacement.normalBackground,
    bgimageTransparency: 0,
    guid: Guid.from(style.guid),
    name: style.name,
    zoomLevel: 0,
    hasRainbowStyle: style.rainbow ?? false,
    boundaryStyle: {
      boundaryShape: BOUNDARIES[boundary.shape],
      guid: partId(style, boundary.guid, 'b000'),
      ...(boundary.line && { lineColor: boundary.line }),
      linePattern: PATTERNS[boundary.pattern],
      lineWidth: PenWidth.onePenWidth,
    },
    relationshipStyle: {
      guid: partId(style, relationship.guid, 'c000'),
      lineColor: relationship.line,
      linePattern: PATTERNS[relationship.pattern],
      lineWidth: PenWidth.oneAndAHalfPenWidth,
      ref1PointShape: ENDS[relationship.ends[0]],
      ref2PointShape: ENDS[relationship.ends[1]],
      relationshipShape: RELATIONSHIPS[relationship.shape],
    },
    topicStyles: [
      ...branch(CENTRAL, style.central),
      ...branch(CALLOUT, style.callout),
      ...branch(FLOATING, style.floating),
    ],
  };
}
