/** What the panels offer, in the order shown. The numbers are those of the stored map. */
import {
  BoundaryShape,
  EndpointShape,
  PenPattern,
  RelationshipShape,
  TieShape,
  TopicShape,
} from '../../model/properties/enums.ts';
import type { Choice } from './choiceList.ts';

type Pictured = Choice & Required<Pick<Choice, 'picture'>>;

export const TOPIC_SHAPES: readonly Pictured[] = [
  { value: TopicShape.noShape, picture: 'icon_shape_noshape', label: 'No shape' },
  {
    value: TopicShape.rectangleShape,
    picture: 'icon_shape_restangle',
    label: 'Rectangle',
    also: [TopicShape.rectangleCalloutShape],
  },
  {
    value: TopicShape.roundedRectangleShape,
    picture: 'icon_shape_roundrestangle',
    label: 'Rounded rectangle',
    also: [
      TopicShape.automaticShape,
      TopicShape.roundedRectangleCalloutShape,
      TopicShape.customImageTopicShape,
    ],
  },
  { value: TopicShape.hexagonShape, picture: 'icon_shape_hexagon', label: 'Hexagon' },
  { value: TopicShape.octagonShape, picture: 'icon_shape_octagon', label: 'Octagon' },
  { value: TopicShape.circleShape, picture: 'icon_shape_circle', label: 'Circle' },
  {
    value: TopicShape.ovalShape,
    picture: 'icon_shape_oval',
    label: 'Oval',
    also: [TopicShape.ovalCalloutShape, TopicShape.thoughtBallonShape],
  },
  {
    value: TopicShape.lineShape,
    picture: 'icon_shape_underline',
    label: 'Line',
    also: [TopicShape.underlineShape],
  },
  { value: TopicShape.rhombShape, picture: 'icon_shape_rhomb', label: 'Rhomb' },
  { value: TopicShape.parallelogramShape, picture: 'icon_shape_parallelogram', label: 'Parallelogram' },
  { value: TopicShape.trapezoidShape, picture: 'icon_shape_trapezoid', label: 'Trapezoid' },
  { value: TopicShape.referenceShape, picture: 'icon_shape_reference', label: 'Reference' },
  { value: TopicShape.factoryShape, picture: 'icon_shape_factory', label: 'Factory' },
  { value: TopicShape.process1Shape, picture: 'icon_shape_process1', label: 'Process 1' },
  { value: TopicShape.process2Shape, picture: 'icon_shape_process2', label: 'Process 2' },
  { value: TopicShape.externalDataShape, picture: 'icon_shape_external_data', label: 'External data' },
  { value: TopicShape.cartridgeShape, picture: 'icon_shape_cartridge', label: 'Cartridge' },
  { value: TopicShape.databaseShape, picture: 'icon_shape_database', label: 'Database' },
  { value: TopicShape.dot, picture: 'icon_shape_dot_full', label: 'Dot' },
];

export const RELATIONSHIP_SHAPES: readonly Pictured[] = [
  { value: RelationshipShape.bezierLineShape, picture: 'relation_shape_bezier', label: 'Curve' },
  { value: RelationshipShape.straightLineShape, picture: 'relation_shape_line', label: 'Straight line' },
  { value: RelationshipShape.elbowLineShape, picture: 'relation_shape_elbow', label: 'Elbow' },
  { value: RelationshipShape.angledLineShape, picture: 'relation_shape_angled', label: 'Angled' },
  {
    value: RelationshipShape.normalAngledLineShape,
    picture: 'relation_shape_normal_angled',
    label: 'Right-angled',
  },
];

