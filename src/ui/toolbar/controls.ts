/**
 * The controls of the page: the tools of its bars and the rows of its menus. To add one, write a row here and put an
 * element with its id where it stands in `editor.html`. Which pages go without it stands in `absent.ts`.
 */

import type { KeyCommand, PageCommand } from '../../interaction/keyTable.ts';
import { type Backend, backend } from '../backend.ts';
import { byId } from '../dom.ts';
import { chooseFile } from '../files/opening.ts';
import { downloadJson, saveAndStay } from '../files/saving.ts';
import { share } from '../files/shareLinks.ts';
import type { PageActions } from '../pageActions.ts';
import type { IconName } from '../pictures/pageIcons.ts';
import { clearPlaces, enter3D, enterAR, enterVR, leave3D, recordPlace, stop3D } from '../presenting/bar3D.ts';
import { present, stopPresenting } from '../presenting/bars.ts';
import { toggleCreation, toggleLens } from '../presenting/replayButtons.ts';
import {
  clearSlides,
  closeSlides,
  openSlides,
  playSlides,
  recordSlide,
  stopSlides,
} from '../presenting/slidesBar.ts';
import type { SelectionNotice } from '../selectionRecords.ts';
import { openTour } from '../tour/openTour.ts';
import { closeMap, saveAndClose } from './closing.ts';

/** Entry points that take nothing. */
type PlainCommand = {
  [N in keyof Backend]: Parameters<Backend[N]> extends [] ? N : never;
}[keyof Backend];

export interface Control {
  /** The text of a tool's tip or of a menu row. */
  readonly name: string;
  /** Only where the icon's name isn't the control's id. */
  readonly icon?: IconName;
  /** Whether the control shows for this selection. Without it, the selection doesn't matter. */
  readonly shows?: (selection: SelectionNotice) => boolean | undefined;

  /** The id of the panel that a click opens. */
  readonly opens?: string;
  /** The panel opens beside a row of another one, which stays open. */
  readonly inside?: true;
  /** The map takes no input while the panel is open. */
  readonly blocksMap?: true;

  /** What a click does; not set where a panel handles the control. Tips and menus show the keys of a command named here. */
  readonly does?: PlainCommand | ((page: PageActions) => void);
  /** A command with the same effect, whose keys tips and menus show. */
  readonly keysOf?: KeyCommand | PageCommand;
  /** A key with the same effect that is in no key table, since only one state of the map handles it. */
  readonly key?: string;
  /** The interaction on the map ends first; most entry points do that themselves. */
  readonly quits?: true;
  /** Arrow keys steer what it begins, so the map gets the keyboard. */
  readonly steers?: true;
  /** Closes open panels before it acts: it may open the text box at once, or want the user to choose a topic that they cover. */
  readonly closes?: 'panel';
}

