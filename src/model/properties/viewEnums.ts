/** What the views and the pointer states tell each other about a map on screen. */

/** The circle under the pointer in the explore and look-up menu; 1 to 3 are also the level of detail that is asked for. */
export enum LookupMenuAction {
  none = 0,
  exploreMinimal = 1,
  exploreMedium = 2,
  exploreFull = 3,
  lookUp = 100,
}

/** The sign that tells whether a topic hides its children. */
export enum FoldSign {
  none = 0,
  plus = 1,
  minus = 2,
}

/** The kinds of a custom property's value; its `type` is a plain number and may hold others. */
export enum CustomPropertyType {
  none = 0,
  boolean = 1,
  number = 6,
  text = 10,
  date = 14,
  time = 15,
  dateTime = 16,
}

/** The kinds of picture in a map. */
export enum ImageKind {
  image = 0,
  icon = 1,
  background = 2,
  foreground = 3,
}

/** What a tap on a topic hits. */
export enum IndicatorType {
  none = 0,
  link = 1,
  note = 2,
  image = 3,
  customProperty = 4,
}

/** What moves along with a dragged topic; the number stands in the change record of a move. */
export enum MoveType {
  branchWithCallouts = 0,
  topicOnly = 1,
  topicWithCallouts = 2,
  branchOnly = 3,
}

/** The sector under the pointer in the menu at a topic's corner. */
export enum QuickMenuAction {
  none = 0,
  createRelationshipByDrag = 1,
  createTopicByDrag = 2,
  menuOptions = 3,
}

/** The buttons of the viewer toolbar, from top to bottom. */
export enum ReaderMenuAction {
  none = 0,
  Tessaly = 1,
  zoomPlus = 2,
  zoomMinus = 3,
  center = 4,
  fit = 5,
  presentCreation = 6,
}

/** The kind of topic that a user asks for; hosts send the number as text. */
export enum NewTopicKind {
  floating = 0,
  sibling = 1,
  child = 2,
  callout = 3,
}