export const BOUNDARY_SHAPES: readonly Pictured[] = [
  {
    value: BoundaryShape.curvedLinesBoundaryShape,
    picture: 'boundary_shape_curvedLines',
    label: 'Curved lines',
    also: [BoundaryShape.curveBoundaryShape],
  },
  {
    value: BoundaryShape.straightLinesBoundaryShape,
    picture: 'boundary_shape_straightLines',
    label: 'Straight lines',
  },
  {
    value: BoundaryShape.roundedRectangleBoundaryShape,
    picture: 'boundary_shape_roundedRec',
    label: 'Rounded rectangle',
  },
  { value: BoundaryShape.rectangleBoundaryShape, picture: 'boundary_shape_rectangle', label: 'Rectangle' },
  { value: BoundaryShape.wavesBoundaryShape, picture: 'boundary_shape_wave', label: 'Waves' },
  { value: BoundaryShape.scallopsBoundaryShape, picture: 'boundary_shape_scallops', label: 'Scallops' },
  { value: BoundaryShape.zigZagBoundaryShape, picture: 'boundary_shape_zigzag', label: 'Zigzag' },
  { value: BoundaryShape.bracketBoundaryShape, picture: 'boundary_shape_summaryBracket', label: 'Bracket' },
  {
    value: BoundaryShape.arcBoundaryShape,
    picture: 'boundary_shape_summaryArc',
    label: 'Arc',
    also: [BoundaryShape.shearedArcBoundaryShape],
  },
];

export const TIE_SHAPES: readonly Pictured[] = [
  { value: TieShape.curveTieShape, picture: 'icon_curve', label: 'Curve' },
  { value: TieShape.elbowTieShape, picture: 'icon_elbow', label: 'Elbow' },
  { value: TieShape.roundedElbowTieShape, picture: 'icon_roundedelbow', label: 'Rounded elbow' },
  { value: TieShape.angleTieShape, picture: 'icon_angle', label: 'Angle' },
  { value: TieShape.straightTieShape, picture: 'icon_straight', label: 'Straight' },
  { value: TieShape.noTieShape, picture: 'icon_tie_noshape', label: 'No tie' },
];

/** What maps store as an arrow is drawn as a filled triangle, and what they store as a triangle as an open arrow. */
export const LINE_ENDS: readonly Pictured[] = [
  { value: EndpointShape.noRelationshipEndpoint, picture: 'end_none', label: 'No Shape' },
  { value: EndpointShape.arrowRelationshipEndpoint, picture: 'end_triangle', label: 'Triangle' },
  { value: EndpointShape.triangleRelationshipEndpoint, picture: 'end_arrow', label: 'Arrow' },
  {
    value: EndpointShape.shearedArrowRelationshipEndpoint,
    picture: 'end_arrow_sheared',
    label: 'Arrow Sheared',
  },
  { value: EndpointShape.diamondRelationshipEndpoint, picture: 'end_diamond', label: 'Diamond' },
  { value: EndpointShape.dotRelationshipEndpoint, picture: 'end_circle', label: 'Circle' },
];

export const PATTERNS: readonly Choice[] = [
  { value: PenPattern.solidLinePenPattern, dash: '', label: 'Solid Pen' },
  { value: PenPattern.dashPenPattern, dash: '8 4', label: 'Dash Pen' },
  { value: PenPattern.dotPenPattern, dash: '2 4', label: 'Dot Pen' },
  { value: PenPattern.dashDotPenPattern, dash: '8 4 2 4', label: 'Dash Dot Pen' },
  { value: PenPattern.dashDotDotPenPattern, dash: '8 4 2 4 2 4', label: 'Dash Dot Dot Pen' },
];

/** The numbers sent are indexes into this list, not widths. */
export const WIDTHS: readonly Choice[] = [0.5, 1, 1.5, 2.25, 3, 4.5, 6, 8, 12].map((line, value) => ({
  value,
  line,
  label: line.toFixed(2),
}));

export const FONT_NAMES = [
  'Georgia',
  'Palatino Linotype',
  'Times New Roman',
  'Arial',
  'Arial Black',
  'Comic Sans MS',
  'Impact',
  'Lucida Sans Unicode',
  'Tahoma',
  'Trebuchet MS',
  'Verdana',
  'Courier New',
  'Lucida Console',
] as const;

export const FONT_SIZES = [8, 9, 10, 11, 12, 14, 16, 18, 20, 24, 28, 36, 40, 48, 72] as const;