export const CONTROLS = {
  // Tools at the left edge
  icon_hamburger: { name: 'Menu', opens: 'hamburger_panel' },
  icon_floating: { name: 'New floating topic', shows: (s) => s.onlyMap, does: 'addFloating', quits: true },
  icon_callout: {
    name: 'New callout',
    shows: (s) => s.hasItems && !s.onlyTopics,
    does: 'addCallout',
    quits: true,
  },
  icon_submenu_topic: { name: 'Insert', shows: (s) => s.onlyTopics, opens: 'topic_panel' },
  icon_relationship: {
    name: 'New relationship',
    shows: (s) => s.canCreateRelationship && !s.onlyTopics,
    does: 'addRelationship',
    quits: true,
  },
  icon_boundary: { name: 'New boundary', shows: () => false, does: 'addBoundary', quits: true },
  icon_notes: { name: 'Notes', shows: (s) => s.onlyOneTopic, opens: 'notes_panel', blocksMap: true },
  icon_link: { name: 'Links', shows: (s) => s.onlyTopics, opens: 'link_panel', blocksMap: true },
  dots: { name: 'Edit', opens: 'dots_menu' },
  icon_themes: { name: 'Themes', shows: (s) => s.onlyMap, opens: 'theme_panel' },
  icon_topic_shapes: { name: 'Topic style', shows: (s) => s.onlyTopics, opens: 'topic_shapes_panel' },
  icon_relationship_shapes: {
    name: 'Relationship style',
    shows: (s) => s.onlyRelationships,
    opens: 'relationship_shapes_panel',
  },
  icon_boundary_shapes: {
    name: 'Boundary style',
    shows: (s) => s.onlyBoundaries,
    opens: 'boundary_shapes_panel',
  },
  icon_library: {
    name: 'Images and icons',
    shows: (s) => s.onlyTopics,
    opens: 'topic_image_library_panel',
    blocksMap: true,
  },
  group_topic_boundary_fill_color: { name: 'Fill color', shows: (s) => s.onlyTopicsAndBoundaries },
  group_background_fill_color: { name: 'Background color', shows: (s) => s.onlyMap },
  icon_photos: {
    name: 'Background images',
    shows: (s) => s.onlyMap,
    opens: 'map_image_library_panel',
    blocksMap: true,
  },
  icon_transform: { name: 'Rotate and skew', shows: (s) => s.onlyMap, opens: 'transform_panel' },
  icon_lines: { name: 'Lines', shows: (s) => s.hasDiverseItemSelection, opens: 'lines_panel' },
  icon_ties: { name: 'Tie style', shows: (s) => s.onlyTopics, opens: 'tie_style_panel' },
  icon_font: { name: 'Text format', shows: (s) => s.canHasText, opens: 'font_panel' },
  icon_presentation: { name: 'Present', does: present, closes: 'panel' },

  // The bars that take their place while presenting
  icon_back_presentation: { name: 'Back', does: stopPresenting, closes: 'panel' },
  icon_creation_presentation: { name: 'Replay the creation', does: toggleCreation, closes: 'panel' },
  icon_focus_lens_presentation: { name: 'Focus lens', does: toggleLens, steers: true },
  icon_2d_presentation: { name: 'Slides', does: openSlides, closes: 'panel' },
  icon_speaker: { name: 'Text to Speech', opens: 'speech_panel' },
  icon_3d_VR: { name: 'Virtual reality', does: enterVR, steers: true, closes: 'panel' },
  icon_3d_AR: { name: 'Augmented reality', does: enterAR, steers: true, closes: 'panel' },
  icon_3d_presentation: { name: '3D', does: enter3D, steers: true, closes: 'panel' },
  icon_back_presentation_2d: {
    name: 'Back',
    icon: 'icon_back_presentation',
    does: closeSlides,
    closes: 'panel',
  },
  icon_capture_presentation_2d: {
    name: 'Record slide',
    icon: 'icon_capture_presentation',
    does: recordSlide,
    closes: 'panel',
  },
  icon_play_presentation_2d: {
    name: 'Play',
    icon: 'icon_play_presentation',
    does: playSlides,
    closes: 'panel',
  },
  icon_stop_presentation_2d: {
    name: 'Stop',
    icon: 'icon_stop_presentation',
    does: stopSlides,
    closes: 'panel',
  },
  icon_clear_presentation_2d: {
    name: 'Remove all slides',
    icon: 'icon_clear_presentation',
    does: clearSlides,
    closes: 'panel',
  },
  icon_photos_2d: {
    name: 'Background images',
    icon: 'icon_photos',
    opens: 'map_image_library_panel',
    blocksMap: true,
  },
  icon_transform_2d: { name: 'Rotate and skew', icon: 'icon_transform', opens: 'transform_panel' },
  icon_back_presentation_3d: { name: 'Back', icon: 'icon_back_presentation', key: 'End', does: leave3D },
  icon_capture_presentation_3d: {
    name: 'Record view',
    icon: 'icon_capture_presentation',
    key: 'O',
    does: recordPlace,
  },
  icon_play_presentation_3d: {
    name: 'Play',
    icon: 'icon_play_presentation',
    key: 'P',
    does: 'presentation3DPlay',
  },
  icon_stop_presentation_3d: { name: 'Stop', icon: 'icon_stop_presentation', does: stop3D },
  icon_clear_presentation_3d: {
    name: 'Remove all views',
    icon: 'icon_clear_presentation',
    key: 'K',
    does: clearPlaces,
  },

  // The map and its view
  collab_one: { name: 'Who is here' },
  collab_many: { name: 'Who is here' },
  icon_save: { name: 'Save to a file', opens: 'filesave_panel' },
  social_share: { name: 'Share', does: share, closes: 'panel' },
  save_copy: { name: 'Save a copy', icon: 'icon_save', does: saveAndStay, keysOf: 'save' },
  undo: { name: 'Undo', does: 'undo' },
  redo: { name: 'Redo', does: 'redo' },
  close: { name: 'Close', does: closeMap, closes: 'panel' },
  play_creation: { name: 'Play Creation', icon: 'icon_play_presentation', does: toggleCreation },
  zoom_minus: { name: 'Zoom out', does: () => backend.viewZoom('-1'), keysOf: 'zoomOut' },
  zoom_plus: { name: 'Zoom in', does: () => backend.viewZoom('1'), keysOf: 'zoomIn' },
  fit_center: { name: 'Fit the map', does: 'viewReset' },

  // The menu. What it imports and exports stands in `importExport/formatTable.ts`
  hamb_open: { name: 'Open', icon: 'open_file', does: chooseFile, closes: 'panel' },
  hamb_import: { name: 'Import', icon: 'import_file', opens: 'hamb_imports_panel', inside: true },
  hamb_export: { name: 'Export To', opens: 'hamb_exports_panel', inside: true },
  hamb_save_and_back: { name: 'Save and Close', does: saveAndClose, closes: 'panel' },
  hamb_keys: { name: 'Keys', opens: 'keys_panel', inside: true },
  hamb_tour: { name: 'Guided tour', does: openTour, closes: 'panel' },
  filesave_button: {
    name: 'Save',
    does: () => downloadJson((byId('filesave_text') as HTMLInputElement).value),
    closes: 'panel',
  },

  // Insert
  'sub-topic': { name: 'Sub Topic', does: 'addTopic', closes: 'panel' },
  'floating-topic': {
    name: 'Floating Topic',
    shows: (s) => s.onlyOneWithoutTie,
    does: 'addFloating',
    closes: 'panel',
  },
  'sibling-topic': {
    name: 'Sibling Topic',
    shows: (s) => s.onlyOneWithTie,
    does: 'addSibling',
    closes: 'panel',
  },
  'callout-topic': { name: 'Callout', does: 'addCallout', closes: 'panel' },
  'relationship-topic': {
    name: 'Relationship',
    shows: (s) => s.canCreateRelationship,
    does: 'addRelationship',
    closes: 'panel',
  },
  'boundary-topic': {
    name: 'Boundary',
    shows: (s) => s.canAddBoundary,
    does: 'addBoundary',
    closes: 'panel',
  },

  // Edit
  dots_cut: { name: 'Cut', icon: 'icon_cut', does: 'cutSelected', closes: 'panel' },
  dots_copy: { name: 'Copy', icon: 'icon_copy', does: 'copySelected', closes: 'panel' },
  dots_paste: { name: 'Paste', icon: 'icon_paste', does: 'pasteSelected', closes: 'panel' },
  dots_delete: { name: 'Delete', icon: 'icon_delete', does: 'deleteSelected', closes: 'panel' },

  // Rotate and skew
  clear_transform: { name: 'Reset Rotation/Skew', does: 'viewResetSkewRotate' },
  rotate_left: { name: 'Rotate Left', does: () => backend.viewRotate('15') },
  rotate_right: { name: 'Rotate Right', does: () => backend.viewRotate('-15') },
  skew_left: { name: 'Skew Left', does: () => backend.viewSkewX('200') },
  skew_right: { name: 'Skew Right', does: () => backend.viewSkewX('-200') },

  // Text to speech; the panel handles their clicks
  'sh-btn-start-speech': { name: 'Read the selection', icon: 'icon_play_presentation' },
  'sh-btn-play-all-speech': { name: 'Read the whole map', icon: 'speech_play_all' },
  'sh-btn-pause-speech': { name: 'Pause', icon: 'speech_pause' },
  'sh-btn-stop-speech': { name: 'Stop', icon: 'icon_stop_presentation' },

  // Rows of the style panels that open a list
  topic_ln_width: { name: 'Line Width', opens: 'lines_width_panel', inside: true },
  relationship_ln_width: { name: 'Width', opens: 'lines_width_panel', inside: true },
  relationship_ln_pattern: { name: 'Pattern', opens: 'lines_pattern_panel', inside: true },
  relationship_ln_begin_style: {
    name: 'Begin Style',
    opens: 'relationship_begin_style_panel',
    inside: true,
  },
  relationship_ln_end_style: { name: 'End Style', opens: 'relationship_end_style_panel', inside: true },
  boundary_ln_width: { name: 'Line Width', opens: 'lines_width_panel', inside: true },
  boundary_ln_pattern: { name: 'Line Pattern', opens: 'lines_pattern_panel', inside: true },
  ln_pattern: {
    name: 'Pattern',
    shows: (s) => s.onlyRelationshipsOrBoundaries,
    opens: 'lines_pattern_panel',
    inside: true,
  },
  ln_width: { name: 'Width', opens: 'lines_width_panel', inside: true },
  tie_ln_width: { name: 'Width', opens: 'tie_lines_width_panel', inside: true },
} as const satisfies Readonly<Record<string, Control>>;
