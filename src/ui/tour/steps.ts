/**
 * The steps of the guided tour, in their order. A line of a balloon has at most 35 letters, to fit a phone; the words are
 * right for a mouse and for a finger. What the members mean stands with their type.
 */
import type { TourStep } from '../../interaction/tour/step.ts';

/** A click on this control does the step. */
const press = (zoneSelector: string, description: string): TourStep => ({
  onMenu: true,
  zoneSelector,
  commandName: 'tap',
  commandSelector: zoneSelector,
  direction: 'right',
  description,
});

/** Any of the elements with this class does the step. */
const choose = (
  zoneSelector: string,
  className: string,
  description: string,
  direction = 'down',
): TourStep => ({
  onMenu: true,
  zoneSelector,
  commandName: 'tap',
  commandSelector: `@${className}`,
  direction,
  description,
});

const pickColor = (row: string, input: string, description: string): TourStep => ({
  onMenu: true,
  zoneSelector: `${row} span`,
  commandName: 'pickcolor',
  commandSelector: input,
  direction: 'right',
  description,
});

/** A press on the map that selects something. */
const select = (zoneType: string, description: string, direction = 'up'): TourStep => ({
  zoneType,
  commandName: 'tap',
  commandPass: 'touch',
  direction,
  description,
});

const toCorner = (description: string): TourStep => ({
  mouseOnly: true,
  zoneType: 'quickmenu',
  commandName: 'hovermove',
  direction: 'up',
  description,
});

const drawOut = (zoneType: string, description: string): TourStep => ({
  zoneType,
  commandName: 'touch',
  commandPass: 'hovermove',
  direction: 'right',
  description,
});

const dropIn = (zoneType: string, description: string): TourStep => ({
  zoneType,
  commandName: 'tap,release',
  commandPass: 'hovermove,drag,dragend',
  commandHitAnywhere: true,
  direction: 'down',
  description,
});

/** Shows what was done, for so many milliseconds. */
const pause = (description: string, zoneType = 'item', milliseconds = '2000'): TourStep => ({
  zoneType,
  commandName: 'timer',
  commandSelector: milliseconds,
  direction: 'up',
  description,
});

export const TOUR_STEPS: readonly TourStep[] = [
  // A new topic
  { id: 1, ...select('central', 'Press the topic in the middle') },
  { id: 2, ...toCorner('Move the pointer to this corner:;the quick menu opens') },
  drawOut('qmaddtopic', 'Press here and keep holding'),
  dropIn('right_screen', 'Drag it here, then let go'),
  pause('Well done!;Your map has a new topic'),
  {
    zoneType: 'item',
    commandName: 'doubletap',
    commandSelector: '|Go|userInput',
    direction: 'up',
    description: 'Press it twice quickly to name it',
  },
  {
    onMenu: true,
    zoneSelector: '#userInputHolder',
    commandName: 'tap',
    commandSelector: '|Is|userInput',
    commandHitAnywhere: true,
    direction: 'up',
    description: 'Type a name, then press Enter;or anywhere beside the box',
  },
  {
    ...pause('This is how a map grows:;one topic after another', 'none'),
    zoneSelector: 'reset',
    direction: 'center-up',
  },

  // Its shape and its icon
  press('#icon_topic_shapes', 'Open the topic style'),
  choose('#topic_shape_holder', 'img_shape', 'Choose a shape;for your topic'),
  press('#icon_library', 'Pictures say a lot:;open images and icons'),
  {
    ...press('#topic_li2', 'Go to the icons'),
    commandName: 'activate',
    commandSelector: '#topic_image_library_tabs;1',
    direction: 'up',
  },
  choose('#topic_icon_library_container', 'img_icons_library', 'Choose an icon', 'up'),
  pause('Now nobody will miss it'),

  // A callout and a boundary
  press('#icon_submenu_topic', 'See what you can insert'),
  press('#callout-topic', 'Add a callout'),
  pause('Callouts are for short remarks'),
  select('main', 'Press your topic again'),
  press('#icon_submenu_topic', 'There is more to insert'),
  press('#boundary-topic', 'Add a boundary'),
  press('#icon_boundary_shapes', 'A boundary holds topics together.;It has a style of its own:;open it here'),
  choose('#boundary_shape_holder', 'img_shape', 'Choose a shape for the boundary'),
  pickColor('#boundary_fill_color', '#colorPickerBoundaryFillColor', 'Open its fill color'),
  choose('.color-palette', 'color-swatch', 'Press one of these colors'),

  // A relationship
  select('central', 'Now join two topics:;press the one in the middle', 'right'),
  toCorner('Move the pointer to this corner:;the quick menu opens again'),
  drawOut('qmaddrelation', 'This button joins topics:;press it and keep holding'),
  dropIn('left_screen', 'Drag the line here, then let go'),
  {
    title: 'Animating Relationship creation',
    zoneType: 'none',
    commandName: 'timer',
    commandSelector: '500',
  },
  { ...select('relation', 'This is a relationship:;press its line'), commandSelector: 'only' },
  {
    title: 'Menu - Relation Shape Icon ',
    ...press('#icon_relationship_shapes', 'A relationship, too,;has a style of its own:;open it here'),
  },
  {
    title: 'Menu - Relations shape choice',
    ...choose('#topic_relation_holder', 'img_shape', 'Choose a shape;for the relationship'),
  },
  pickColor('#relationship_ln_color', '#colorPickerRelationshipLineColor', 'Open its color'),
  choose('.color-palette', 'color-swatch', 'Press a color for the line'),
  pause('Very good!;Topics, boundaries, relationships:;now you know them all'),

  // The map itself
  {
    title: 'Map - Empty space select',
    ...select('map', 'Press an empty place on the map', 'center'),
    commandSelector: 'only',
  },
  {
    title: 'Menu - Background textures',
    ...press(
      '#icon_photos',
      'When nothing is selected,;the tools are for the whole map:;open the background images',
    ),
  },
  {
    title: 'Select texture',
    ...choose('#map_pattern_library_container', 'img_image_library', 'Choose a background', 'right'),
  },
  select('map', "That's it: the map is yours!;Press anywhere to go on;with your own ideas", 'center'),
];
