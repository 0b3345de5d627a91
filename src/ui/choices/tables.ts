/** What the panels offer, in the order shown. The numbers are those of the stored map. */
import type { Choice } from './choiceList.ts';

type Pictured = Choice & Required<Pick<Choice, 'picture'>>;

export const TOPIC_SHAPES: readonly Pictured[] = [
  { value: 1, picture: 'icon_shape_noshape', label: 'No shape' },
  { value: 3, picture: 'icon_shape_restangle', label: 'Rectangle', also: [10] },
  { value: 2, picture: 'icon_shape_roundrestangle', label: 'Rounded rectangle', also: [0, 9, 13] },
  { value: 6, picture: 'icon_shape_hexagon', label: 'Hexagon' },
  { value: 7, picture: 'icon_shape_octagon', label: 'Octagon' },
  { value: 5, picture: 'icon_shape_circle', label: 'Circle' },
  { value: 4, picture: 'icon_shape_oval', label: 'Oval', also: [11, 12] },
  { value: 8, picture: 'icon_shape_underline', label: 'Line', also: [14] },
  { value: 15, picture: 'icon_shape_rhomb', label: 'Rhomb' },
  { value: 16, picture: 'icon_shape_parallelogram', label: 'Parallelogram' },
  { value: 17, picture: 'icon_shape_trapezoid', label: 'Trapezoid' },
  { value: 18, picture: 'icon_shape_reference', label: 'Reference' },
  { value: 19, picture: 'icon_shape_factory', label: 'Factory' },
  { value: 20, picture: 'icon_shape_process1', label: 'Process 1' },
  { value: 21, picture: 'icon_shape_process2', label: 'Process 2' },
  { value: 22, picture: 'icon_shape_external_data', label: 'External data' },
  { value: 23, picture: 'icon_shape_cartridge', label: 'Cartridge' },
  { value: 24, picture: 'icon_shape_database', label: 'Database' },
  { value: 25, picture: 'icon_shape_dot_full', label: 'Dot' },
];

export const RELATIONSHIP_SHAPES: readonly Pictured[] = [
  { value: 0, picture: 'relation_shape_bezier', label: 'Curve' },
  { value: 1, picture: 'relation_shape_line', label: 'Straight line' },
  { value: 2, picture: 'relation_shape_elbow', label: 'Elbow' },
  { value: 3, picture: 'relation_shape_angled', label: 'Angled' },
  { value: 4, picture: 'relation_shape_normal_angled', label: 'Right-angled' },
];

export const BOUNDARY_SHAPES: readonly Pictured[] = [
  { value: 0, picture: 'boundary_shape_curvedLines', label: 'Curved lines', also: [10] },
  { value: 1, picture: 'boundary_shape_straightLines', label: 'Straight lines' },
  { value: 2, picture: 'boundary_shape_roundedRec', label: 'Rounded rectangle' },
  { value: 3, picture: 'boundary_shape_rectangle', label: 'Rectangle' },
  { value: 4, picture: 'boundary_shape_wave', label: 'Waves' },
  { value: 5, picture: 'boundary_shape_scallops', label: 'Scallops' },
  { value: 6, picture: 'boundary_shape_zigzag', label: 'Zigzag' },
  { value: 7, picture: 'boundary_shape_summaryBracket', label: 'Bracket' },
  { value: 8, picture: 'boundary_shape_summaryArc', label: 'Arc', also: [9] },
];

export const TIE_SHAPES: readonly Pictured[] = [
  { value: 0, picture: 'icon_curve', label: 'Curve' },
  { value: 1, picture: 'icon_elbow', label: 'Elbow' },
  { value: 2, picture: 'icon_roundedelbow', label: 'Rounded elbow' },
  { value: 3, picture: 'icon_angle', label: 'Angle' },
  { value: 4, picture: 'icon_straight', label: 'Straight' },
  { value: 5, picture: 'icon_tie_noshape', label: 'No tie' },
];

export const LINE_ENDS: readonly Pictured[] = [
  { value: 0, picture: 'end_none', label: 'No Shape' },
  { value: 3, picture: 'end_triangle', label: 'Triangle' },
  { value: 5, picture: 'end_arrow', label: 'Arrow' },
  { value: 4, picture: 'end_arrow_shared', label: 'Arrow Shared' },
  { value: 2, picture: 'end_diamond', label: 'Diamond' },
  { value: 1, picture: 'end_circle', label: 'Circle' },
];

export const PATTERNS: readonly Choice[] = [
  { value: 0, dash: '', label: 'Solid Pen' },
  { value: 1, dash: '8 4', label: 'Dash Pen' },
  { value: 2, dash: '2 4', label: 'Dot Pen' },
  { value: 3, dash: '8 4 2 4', label: 'Dash Dot Pen' },
  { value: 4, dash: '8 4 2 4 2 4', label: 'Dash Dot Dot Pen' },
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
