/**
 * Holds the line drawings of the page as bare path data, without size, colour or pen. `pageIcons`
 * wraps a path in an SVG of its own, while `canvasSprites` scales some of them into the sheets for
 * the canvas. The keys serve as the type `IconName` and are matched against a control's
 * `data-icon` or id, so a control whose name has no key here silently gets no icon from
 * `drawIcons`. Drawings that stand under more than one key are constants above the table, so that
 * the copies cannot drift apart; this first one serves `icon_floating` and `floating-topic`.
 */
const floating =
  'M6.5 6h11a3.5 3.5 0 0 1 3.5 3.5v5a3.5 3.5 0 0 1-3.5 3.5h-11a3.5 3.5 0 0 1-3.5-3.5v-5a3.5 3.5 0 0 1 3.5-3.5zM9 12h6M12 9v6';
/**
 * Serves `icon_callout` and `callout-topic`. The two lines of text come first, and the bubble
 * starts with a relative move from the end of the second: that line ends at (14, 13), and `m4-9`
 * leads to (18, 4), the right end of the bubble's top edge. If the second line gets another
 * length, the bubble's start shifts with it, while the absolute `H6` and `V7` stay in place, so
 * the outline is distorted. Correct that move along with the text.
 */
const callout = 'M8 9h8m-8 4h6m4-9a3 3 0 0 1 3 3v8a3 3 0 0 1-3 3h-5l-5 3v-3H6a3 3 0 0 1-3-3V7a3 3 0 0 1 3-3z';
/**
 * Serves `icon_relationship` and `relationship-topic`. Each of the five parts starts with an
 * absolute move, so one can be changed without shifting the others, but they have to meet. The
 * lower box spans 3 to 11 by 15 to 21, the upper one 13 to 21 by 3 to 9. The curve runs from (7,
 * 15), the middle of the lower box's top edge, to (13, 6), the middle of the upper box's left
 * edge. The arrow's stem and its head both end at (18, 12), three units below the upper box.
 */
const relationship =
  'M5 15h4a2 2 0 0 1 2 2v2a2 2 0 0 1-2 2h-4a2 2 0 0 1-2-2v-2a2 2 0 0 1 2-2zM15 3h4a2 2 0 0 1 2 2v2a2 2 0 0 1-2 2h-4a2 2 0 0 1-2-2v-2a2 2 0 0 1 2-2zM7 15c0-5 1.5-9 6-9M14 18h1a3 3 0 0 0 3-3v-3M16 14l2-2l2 2';
/**
 * Serves `icon_boundary` and `boundary-topic`. The dashes of the frame are separate strokes one
 * unit long, because `outlined` sets no dash pattern; the round caps lengthen them a little.
 * Several are reached by a relative move from the dash before: `M9 3h1` ends at (10, 3), for
 * example, and `M9 21h1m4-18` leads from (10, 21) to (14, 3). `icon_boundary_shapes` repeats this
 * same frame as text of its own, with a rounded box instead of the plus, so a change to the frame
 * has to be made there too.
 */
const boundary =
  'M5 3a2 2 0 0 0-2 2m16-2a2 2 0 0 1 2 2m0 14a2 2 0 0 1-2 2M5 21a2 2 0 0 1-2-2M9 3h1M9 21h1m4-18h1m-1 18h1M3 9v1m18-1v1M3 14v1m18-1v1M9.5 12h5M12 9.5v5';
/**
 * Serves `icon_save` and `hamb_save_and_back`. The outer edge is not closed by `z`; it returns
 * exactly to (6, 4), where the round caps hide the seam. The circle consists of two half arcs,
 * since an arc that ends where it starts draws nothing. It ends at its own start, (10, 14), and
 * from there `m4-10` leads to (14, 4) on the top edge, where the small inner frame begins. Moving
 * the circle therefore moves the start of that frame too.
 */
const save =
  'M6 4h10l4 4v10a2 2 0 0 1-2 2H6a2 2 0 0 1-2-2V6a2 2 0 0 1 2-2M10 14a2 2 0 1 0 4 0a2 2 0 1 0-4 0m4-10v4H8V4';
/**
 * Serves `icon_delete` and `icon_clear_presentation`, and through `icon_delete` also `remove` in
 * `panelOutlines`, so a change here shows in all three. The lid, the two bars and the body are
 * open strokes that meet by their coordinates: the lid lies at y = 7, the body leaves it at (5, 7)
 * and returns to it at (19, 7), and the handle stands on it at x = 9 and x = 15. If the lid moves,
 * the start of the body and both feet of the handle have to follow.
 */
