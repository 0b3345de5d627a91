/** The numbers of shapes in stored maps. */

/** The outline of a topic. */
export enum TopicShape {
  /**
   * Stored maps hold these numbers: members may change places, but a new value would turn saved
   * topics into another shape. Zero is a real value, so don't test for a missing shape by
   * truthiness.
   */
  automaticShape = 0,
  noShape = 1,
  roundedRectangleShape = 2,
  rectangleShape = 3,
  ovalShape = 4,
  circleShape = 5,
  hexagonShape = 6,
  octagonShape = 7,
  lineShape = 8,
  roundedRectangleCalloutShape = 9,
  rectangleCalloutShape = 10,
  ovalCalloutShape = 11,
  thoughtBallonShape = 12,
  customImageTopicShape = 13,
  underlineShape = 14,
  rhombShape = 15,
  parallelogramShape = 16,
  trapezoidShape = 17,
  referenceShape = 18,
  factoryShape = 19,
  process1Shape = 20,
  process2Shape = 21,
  externalDataShape = 22,
  cartridgeShape = 23,
  databaseShape = 24,
  dot = 25,
  rhombusShape = 26,
}

/** The connector between a topic and its parent. */
export enum TieShape {
  curveTieShape = 0,
  elbowTieShape = 1,
  roundedElbowTieShape = 2,
  angleTieShape = 3,
  straightTieShape = 4,
  /**
   * Its entry in the table of `ties.ts` is null, so nothing is drawn or hit. That table needs an
   * entry for each member here, or it stops compiling.
   */
  noTieShape = 5,
}

export enum BoundaryShape {
  curvedLinesBoundaryShape = 0,
  straightLinesBoundaryShape = 1,
  roundedRectangleBoundaryShape = 2,
  rectangleBoundaryShape = 3,
  wavesBoundaryShape = 4,
  scallopsBoundaryShape = 5,
  zigZagBoundaryShape = 6,
  bracketBoundaryShape = 7,
  arcBoundaryShape = 8,
  shearedArcBoundaryShape = 9,
  curveBoundaryShape = 10,
}
