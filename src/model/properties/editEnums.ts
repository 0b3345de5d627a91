// The numbers that undo steps and messages between people sharing a map are written with.

/** The class of a change record. */
export enum TRTypeEnum {
  trBase = 0,
  trChat = 1,
  trMain = 2,
  trAction = 3,
  trProperty = 4,
  trMethod = 5,
  trPropertyValue = 6,
}

/** The kind of a live item. */
export enum TRItemTypeEnum {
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
export enum TRMethodTypeEnum {
  create = 0,
  delete = 1,
  switch = 2,
}

/**
 * The animation that plays when a change record is applied; never stored. The digits of the fades stand for the slots
 * fill, tie, outline, selection mark and text of an item's view, 1 for those that fade.
 */
export enum TRAnimateEnum {
  none = 0,
  alphaIn = 1,
  alphaOut = 2,
  color = 3,
  position = 4,
  fadeOutFadeIn = 5,
  fadeOutFadeIn_01000 = 6,
  fadeOutFadeIn_00110 = 7,
  fadeOutFadeIn_00001 = 8,
  topicImage = 20,
  topicIcons = 21,
}
