/** The short form in which built-in map styles are written, and its translation to stored records. */
import { GuidD } from '../../../foundation/guid.ts';
import {
  EAlignment,
  EBackgroundPlacement,
  EBoundaryShape,
  EImagePosition,
  ELayoutType,
  EPenPattern,
  EPenWidth,
  ERelationshipEndpointShape,
  ERelationshipShape,
  ETopicShape,
  ETopicType,
} from '../enums.ts';
import type { ValuesOf } from '../fieldKinds.ts';
import type {
  BOUNDARY_STYLE_FIELDS,
  FONT_FIELDS,
  MAP_STYLE_FIELDS,
  RELATIONSHIP_STYLE_FIELDS,
  TOPIC_STYLE_FIELDS,
} from '../fields.ts';

/**
 * The keys are the names a look may use, because `TopicLook` takes its type from them. A new shape
 * is usable in palettes as soon as it has an entry here.
 */
const SHAPES = {
  rounded: ETopicShape.roundedRectangleShape,
  rectangle: ETopicShape.rectangleShape,
  oval: ETopicShape.ovalShape,
  circle: ETopicShape.circleShape,
  hexagon: ETopicShape.hexagonShape,
  octagon: ETopicShape.octagonShape,
  balloon: ETopicShape.roundedRectangleCalloutShape,
  squareBalloon: ETopicShape.rectangleCalloutShape,
  ovalBalloon: ETopicShape.ovalCalloutShape,
  thought: ETopicShape.thoughtBallonShape,
  underline: ETopicShape.underlineShape,
} as const;

const BOUNDARIES = {
  curved: EBoundaryShape.curvedLinesBoundaryShape,
  straight: EBoundaryShape.straightLinesBoundaryShape,
  rounded: EBoundaryShape.roundedRectangleBoundaryShape,
  rectangle: EBoundaryShape.rectangleBoundaryShape,
  waves: EBoundaryShape.wavesBoundaryShape,
  scallops: EBoundaryShape.scallopsBoundaryShape,
  zigzag: EBoundaryShape.zigZagBoundaryShape,
} as const;

const RELATIONSHIPS = {
  curved: ERelationshipShape.bezierLineShape,
  elbow: ERelationshipShape.elbowLineShape,
  angled: ERelationshipShape.normalAngledLineShape,
} as const;

/**
 * Both ends of a relationship choose from this one table.
 */
const ENDS = {
  none: ERelationshipEndpointShape.noRelationshipEndpoint,
  dot: ERelationshipEndpointShape.dotRelationshipEndpoint,
  diamond: ERelationshipEndpointShape.diamondRelationshipEndpoint,
  arrow: ERelationshipEndpointShape.arrowRelationshipEndpoint,
  sheared: ERelationshipEndpointShape.shearedArrowRelationshipEndpoint,
  triangle: ERelationshipEndpointShape.triangleRelationshipEndpoint,
} as const;

/**
 * Boundaries and relationships share these patterns. Topics have no choice, since `topicStyle`
 * gives them a solid line.
 */
const PATTERNS = {
  solid: EPenPattern.solidLinePenPattern,
  dash: EPenPattern.dashPenPattern,
  dot: EPenPattern.dotPenPattern,
  dashDot: EPenPattern.dashDotPenPattern,
} as const;

/** Line widths in map units. */
const WIDTHS = {
  0.5: EPenWidth.halfPenWidth,
  1: EPenWidth.onePenWidth,
  1.5: EPenWidth.oneAndAHalfPenWidth,
  2.25: EPenWidth.twoAndAQuarterPenWidth,
  3: EPenWidth.threePenWidth,
  4.5: EPenWidth.fourAndAHalfPenWidth,
  6: EPenWidth.sixPenWidth,
} as const;
/**
 * The numeric keys become literal types, so a width outside the table, such as 2, is a compile
 * error rather than a failed lookup.
 */
type Width = keyof typeof WIDTHS;

/** The look of the topics at one depth. Without a fill they are transparent; without a line they take their parent's colour. */
interface TopicLook {
  readonly shape: keyof typeof SHAPES;
  /** In points. */
  readonly size: number;
  /**
   * Becomes the topic's `fontColor`. It is required, as there is no fallback for text.
   */
  readonly ink: string;
  /**
   * When left out, the stored record has no `fillColor` key at all, and the same goes for `line`
   * and `lineColor`.
   */
  readonly fill?: string;
  readonly line?: string;
  /**
   * The three font flags can only be `true` or absent; absent is stored as `false`.
   */
  readonly bold?: true;
  readonly italic?: true;
  readonly underline?: true;
  /** Outline width; the thinnest unless given. */
  readonly width?: Width;
  /** Width of the tie to the parent; from the usual ones for its place unless given. */
  readonly tie?: Width;
  /**
   * Replaces the derived identifier as a whole, for a part whose identifier does not follow the
   * rule in `partId`.
   */
  readonly guid?: string;
}

