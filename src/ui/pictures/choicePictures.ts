/**
 * Small pictures of the shapes, ties, lines and ends that a panel offers, in a box of 36 by 32.
 * `body` is filled with the panel's quiet tone, `line` is stroked only, `solid` is filled with the line's colour.
 */
export interface ChoicePicture {
  /**
   * Drawn first, so that `line` and `solid` lie on top of it. The fill covers only the inside; the
   * outline comes from the stroke that the whole picture inherits. In `icon_shape_process1` the
   * box spans 3 to 33, and its `line` adds the bars at x = 7 and x = 29.
   */
  readonly body?: string;
  /**
   * Never filled, even where its path closes, because the picture as a whole has no fill. It is
   * also the one part that `dash` applies to.
   */
  readonly line?: string;
  /**
   * Stroked as well as filled, so it grows by half the pen of 1.6 on each side: the tip of
   * `end_triangle` at x = 32 reaches 32.8. Leave that margin inside the box.
   */
  readonly solid?: string;
  /**
   * Lengths of strokes and gaps in units of the box; without `line` it has no effect. Round caps
   * add 0.8 at both ends of each stroke, so '0.1 4' shows dots about 1.7 long with gaps of 2.4,
   * and '5.5 6' shows dashes of 7.1 with gaps of 4.4.
   */
  readonly dash?: string;
}

/**
 * The shaft behind a solid head, from x = 4 to x = 24. It has to end inside the head, or a gap
 * would show: the triangle's back edge is at 22, the notch of the sheared arrow at 23.5.
 */
const ends = 'M4 16h20';

/**
 * Keys are looked up by a control's `data-icon` or id. `satisfies` checks the entries yet keeps
 * the literal keys, from which `panelIcons` derives its type of names. That module tries these
 * names before the outlines, so a name used in both tables would get the picture from here.
 */