const trash =
  'M4 7h16m-10 4v6m4-6v6M5 7l1 12a2 2 0 0 0 2 2h8a2 2 0 0 0 2-2l1-12M9 7V4a1 1 0 0 1 1-1h4a1 1 0 0 1 1 1v3';

/** The outlines of the page's tools: path data in a box of 24, drawn with a round pen and no fill. See also `panelOutlines`. */
export const TOOL_OUTLINES = {
  // The toolbar.
  icon_hamburger: 'M4 6h16M4 12h16M4 18h16',
  icon_floating: floating,
  icon_callout: callout,
  icon_submenu_topic: 'M12 3c7.2 0 9 1.8 9 9s-1.8 9-9 9s-9-1.8-9-9s1.8-9 9-9m3 9H9m3-3v6',
  icon_relationship: relationship,
  icon_boundary: boundary,
  icon_notes: 'M5 5a2 2 0 0 1 2-2h10a2 2 0 0 1 2 2v14a2 2 0 0 1-2 2H7a2 2 0 0 1-2-2zm4 2h6m-6 4h6m-6 4h4',
  icon_link:
    'M9 15l6-6m-4-3l.463-.536a5 5 0 0 1 7.071 7.072L18 13m-5 5l-.397.534a5.07 5.07 0 0 1-7.127 0a4.97 4.97 0 0 1 0-7.071L6 11',
  icon_themes:
    'M12 21a9 9 0 0 1 0-18c4.97 0 9 3.582 9 8c0 1.06-.474 2.078-1.318 2.828S17.693 15 16.5 15H14a2 2 0 0 0-1 3.75A1.3 1.3 0 0 1 12 21M7.5 10.5a1 1 0 1 0 2 0a1 1 0 1 0-2 0m4-3a1 1 0 1 0 2 0a1 1 0 1 0-2 0m4 3a1 1 0 1 0 2 0a1 1 0 1 0-2 0',
  icon_topic_shapes:
    'M3 5a2 2 0 1 0 4 0a2 2 0 1 0-4 0m14 0a2 2 0 1 0 4 0a2 2 0 1 0-4 0M3 19a2 2 0 1 0 4 0a2 2 0 1 0-4 0m14 0a2 2 0 1 0 4 0a2 2 0 1 0-4 0M5 7v10M7 5h10M7 19h10m2-12v10',
  icon_relationship_shapes:
    'M3 19a2 2 0 1 0 4 0a2 2 0 0 0-4 0M19 7a2 2 0 1 0 0-4a2 2 0 0 0 0 4m-5-2a2 2 0 0 0-2 2v10a2 2 0 0 1-2 2',
  icon_boundary_shapes:
    'M5 3a2 2 0 0 0-2 2m16-2a2 2 0 0 1 2 2m0 14a2 2 0 0 1-2 2M5 21a2 2 0 0 1-2-2M9 3h1M9 21h1m4-18h1m-1 18h1M3 9v1m18-1v1M3 14v1m18-1v1M9.5 9.5h5a1.5 1.5 0 0 1 1.5 1.5v2a1.5 1.5 0 0 1-1.5 1.5h-5a1.5 1.5 0 0 1-1.5-1.5v-2a1.5 1.5 0 0 1 1.5-1.5z',
  icon_library:
    'M15 8h.01M3 6a3 3 0 0 1 3-3h12a3 3 0 0 1 3 3v12a3 3 0 0 1-3 3H6a3 3 0 0 1-3-3zM3 16l5-5c.928-.893 2.072-.893 3 0l5 5M14 14l1-1c.928-.893 2.072-.893 3 0l3 3',
  group_topic_boundary_fill_color:
    'M5 16l1.465 1.638a2 2 0 1 1-3.015.099zm8.737-6.263c2.299-2.3 3.23-5.095 2.081-6.245s-3.945-.217-6.244 2.082s-3.231 5.095-2.082 6.244s3.946.218 6.245-2.081M7.492 11.818c.362.362.768.676 1.208.934l6.895 4.047c1.078.557 2.255-.075 3.692-1.512s2.07-2.614 1.512-3.692q-.557-1.077-4.047-6.895a6 6 0 0 0-.934-1.208',
  group_background_fill_color:
    'M5 5a2 2 0 0 1 2-2h10a2 2 0 0 1 2 2v2a2 2 0 0 1-2 2H7a2 2 0 0 1-2-2zM19 6h1a2 2 0 0 1 2 2a5 5 0 0 1-5 5h-5v2m-2 1a1 1 0 0 1 1-1h2a1 1 0 0 1 1 1v4a1 1 0 0 1-1 1h-2a1 1 0 0 1-1-1z',
  icon_photos:
    'M8 6h10a2 2 0 0 1 2 2v10a2 2 0 0 1-2 2H6M4 18a2 2 0 1 0 4 0a2 2 0 1 0-4 0M8 18V6a2 2 0 1 0-4 0v12',
  icon_transform:
    'M10.09 4.01l.496-.495a2 2 0 0 1 2.828 0l7.071 7.07a2 2 0 0 1 0 2.83l-7.07 7.07a2 2 0 0 1-2.83 0l-7.07-7.07a2 2 0 0 1 0-2.83L7.05 7.05H3.062m3.988 3.988V7.05',
  icon_lines: 'M4 18v.01M8 18v.01m4-.01v.01m4-.01v.01m4-.01v.01M18 12h2m-9 0h2m-9 0h2M4 6h16',
  icon_ties:
    'M17 4a1 1 0 0 1 1-1h2a1 1 0 0 1 1 1v2a1 1 0 0 1-1 1h-2a1 1 0 0 1-1-1zM3 18a1 1 0 0 1 1-1h2a1 1 0 0 1 1 1v2a1 1 0 0 1-1 1H4a1 1 0 0 1-1-1zM17 5C10.373 5 5 10.373 5 17',
  icon_font: 'M4 20h3m7 0h7M6.9 15h6.9m-3.6-8.7L16 20M5 20l6-16h2l7 16',
  icon_presentation: 'M3 4h18M4 4v10a2 2 0 0 0 2 2h12a2 2 0 0 0 2-2V4m-8 12v4m-3 0h6M8 12l3-3l2 2l3-3',
  zoom_minus: 'M5 12h14',
  zoom_plus: 'M12 5v14m-7-7h14',
  fit_center: 'M16 4h4v4m-6 2l6-6M8 20H4v-4m0 4l6-6m6 6h4v-4m-6-2l6 6M8 4H4v4m0-4l6 6',
  icon_save: save,
  undo: 'M9 14l-4-4l4-4M5 10h11a4 4 0 1 1 0 8h-1',
  redo: 'M15 14l4-4l-4-4M19 10H8a4 4 0 1 0 0 8h1',
  close: 'M18 6L6 18M6 6l12 12',
  new_line: 'M18 6v6a3 3 0 0 1-3 3H5l4-4m0 8l-4-4',

  // The presentation bars.
  icon_back_presentation: 'M5 12h14M5 12l6 6m-6-6l6-6',
  icon_creation_presentation:
    'M19.933 13.041a8 8 0 1 1-9.925-8.788c3.899-1 7.935 1.007 9.425 4.747M20 4v5h-5M10.5 9.5v5l4-2.5z',
  icon_focus_lens_presentation:
    'M11.5 12a.5.5 0 1 0 1 0a.5.5 0 1 0-1 0M5 12a7 7 0 1 0 14 0a7 7 0 1 0-14 0m7-9v2m-9 7h2m7 7v2m7-9h2',
  icon_2d_presentation:
    'M15 6h.01M3 6a3 3 0 0 1 3-3h12a3 3 0 0 1 3 3v8a3 3 0 0 1-3 3H6a3 3 0 0 1-3-3zM3 13l4-4a3 5 0 0 1 3 0l4 4M13 12l2-2a3 5 0 0 1 3 0l3 3M8 21h.01M12 21h.01M16 21h.01',
  icon_speaker:
    'M15 8a5 5 0 0 1 0 8m2.7-11a9 9 0 0 1 0 14M6 15H4a1 1 0 0 1-1-1v-4a1 1 0 0 1 1-1h2l3.5-4.5A.8.8 0 0 1 11 5v14a.8.8 0 0 1-1.5.5z',
  icon_3d_VR:
    'M3 8v8.5A2.5 2.5 0 0 0 5.5 19h1.06a3 3 0 0 0 2.34-1.13l1.54-1.92a2 2 0 0 1 3.12 0l1.54 1.92A3 3 0 0 0 17.44 19h1.06a2.5 2.5 0 0 0 2.5-2.5V8a2 2 0 0 0-2-2H5a2 2 0 0 0-2 2M7 12a1 1 0 1 0 2 0a1 1 0 1 0-2 0m8 0a1 1 0 1 0 2 0a1 1 0 1 0-2 0',
  icon_3d_AR:
    'M4 8V6a2 2 0 0 1 2-2h2M4 16v2a2 2 0 0 0 2 2h2m8-16h2a2 2 0 0 1 2 2v2m-4 12h2a2 2 0 0 0 2-2v-2m-8-3.5l4-2.5m-8 0l4 2.5V17l4-2.5V10l-4-2.5zM8 10v4.5l4 2.5',
  icon_3d_presentation:
    'M21 16.008V7.99a1.98 1.98 0 0 0-1-1.717l-7-4.008a2.02 2.02 0 0 0-2 0L4 6.273c-.619.355-1 1.01-1 1.718v8.018c0 .709.381 1.363 1 1.717l7 4.008a2.02 2.02 0 0 0 2 0l7-4.008c.619-.355 1-1.01 1-1.718M12 22V12m0 0l8.73-5.04m-17.46 0L12 12',
  icon_capture_presentation:
    'M12 20H5a2 2 0 0 1-2-2V9a2 2 0 0 1 2-2h1a2 2 0 0 0 2-2a1 1 0 0 1 1-1h6a1 1 0 0 1 1 1a2 2 0 0 0 2 2h1a2 2 0 0 1 2 2v3.5M16 19h6m-3-3v6M9 13a3 3 0 1 0 6 0a3 3 0 0 0-6 0',
  icon_play_presentation: 'M7 4v16l13-8z',
  icon_stop_presentation: 'M5 7a2 2 0 0 1 2-2h10a2 2 0 0 1 2 2v10a2 2 0 0 1-2 2H7a2 2 0 0 1-2-2z',
  icon_clear_presentation: trash,
  speech_pause:
    'M6 6a1 1 0 0 1 1-1h2a1 1 0 0 1 1 1v12a1 1 0 0 1-1 1H7a1 1 0 0 1-1-1zm8 0a1 1 0 0 1 1-1h2a1 1 0 0 1 1 1v12a1 1 0 0 1-1 1h-2a1 1 0 0 1-1-1z',
  speech_play_all: 'M3 5v14l8-7zm11 0v14l8-7z',

  // Commands that a page may offer.
  dots: 'M4 12a1 1 0 1 0 2 0a1 1 0 1 0-2 0m7 0a1 1 0 1 0 2 0a1 1 0 1 0-2 0m7 0a1 1 0 1 0 2 0a1 1 0 1 0-2 0',
  icon_delete: trash,
  icon_copy:
    'M7 9.667A2.667 2.667 0 0 1 9.667 7h8.666A2.667 2.667 0 0 1 21 9.667v8.666A2.667 2.667 0 0 1 18.333 21H9.667A2.667 2.667 0 0 1 7 18.333zM4.012 16.737A2 2 0 0 1 3 15V5c0-1.1.9-2 2-2h10c.75 0 1.158.385 1.5 1',
  icon_paste:
    'M9 5H7a2 2 0 0 0-2 2v12a2 2 0 0 0 2 2h10a2 2 0 0 0 2-2V7a2 2 0 0 0-2-2h-2M9 5a2 2 0 0 1 2-2h2a2 2 0 0 1 2 2a2 2 0 0 1-2 2h-2a2 2 0 0 1-2-2',
  icon_cut:
    'M4 17a3 3 0 1 0 6 0a3 3 0 1 0-6 0m10 0a3 3 0 1 0 6 0a3 3 0 1 0-6 0m-4.85-2.15L18 4M6 4l8.85 10.85',
  collab_one: 'M8 7a4 4 0 1 0 8 0a4 4 0 0 0-8 0M6 21v-2a4 4 0 0 1 4-4h4a4 4 0 0 1 4 4v2',
  collab_many:
    'M5 7a4 4 0 1 0 8 0a4 4 0 1 0-8 0M3 21v-2a4 4 0 0 1 4-4h4a4 4 0 0 1 4 4v2m1-17.87a4 4 0 0 1 0 7.75M21 21v-2a4 4 0 0 0-3-3.85',
  social_share:
    'M3 12a3 3 0 1 0 6 0a3 3 0 1 0-6 0m12-6a3 3 0 1 0 6 0a3 3 0 1 0-6 0m0 12a3 3 0 1 0 6 0a3 3 0 1 0-6 0m-6.3-7.3l6.6-3.4m-6.6 6l6.6 3.4',
  open_file:
    'M5 19l2.757-7.351A1 1 0 0 1 8.693 11H21a1 1 0 0 1 .986 1.164l-.996 5.211A2 2 0 0 1 19.026 19za2 2 0 0 1-2-2V6a2 2 0 0 1 2-2h4l3 3h7a2 2 0 0 1 2 2v2',
  import_file:
    'M14 3v4a1 1 0 0 0 1 1h4M5 13V5a2 2 0 0 1 2-2h7l5 5v11a2 2 0 0 1-2 2h-5.5M2 19h7m-3-3l3 3l-3 3',
  hamb_export: 'M14 3v4a1 1 0 0 0 1 1h4M11.5 21H7a2 2 0 0 1-2-2V5a2 2 0 0 1 2-2h7l5 5v5m-5 6h7m-3-3l3 3l-3 3',
  hamb_save_and_back: save,
  hamb_keys:
    'M4 6h16a2 2 0 0 1 2 2v8a2 2 0 0 1-2 2H4a2 2 0 0 1-2-2V8a2 2 0 0 1 2-2M6 10h.01M10 10h.01M14 10h.01M18 10h.01M6 14h.01M18 14h.01M10 14h4',
  hamb_tour: 'M3 12a9 9 0 1 0 18 0a9 9 0 0 0-18 0m5 4l2-6l6-2l-2 6z',
  exportHtml:
    'M3 12a9 9 0 1 0 18 0a9 9 0 0 0-18 0m.6-3h16.8M3.6 15h16.8M11.5 3a17 17 0 0 0 0 18m1-18a17 17 0 0 1 0 18',
  exportFree:
    'M3 17a2 2 0 0 1 2-2h2a2 2 0 0 1 2 2v2a2 2 0 0 1-2 2H5a2 2 0 0 1-2-2zm12 0a2 2 0 0 1 2-2h2a2 2 0 0 1 2 2v2a2 2 0 0 1-2 2h-2a2 2 0 0 1-2-2zM9 5a2 2 0 0 1 2-2h2a2 2 0 0 1 2 2v2a2 2 0 0 1-2 2h-2a2 2 0 0 1-2-2zM6 15v-1a2 2 0 0 1 2-2h8a2 2 0 0 1 2 2v1m-6-6v3',
  exportOPML: 'M9 6h11m-8 6h8m-5 6h5M5 6v.01M8 12v.01M11 18v.01',
  exportImage:
    'M15 8h.01M12.5 21H6a3 3 0 0 1-3-3V6a3 3 0 0 1 3-3h12a3 3 0 0 1 3 3v6.5M3 16l5-5c.928-.893 2.072-.893 3 0l4 4M14 14l1-1c.653-.629 1.413-.815 2.13-.559M19 16v6m3-3l-3 3l-3-3',
  exportTxt:
    'M14 3v4a1 1 0 0 0 1 1h4M17 21H7a2 2 0 0 1-2-2V5a2 2 0 0 1 2-2h7l5 5v11a2 2 0 0 1-2 2M9 9h1m-1 4h6m-6 4h6',

  // Menus that load with the page, and icons that are used in several places.
  'sub-topic':
    'M5 9h2a2 2 0 0 1 2 2v2a2 2 0 0 1-2 2h-2a2 2 0 0 1-2-2v-2a2 2 0 0 1 2-2zM15 8h4a2 2 0 0 1 2 2v4a2 2 0 0 1-2 2h-4a2 2 0 0 1-2-2v-4a2 2 0 0 1 2-2zM9 12h4',
  'floating-topic': floating,
  'sibling-topic':
    'M12 4h7a2 2 0 0 1 2 2v2a2 2 0 0 1-2 2h-7a2 2 0 0 1-2-2v-2a2 2 0 0 1 2-2zM12 14h7a2 2 0 0 1 2 2v2a2 2 0 0 1-2 2h-7a2 2 0 0 1-2-2v-2a2 2 0 0 1 2-2zM10 7H6a2 2 0 0 0-2 2v6a2 2 0 0 0 2 2h4',
  'callout-topic': callout,
  'relationship-topic': relationship,
  'boundary-topic': boundary,
  clear_transform: 'M3.06 13a9 9 0 1 0 .49-4.087M3 4.001v5h5M11 12a1 1 0 1 0 2 0a1 1 0 1 0-2 0',
  rotate_left: 'M19.95 11a8 8 0 1 0-.5 4m.5 5v-5h-5',
  rotate_right: 'M4.05 11a8 8 0 1 1 .5 4m-.5 5v-5h5',
  skew_left: 'M4 6h12l4 12H8z',
  skew_right: 'M8 6h12l-4 12H4z',
  chevron_right: 'M9 6l6 6l-6 6',
  search: 'M3 10a7 7 0 1 0 14 0a7 7 0 1 0-14 0m18 11l-6-6',
  external: 'M12 6H6a2 2 0 0 0-2 2v10a2 2 0 0 0 2 2h10a2 2 0 0 0 2-2v-6m-7 1l9-9m-5 0h5v5',
} as const;
