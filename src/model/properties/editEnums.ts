/** The numbers that undo steps and messages between people sharing a map are written with. */

/** The class of a change record. */
export enum RecordType {
  trBase = 0,
  trChat = 1,
  trMain = 2,
  trAction = 3,
  trProperty = 4,
  trMethod = 5,
  trPropertyValue = 6,
}

/** The kind of a live item. */
export enum ItemType {
  map = 0,
  topic = 1,
  relation = 2,
  boundary = 3,
  font = 100,
  note = 101,
  textNode = 102,
  customProperty = 103,
  mapStyle = 201,
  topicStyle = 202,
  relationStyle = 203,
  boundaryStyle = 204,
  mementoRelationStyle = 205,
  /** An item without a kind of its own. */
  some = 9999,
}

/** What a structural action does. */
export enum MethodType {
  create = 0,
  delete = 1,
  switch = 2,
}

/**
 * How an edit is animated on the map. The view has a table with a row for each of these names. Those with "fade" fade out the
 * old look, and then fade in the new one.
 */
export type AnimationName =
  | 'atOnce'
  /** New items, and those that have come to light, fade in; deleted and hidden ones fade out. */
  | 'appear'
  | 'vanish'
  | 'fold'
  /** Lines bulge out, colours blend, and all else that has moved glides. */
  | 'grow'
  | 'blend'
  | 'glide'
  | 'fadeItems'
  | 'fadeOutlines'
  | 'fadeTexts'
  | 'fadeTies'
  | 'fadeTiesBelow'
  | 'fadeMovedTopics'
  | 'fadeMovedBranches'
  | 'fadeBoundaries'
  | 'fadeMap'
  | 'fadeBackground'
  | 'fadeForeground'
  | 'exchangeIcons'
  | 'exchangeImages'
  | 'exchangeBackground'
  | 'exchangeForeground';