export interface StylePalette {
  readonly name: string;
  readonly guid: string;
  readonly background: string;
  /** Each main branch gets a colour of its own. */
  readonly rainbow?: true;
  /**
   * One font name serves all topics of the style; only size and emphasis differ by look.
   */
  readonly font: string;
  /** The central topic, the main topics, and so on; the last look serves for all deeper topics, here and below. */
  readonly central: readonly TopicLook[];
  /**
   * As in `central`, the place in the array is the level. Inserting a look shifts the levels of
   * those after it, and with them their derived identifiers.
   */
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
    /**
     * Required, unlike the boundary's line, and always stored.
     */
    readonly line: string;
    /**
     * The first end is stored as `ref1PointShape` and the second as `ref2PointShape`, so swapping
     * them turns the relationship's look around.
     */
    readonly ends: readonly [first: keyof typeof ENDS, second: keyof typeof ENDS];
    readonly guid?: string;
  };
}

/**
 * The record types are derived from the field tables, so a changed field there shows up as a type
 * error in the functions below.
 */
type StoredTopicStyle = ValuesOf<typeof TOPIC_STYLE_FIELDS> & { font: ValuesOf<typeof FONT_FIELDS> };

export type StoredMapStyle = ValuesOf<typeof MAP_STYLE_FIELDS> & {
  boundaryStyle: ValuesOf<typeof BOUNDARY_STYLE_FIELDS>;
  relationshipStyle: ValuesOf<typeof RELATIONSHIP_STYLE_FIELDS>;
  topicStyles: StoredTopicStyle[];
};

/**
 * What a kind of topic adds to its looks: `texts` and `ties` are indexed by level and may be
 * shorter than the list of looks, since `topicStyle` has a fallback for both.
 */
interface Branch {
  readonly type: ETopicType;
  readonly texts: readonly string[];
  readonly ties: readonly Width[];
}

/**
 * Without a `tie` in the look, levels 0, 1 and 2 get widths 3, 1.5 and 1, and level 3 falls back
 * to 0.5. Level 2 is already past the texts and is called "Subtopic".
 */
const CENTRAL: Branch = {
  type: ETopicType.centralElement,
  texts: ['Central Topic', 'Main Topic'],
  ties: [3, 1.5, 1],
};
/**
 * With no usual ties, a callout gets 0.5 at every level unless its look says otherwise.
 */
const CALLOUT: Branch = { type: ETopicType.calloutElement, texts: ['Callout'], ties: [] };
const FLOATING: Branch = {
  type: ETopicType.floatingElement,
  texts: ['Floating Topic'],
  ties: [2.25, 1],
};

/**
 * The identifier of a part of a style: the style's own, with the part's place at its end. Stored maps name these
 * parts, so this must never change.
 */
const partId = (style: StylePalette, given: string | undefined, place: string): GuidD =>
  GuidD.from(given ?? style.guid.slice(0, -place.length) + place);

/**
 * Builds the stored record for one look. Choices run from the look to the branch's usual value to
 * a fixed default: a floating topic at level 0 gets its look's `tie` if there is one, else 2.25.
 * Layout, alignments and zero sizes are the same for every style. The identifier depends on the
 * branch's type and the level, so changing either gives the part another identifier.
 */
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
    linePattern: EPenPattern.solidLinePenPattern,
    tieWidth: WIDTHS[look.tie ?? branch.ties[level] ?? 0.5],
    gradient: true,
    layout: ELayoutType.mapLayout,
    iconAlignment: EAlignment.alignLeft,
    imageAlignment: EAlignment.alignLeft,
    textAlignment: EAlignment.alignCenter,
    iconPosition: EImagePosition.imageRight,
    imagePosition: EImagePosition.imageLeft,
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

/**
 * Translates a whole palette. Parts without a `guid` take theirs from the style's: the place
 * overwrites as many characters at its end as it has itself, so the length stays the same. With
 * the place "b000", a style identifier ending in "0123456789ab" gives the boundary one ending in
 * "01234567b000". Changing a style's `guid` therefore changes all its derived parts too.
 */
export function toMapStyle(style: StylePalette): StoredMapStyle {
  const { boundary, relationship } = style;
  // The array index becomes the level, so looks must be listed from the top level down without
  // gaps.
  const branch = (kind: Branch, looks: readonly TopicLook[]) =>
    looks.map((look, level) => topicStyle(style, kind, look, level));
  return {
    bgColor: style.background,
    bgImage: GuidD.empty,
    bgImagePlacement: EBackgroundPlacement.normalBackground,
    bgimageTransparency: 0,
    guid: GuidD.from(style.guid),
    name: style.name,
    zoomLevel: 0,
    hasRainbowStyle: style.rainbow ?? false,
    boundaryStyle: {
      boundaryShape: BOUNDARIES[boundary.shape],
      guid: partId(style, boundary.guid, 'b000'),
      ...(boundary.line && { lineColor: boundary.line }),
      linePattern: PATTERNS[boundary.pattern],
      lineWidth: EPenWidth.onePenWidth,
    },
    relationshipStyle: {
      guid: partId(style, relationship.guid, 'c000'),
      lineColor: relationship.line,
      linePattern: PATTERNS[relationship.pattern],
      lineWidth: EPenWidth.oneAndAHalfPenWidth,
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
