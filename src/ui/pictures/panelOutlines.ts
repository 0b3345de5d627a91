import { TOOL_OUTLINES } from './toolOutlines.ts';

/** The outlines of the tools in panels, drawn as those of `toolOutlines`. They load later than the page. */
export const PANEL_OUTLINES = {
  font_bold: 'M7 5h6a3.5 3.5 0 0 1 0 7H7zm6 7h1a3.5 3.5 0 0 1 0 7H7v-7',
  font_italic: 'M11 5h6M7 19h6m1-14l-4 14',
  font_color: 'M9 15V8a3 3 0 0 1 6 0v7m-6-4h6M5 19h14',
  font_clear_formatting: 'M17 15l4 4m0-4l-4 4M7 6V5h11v1M7 19h4m2-14L9 19',
  flip_sideways: 'M12 3v18M16 7v10h5zM8 7v10H3z',
  flip_upside_down: 'M3 12h18M7 16h10L7 21zM7 8h10L7 3z',
  upload: 'M4 17v2a2 2 0 0 0 2 2h12a2 2 0 0 0 2-2v-2M7 9l5-5l5 5m-5-5v12',
  edit: 'M4 20h4L18.5 9.5a2.828 2.828 0 1 0-4-4L4 16zm9.5-13.5l4 4',
  remove: TOOL_OUTLINES.icon_delete,
  remove_last: 'M20 6a1 1 0 0 1 1 1v10a1 1 0 0 1-1 1H9l-5-5a1.5 1.5 0 0 1 0-2l5-5zm-8 4l4 4m0-4l-4 4',
  image_top: 'M9 3h6a2 2 0 0 1 2 2v5a2 2 0 0 1-2 2h-6a2 2 0 0 1-2-2v-5a2 2 0 0 1 2-2zM4 16h16M8 20h8',
  image_bottom: 'M9 12h6a2 2 0 0 1 2 2v5a2 2 0 0 1-2 2h-6a2 2 0 0 1-2-2v-5a2 2 0 0 1 2-2zM4 8h16M8 4h8',
  image_left: 'M5 7h5a2 2 0 0 1 2 2v6a2 2 0 0 1-2 2h-5a2 2 0 0 1-2-2v-6a2 2 0 0 1 2-2zM16 10h5M16 14h3',
  image_right: 'M14 7h5a2 2 0 0 1 2 2v6a2 2 0 0 1-2 2h-5a2 2 0 0 1-2-2v-6a2 2 0 0 1 2-2zM3 10h5M5 14h3',
  not_transformable:
    'M5 13a2 2 0 0 1 2-2h10a2 2 0 0 1 2 2v6a2 2 0 0 1-2 2H7a2 2 0 0 1-2-2zM11 16a1 1 0 1 0 2 0a1 1 0 0 0-2 0m-3-5V7a4 4 0 1 1 8 0v4',
  transformable: 'M18 9l3 3l-3 3m-3-3h6M6 9l-3 3l3 3m-3-3h6m0 6l3 3l3-3m-3-3v6m3-15l-3-3l-3 3m3-3v6',
  pattern_center:
    'M5 4h14a2 2 0 0 1 2 2v12a2 2 0 0 1-2 2h-14a2 2 0 0 1-2-2v-12a2 2 0 0 1 2-2zM10 9h4a1 1 0 0 1 1 1v4a1 1 0 0 1-1 1h-4a1 1 0 0 1-1-1v-4a1 1 0 0 1 1-1z',
  pattern_normal:
    'M5 4h14a2 2 0 0 1 2 2v12a2 2 0 0 1-2 2h-14a2 2 0 0 1-2-2v-12a2 2 0 0 1 2-2zM10 4v6a1 1 0 0 1-1 1H3',
  pattern_fit: 'M5 4h14a2 2 0 0 1 2 2v12a2 2 0 0 1-2 2h-14a2 2 0 0 1-2-2v-12a2 2 0 0 1 2-2zM7 4v16M17 4v16',
  pattern_fill:
    'M7 6h10a2 2 0 0 1 2 2v8a2 2 0 0 1-2 2h-10a2 2 0 0 1-2-2v-8a2 2 0 0 1 2-2zM2 6V5a2 2 0 0 1 2-2h1M19 3h1a2 2 0 0 1 2 2v1M22 18v1a2 2 0 0 1-2 2h-1M5 21H4a2 2 0 0 1-2-2v-1',
  pattern_strech:
    'M5 4h14a2 2 0 0 1 2 2v12a2 2 0 0 1-2 2h-14a2 2 0 0 1-2-2v-12a2 2 0 0 1 2-2zM8 12h8M10 9.5L7.5 12l2.5 2.5M14 9.5l2.5 2.5l-2.5 2.5',
  pattern_tile:
    'M5 4h14a2 2 0 0 1 2 2v12a2 2 0 0 1-2 2h-14a2 2 0 0 1-2-2v-12a2 2 0 0 1 2-2zM9 4v16M15 4v16M3 12h18',
  image_paralax: 'M12 4L4 8l8 4l8-4zm-8 8l8 4l8-4M4 16l8 4l8-4',
  image_pin_to_map:
    'M9 11a3 3 0 1 0 6 0a3 3 0 0 0-6 0M17.657 16.657L13.414 20.9a2 2 0 0 1-2.827 0l-4.244-4.243a8 8 0 1 1 11.314 0',
  image_pin_to_screen:
    'M3 5a1 1 0 0 1 1-1h16a1 1 0 0 1 1 1v10a1 1 0 0 1-1 1H4a1 1 0 0 1-1-1zm4 15h10m-8-4v4m6-4v4',
  move_up: 'M12 5v14M6 11l6-6l6 6',
  plus: TOOL_OUTLINES.zoom_plus,
  select_all:
    'M8 9a1 1 0 0 1 1-1h6a1 1 0 0 1 1 1v6a1 1 0 0 1-1 1H9a1 1 0 0 1-1-1zm4 11v.01m4-.01v.01M8 20v.01M4 20v.01M4 16v.01M4 12v.01M4 8v.01M4 4v.01M8 4v.01M12 4v.01M16 4v.01M20 4v.01M20 8v.01M20 12v.01M20 16v.01M20 20v.01',
  right_to_left: 'M16 4H9.5a3.5 3.5 0 0 0 0 7h.5m4 4V4m-4 11V4M5 19h14M7 21l-2-2l2-2',
} as const;
