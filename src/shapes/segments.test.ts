/*
 * Replays a mixed list of segments onto a path, and cuts half an ellipse into quarter arcs in both
 * directions. Paths and points are compared as text, so one string covers both the order of the
 * steps and their coordinates.
 */
import { expect, test } from 'vitest';
import { Point } from '../foundation/geometry/point.ts';
import { pathText, pointsText } from '../foundation/testing/pathText.ts';
import { OutlinePath } from './outlinePath.ts';
import { addInto, arcsOf, type Segment, SegmentType } from './segments.ts';

const { lineSegment, bezierSegment, quadraticSegment } = SegmentType;
const at = (x: number, y: number) => new Point(x, y);

test('segments go on with a path, and unknown ones are left out', () => {
  // Widened to a plain number, so that the cast below compiles although no segment type has this
  // value.
  const unknown: number = 7;
  const segments: Segment[] = [
    { segmentType: lineSegment, endPoint: at(10, 0) },
    { segmentType: unknown as SegmentType.lineSegment, endPoint: at(50, 50) },
    { segmentType: quadraticSegment, controlPoint1: at(20, 0), endPoint: at(20, 10) },
    { segmentType: bezierSegment, controlPoint1: at(20, 20), controlPoint2: at(0, 20), endPoint: at(0, 10) },
  ];
  const path = new OutlinePath().moveTo(0, 0);
  expect(addInto(segments, path)).toBe(segments);
  // The skipped segment leaves the pen at 10,0, and the quadratic curve starts there, not at
  // 50,50.
  expect(pathText(path)).toBe('M 0,0 L 10,0 Q 20,0 20,10 C 20,20 0,20 0,10');
});

test('the left half of an ellipse runs both ways', () => {
  const ellipse = { x: 10, y: 20, r1: 5, r2: 2 };
  const down = arcsOf(ellipse, 'top', 'left', 'bottom');
  const up = arcsOf(ellipse, 'bottom', 'left', 'top');
  expect(pointsText(down.map(({ endPoint }) => endPoint))).toBe('5,20 10,22');
  expect(pointsText(up.map(({ endPoint }) => endPoint))).toBe('5,20 10,18');
  // Top to left and left to top are the same arc, so its control points must come back swapped.
  const [first, last] = [down[0], up[1]];
  expect(first && last && [first.controlPoint1, first.controlPoint2]).toEqual([
    last?.controlPoint2,
    last?.controlPoint1,
  ]);
});
