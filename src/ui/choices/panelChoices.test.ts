import { expect, test } from 'vitest';
import {
  BoundaryShape,
  EndpointShape,
  PenPattern,
  PenWidth,
  RelationshipShape,
  TieShape,
  TopicShape,
} from '../../model/properties/enums.ts';
import {
  BOUNDARY_SHAPES,
  LINE_ENDS,
  PATTERNS,
  RELATIONSHIP_SHAPES,
  TIE_SHAPES,
  TOPIC_SHAPES,
  WIDTHS,
} from './panelChoices.ts';

test.each([
  // Only maps that were made elsewhere have the rhombus.
  ['topic shapes', TOPIC_SHAPES, TopicShape, [TopicShape.rhombusShape]],
  ['relationship shapes', RELATIONSHIP_SHAPES, RelationshipShape, []],
  ['boundary shapes', BOUNDARY_SHAPES, BoundaryShape, []],
  ['tie shapes', TIE_SHAPES, TieShape, []],
  ['line ends', LINE_ENDS, EndpointShape, []],
  ['patterns', PATTERNS, PenPattern, []],
  ['widths', WIDTHS, PenWidth, []],
])('each of the stored %s has one place in its panel', (_name, choices, stored, left) => {
  const offered = choices.flatMap(({ value, also = [] }) => [value, ...also]);
  const numbers = Object.values(stored).filter((value) => typeof value === 'number');
  expect([...offered, ...left].sort((a, b) => a - b)).toEqual(numbers.sort((a, b) => a - b));
});
