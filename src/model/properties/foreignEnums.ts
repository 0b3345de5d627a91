/**
 * Numbers of other programs and of the hosting service. Maps keep animations of presentations and planning tasks, though this editor
 * shows neither.
 */

/** What a topic does when a presentation comes to it. */
export enum EAnimationEffect {
  unknownAnimationEffect = 0,
  noEffectAnimationEffect = 1,
  fadeInAnimationEffect = 2,
  fadeOutAnimationEffect = 3,
  shadowAnimationEffect = 4,
  blurAnimationEffect = 5,
  glowAnimationEffect = 6,
  skewAnimationEffect = 7,
  rotateAnimationEffect = 8,
  zoomInAnimationEffect = 9,
  zoomOutAnimationEffect = 10,
  fanOutAnimationEffect = 11,
  translucentAnimationEffect = 12,
  solidAnimationEffect = 14,
}

/** The direction or order of such an effect. */
export enum EAnimationEffectType {
  noneAnimationEffectType = 0,
  fanOutPlaceAnimationEffectType = 1,
  fanOutParallelAnimationEffectType = 2,
  fanOutSequentialAnimationEffectType = 3,
  skewLeftAnimationEffectType = 4,
  skewRightAnimationEffectType = 5,
  rotateLeftAnimationEffectType = 6,
  rotateRightAnimationEffectType = 7,
  rotateTopAnimationEffectType = 8,
  rotateBottomAnimationEffectType = 9,
  rotateClockwiseAnimationEffectType = 10,
  rotateCounterclockwiseAnimationEffectType = 11,
}

/** How a presentation gets from one view to the next. */
export enum ESceneTransition {
  unknownSceneTransition = 0,
  panSceneTransition = 1,
  jumpToSceneTransition = 2,
}

/** When an effect begins. */
export enum EStartTrigger {
  unknownStartTrigger = 0,
  onClickStartTrigger = 1,
  withPreviousStartTrigger = 2,
  afterPreviousStartTrigger = 3,
}

/** Where a link leads. */
export enum EHyperlinkType {
  hyperlinkToPhoneNumber = 0,
  hyperlinkToEMail = 1,
  hyperlinkToWebPage = 2,
  hyperlinkToFolder = 3,
  hyperlinkToFile = 4,
  hyperlinkToMap = 5,
  hyperlinkToMapElement = 6,
}

/** The working hours by which tasks are planned. */
export enum ECalendarType {
  simple = 0,
  standard = 1,
  nightShift = 2,
  twentyFourHours = 3,
  custom = 4,
  noCalendar = 5,
}

/** What binds a task to a date. */
export enum EConstraintType {
  asSoomAsPossibleConstraint = 0,
  asLateAsPossibleConstraint = 1,
  finishNoEarlierThanConstraint = 2,
  finishNoLaterThenConstraint = 3,
  mustFinishOnConstraint = 4,
  mustStartOnConstraint = 5,
  startNoEarlierThenConstraint = 6,
  startNoLaterThenConstraint = 7,
}

/** The unit in which the length of a task is given. */
export enum EDurationUnit {
  minute = 0,
  hour = 1,
  day = 2,
  week = 3,
  month = 4,
  year = 5,
}

/** How an exception from a calendar repeats. */
export enum EExceptionType {
  daily = 0,
  yearlyMonthDay = 1,
  yearlyPositional = 2,
  monthlyMonthDay = 3,
  monthlyPositional = 4,
  weekly = 5,
}

/** Which of the weekdays of a month an exception falls on. */
export enum EExceptionPosition {
  first = 0,
  second = 1,
  third = 2,
  fourth = 3,
}

export enum EWeekDay {
  monday = 0,
  tuesday = 1,
  wednesday = 2,
  thursday = 3,
  friday = 4,
  saturday = 5,
  sunday = 6,
}

/** How the hosting service names the format of a stored file. */
export enum ImportType {
  /** A map of this editor. */
  none = 0,
  mindMaster = 1,
  OPML = 2,
  freeMind = 3,
  // Nothing here reads these three: the service converts them itself.
  mindJet = 4,
  xMind = 5,
  xMindJet = 6,
  txt = 7,
}
