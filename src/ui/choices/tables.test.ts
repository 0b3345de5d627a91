import { expect, test } from 'vitest';
import {
  EBoundaryShape,
  EPenPattern,
  EPenWidth,
  ERelationshipEndpointShape,
  ERelationshipShape,
  ETieShape,
  ETopicShape,
} from '../../model/properties/enums.ts';
import {
  BOUNDARY_SHAPES,
  LINE_ENDS,
  PATTERNS,
  RELATIONSHIP_SHAPES,
  TIE_SHAPES,
  TOPIC_SHAPES,
  WIDTHS,
} from './tables.ts';

test.each([
  // Only maps that were made elsewhere have the rhombus.
  ['topic shapes', TOPIC_SHAPES, ETopicShape, [ETopicShape.rhombusShape]],
  ['relationship shapes', RELATIONSHIP_SHAPES, ERelationshipShape, []],
  ['boundary shapes', BOUNDARY_SHAPES, EBoundaryShape, []],
  ['tie shapes', TIE_SHAPES, ETieShape, []],
  ['line ends', LINE_ENDS, ERelationshipEndpointShape, []],
  ['patterns', PATTERNS, EPenPattern, []],
  ['widths', WIDTHS, EPenWidth, []],
])('each of the stored %s has one place in its panel', (_name, choices, stored, left) => {
  const offered = choices.flatMap(({ value, also = [] }) => [value, ...also]);
  const numbers = Object.values(stored).filter((value) => typeof value === 'number');
  expect([...offered, ...left].sort((a, b) => a - b)).toEqual(numbers.sort((a, b) => a - b));
});