export const CHOICE_PICTURES = {
  // Topics.
  icon_shape_noshape: { line: 'M8 13h20M12 19h12' },
  icon_shape_restangle: { body: 'M3 7h30v18H3z' },
  icon_shape_roundrestangle: {
    body: 'M9 7h18a6 6 0 0 1 6 6v6a6 6 0 0 1-6 6H9a6 6 0 0 1-6-6v-6a6 6 0 0 1 6-6z',
  },
  icon_shape_hexagon: { body: 'M9 7h18l6 9l-6 9H9l-6-9z' },
  icon_shape_octagon: { body: 'M9 7h18l6 5v8l-6 5H9l-6-5v-8z' },
  icon_shape_circle: { body: 'M7 16a11 11 0 1 0 22 0a11 11 0 1 0-22 0z' },
  icon_shape_oval: { body: 'M3 16a15 9.5 0 1 0 30 0a15 9.5 0 1 0-30 0z' },
  icon_shape_underline: { line: 'M3 23h30' },
  icon_shape_rhomb: { body: 'M18 4l12 12l-12 12L6 16z' },
  icon_shape_parallelogram: { body: 'M9 7h24l-6 18H3z' },
  icon_shape_trapezoid: { body: 'M3 7h30l-6 18H9z' },
  icon_shape_reference: { body: 'M4 6h28v14l-14 7l-14-7z' },
  icon_shape_factory: { body: 'M4 13L32 6v20H4z' },
  icon_shape_process1: { body: 'M3 7h30v18H3z', line: 'M7 7v18M29 7v18' },
  icon_shape_process2: { body: 'M3 7h30v18H3z', line: 'M10 7v18M26 7v18' },
  icon_shape_external_data: { body: 'M33 7c-5 3-5 15 0 18H7c-5-3-5-15 0-18z' },
  icon_shape_cartridge: { body: 'M11 7h22v18H3V15z' },
  icon_shape_database: {
    body: 'M7 7h22c5 3 5 15 0 18H7c-5-3-5-15 0-18z',
    line: 'M29 7c-5 3-5 15 0 18',
  },
  icon_shape_dot_full: { solid: 'M12 16a6 6 0 1 0 12 0a6 6 0 1 0-12 0z' },

  // Relationships.
  relation_shape_bezier: { line: 'M4 25C16 27 20 5 32 7' },
  relation_shape_line: { line: 'M4 25L32 7' },
  relation_shape_elbow: { line: 'M4 25l7-3l4-8l6 4l4-8l7-3' },
  relation_shape_angled: { line: 'M4 25l11-2l6-14l11-2' },
  relation_shape_normal_angled: { line: 'M4 25h14V7h14' },

  // Boundaries.
  boundary_shape_curvedLines: {
    body: 'M5 10C11 4 25 5 31 9C35 14 33 22 29 25C22 28 12 28 7 24C2 20 2 14 5 10z',
  },
  boundary_shape_straightLines: { body: 'M10 5l17 1l6 10l-7 11l-15-1l-8-9z' },
  boundary_shape_roundedRec: {
    body: 'M9 6h18a6 6 0 0 1 6 6v8a6 6 0 0 1-6 6H9a6 6 0 0 1-6-6v-8a6 6 0 0 1 6-6z',
  },
  boundary_shape_rectangle: { body: 'M3 6h30v20H3z' },
  boundary_shape_wave: {
    body: 'M5 7q3.3-3 6.5 0t6.5 0t6.5 0t6.5 0q3 4.5 0 9t0 9q-3.3 3-6.5 0t-6.5 0t-6.5 0t-6.5 0q-3-4.5 0-9t0-9z',
  },
  boundary_shape_scallops: {
    body: 'M6 8a4 4 0 0 1 8 0a4 4 0 0 1 8 0a4 4 0 0 1 8 0a4 4 0 0 1 0 8a4 4 0 0 1 0 8a4 4 0 0 1-8 0a4 4 0 0 1-8 0a4 4 0 0 1-8 0a4 4 0 0 1 0-8a4 4 0 0 1 0-8z',
  },
  boundary_shape_zigzag: {
    body: 'M5 8l3.3-3l3.2 3l3.3-3l3.2 3l3.3-3l3.2 3l3.3-3l3.2 3l2 4l-2 4l2 4l-2 4l-3.2 3l-3.3-3l-3.2 3l-3.3-3l-3.2 3l-3.3-3l-3.2 3L5 24l-2-4l2-4l-2-4z',
  },
  boundary_shape_summaryBracket: { line: 'M15 5h4v22h-4M19 16h5' },
  boundary_shape_summaryArc: {
    line: 'M14 5c4 0 5 1.5 5 5v2c0 2.5 1.5 4 5 4c-3.5 0-5 1.5-5 4v2c0 3.5-1 5-5 5',
  },

  // Ties, from a parent at the left to its child.
  icon_curve: { line: 'M4 25C20 25 14 7 32 7' },
  icon_elbow: { line: 'M4 25h12V7h16' },
  icon_roundedelbow: { line: 'M4 25h7a5 5 0 0 0 5-5v-8a5 5 0 0 1 5-5h11' },
  icon_angle: { line: 'M4 25L20 7h12' },
  icon_straight: { line: 'M4 25L32 7' },
  icon_tie_noshape: { line: 'M6 16h.01M30 16h.01M13 11l10 10M23 11l-10 10' },

  // The ends of a relationship.
  end_none: { line: 'M4 16h28' },
  end_triangle: { line: ends, solid: 'M32 16l-10-6v12z' },
  end_arrow: { line: 'M4 16h28M24 9l8 7l-8 7' },
  end_arrow_sheared: { line: ends, solid: 'M32 16l-12-7l3.5 7l-3.5 7z' },
  end_diamond: { line: 'M4 16h16', solid: 'M32 16l-7-6l-7 6l7 6z' },
  end_circle: { line: 'M4 16h20', solid: 'M22 16a5 5 0 1 0 10 0a5 5 0 1 0-10 0z' },

  // Line patterns.
  line_solid: { line: 'M4 16h28' },
  line_dash: { line: 'M4 16h28', dash: '5.5 6' },
  line_dot: { line: 'M4 16h28', dash: '0.1 4' },
  line_dash_dot: { line: 'M4 16h28', dash: '6 4.5 0.1 4.5' },
  line_dash_dot_dot: { line: 'M4 16h28', dash: '6 4 0.1 3.9 0.1 4' },
} as const satisfies Record<string, ChoicePicture>;
