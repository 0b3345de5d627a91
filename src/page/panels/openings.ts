/** Which control opens which panel. A panel with several openers stands in several rows. */
export interface Opening {
  /**
   * Element id, and also the key under which `Panels` finds what prepares the panel. It must stand
   * in one row only, as `openBy` takes the first match.
   */
  readonly opener: string;
  /**
   * Element id. It may repeat: `Panels` tells by the opener, not the panel, whether a click closes
   * or opens.
   */
  readonly panel: string;
  /** Opens beside a row of another panel, which stays open. */
  readonly inside?: true;
  /** The map takes no input while the panel is open. */
  readonly blocksMap?: true;
}

/**
 * `Panels.connect` wires each row to a click. With `topic_panel` open, `topic_ln_width` closes
 * just an open list and puts `lines_width_panel` beside it, while `icon_font` closes everything
 * first. Flags are read from the pressed row, so both photo rows must carry `blocksMap`.
 */
export const OPENINGS = [
  { opener: 'icon_hamburger', panel: 'hamburger_panel' },
  { opener: 'icon_submenu_topic', panel: 'topic_panel' },
  { opener: 'icon_notes', panel: 'notes_panel', blocksMap: true },
  { opener: 'icon_link', panel: 'link_panel', blocksMap: true },
  { opener: 'icon_themes', panel: 'theme_panel' },
  { opener: 'icon_topic_shapes', panel: 'topic_shapes_panel' },
  { opener: 'icon_relationship_shapes', panel: 'relationship_shapes_panel' },
  { opener: 'icon_boundary_shapes', panel: 'boundary_shapes_panel' },
  { opener: 'icon_library', panel: 'topic_image_library_panel', blocksMap: true },
  { opener: 'icon_photos', panel: 'map_image_library_panel', blocksMap: true },
  { opener: 'icon_photos_2d', panel: 'map_image_library_panel', blocksMap: true },
  { opener: 'icon_transform', panel: 'transform_panel' },
  { opener: 'icon_transform_2d', panel: 'transform_panel' },
  { opener: 'icon_lines', panel: 'lines_panel' },
  { opener: 'icon_ties', panel: 'tie_style_panel' },
  { opener: 'icon_font', panel: 'font_panel' },
  { opener: 'dots', panel: 'dots_menu' },
  { opener: 'icon_save', panel: 'filesave_panel' },

  { opener: 'ln_pattern', panel: 'lines_pattern_panel', inside: true },
  { opener: 'relationship_ln_pattern', panel: 'lines_pattern_panel', inside: true },
  { opener: 'boundary_ln_pattern', panel: 'lines_pattern_panel', inside: true },
  { opener: 'ln_width', panel: 'lines_width_panel', inside: true },
  { opener: 'topic_ln_width', panel: 'lines_width_panel', inside: true },
  { opener: 'relationship_ln_width', panel: 'lines_width_panel', inside: true },
  { opener: 'boundary_ln_width', panel: 'lines_width_panel', inside: true },
  { opener: 'tie_ln_width', panel: 'tie_lines_width_panel', inside: true },
  { opener: 'relationship_ln_begin_style', panel: 'relationship_begin_style_panel', inside: true },
  { opener: 'relationship_ln_end_style', panel: 'relationship_end_style_panel', inside: true },
  { opener: 'hamb_import', panel: 'hamb_imports_panel', inside: true },
  { opener: 'hamb_export', panel: 'hamb_exports_panel', inside: true },
] as const satisfies readonly Opening[];

/**
 * `as const` above keeps the ids literal, so a new row extends this type by itself.
 */
export type Opener = (typeof OPENINGS)[number]['opener'];
/**
 * The added one has no row: `Panels.open` shows it with a null opener, and so `place` leaves its
 * position alone.
 */
export type PanelId = (typeof OPENINGS)[number]['panel'] | 'userInputHolder';
