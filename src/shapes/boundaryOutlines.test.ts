/*
 * Checks the drawn path and the polygon of boundary outlines, mostly around one topic of 150 by
 * 50. Paths and points are compared as text, so the order of corners counts too.
 */
import { describe, expect, it } from 'vitest';
import { isPointInPolygon } from '../foundation/geometry/hull.ts';
import { Point } from '../foundation/geometry/point.ts';
import { Rect } from '../foundation/geometry/rect.ts';
import { pathText, pointsText } from '../foundation/testing/pathText.ts';
import { BoundaryShape } from '../model/properties/enums.ts';
import { boundaryOutline, boundaryPath } from './boundaryOutlines.ts';

/** One topic. */
const members = new Rect(0, 0, 150, 50).corners;
const count = (path: string, word: string) => path.split(word).length - 1;

describe('boundaryOutline', () => {
  it.each([
    [BoundaryShape.straightLinesBoundaryShape, 'M -11,-11 L -11,61 L 161,61 L 161,-11 Z'],
    [BoundaryShape.rectangleBoundaryShape, 'M -11,-11 L 161,-11 L 161,61 L -11,61 Z'],
    [
      BoundaryShape.bracketBoundaryShape,
      'M 151,-13 L 163,-13 L 163,23 L 171,23 L 171,27 L 163,27 L 163,63 L 151,63 L 151,59 L 159,59 L 159,-9 L 151,-9 Z',
    ],
    [
      BoundaryShape.arcBoundaryShape,
      'M 131,-13 C 191,-13 135,23 181,23 L 181,27 C 135,27 191,63 131,63 L 131,59 C 187,59 131,25 173,25 C 131,25 187,-9 131,-9 Z',
    ],
    [
      BoundaryShape.curvedLinesBoundaryShape,
      'M -11,-3.8 L -11,53.8 Q -11,61 6.2,61 L 143.8,61 Q 161,61 161,53.8 L 161,-3.8 Q 161,-11 143.8,-11 L 6.2,-11 Q -11,-11 -11,-3.8 Z',
    ],
  ])('draws shape %i around a topic', (shape, path) => {
    expect(pathText(boundaryOutline(shape, members).path)).toBe(path);
  });

  it('swings around the topic, in pieces of 40 or more', () => {
    const scallops = pathText(boundaryOutline(BoundaryShape.scallopsBoundaryShape, members).path);
    expect(scallops).toMatch(/^M -5,-5 Q -16,25 -5,55 Q 6.75,66 35,55 /);
    // The hull widened by 5 measures 160 by 60. Pieces of at least 40 give four on each long edge
    // and one on each short edge, with one curve per piece.
    expect(count(scallops, 'Q')).toBe(4 + 4 + 1 + 1);

    const teeth = pathText(boundaryOutline(BoundaryShape.zigZagBoundaryShape, members).path);
    expect(teeth).toMatch(/^M -16,-16 L -5,25 L -16,66 L 15,55 L 29.5,66 /);
    // The same ten pieces, but each adds two lines: one to the middle of the inner edge and one
    // back to the outer.
    expect(count(teeth, 'L')).toBe(2 * 10);

    const waves = pathText(boundaryOutline(BoundaryShape.wavesBoundaryShape, members).path);
    expect(waves).toMatch(/^M -16,-16 Q -26,-13.25 -16,4.5 Q -5,17.5 -16,25 /);
    // Waves divide the outer polygon instead, 182 by 82, so the short edges have room for two
    // pieces. Each piece takes two curves, a crest and a trough.
    expect(count(waves, 'Q')).toBe(2 * (4 + 4 + 2 + 2));
  });

  it('has a limited number of pieces, however large the topics of a damaged map are', () => {
    // Reading the polygon builds its corners. With 2000 pieces at most on an edge and four points
    // for each, it has about 32,000 points; without the limit it would be a billion.
    const { polygon } = boundaryOutline(BoundaryShape.wavesBoundaryShape, new Rect(0, 0, 1e10, 1e10).corners);
    expect(polygon.length).toBeLessThan(100_000);
  });

  it('cuts corners by a tenth of the edge, 30 at most', () => {
    // With the margin of 11 the edges are 500 and 100 long: a tenth of the first would be 50 and
    // is held to 30, the second is cut by 10.
    const wide = new Rect(0, 0, 478, 78).corners;
    expect(pathText(boundaryOutline(BoundaryShape.curvedLinesBoundaryShape, wide).path)).toMatch(
      /^M -11,-1 L -11,79 Q -11,89 19,89 L 459,89 Q/,
    );
  });

  it('rounds the corners of a rectangle to fit the line', () => {
    const outline = boundaryOutline(BoundaryShape.roundedRectangleBoundaryShape, members);
    expect(pathText(boundaryPath(outline, 3))).toMatch(/^M -8,-11 L 158,-11 Q 161,-11 161,-8 /);
    expect(pathText(boundaryPath(outline, 4.5))).toMatch(/^M -6.5,-11 /);
    // The polygon keeps its square corners whatever radius the path is drawn with.
    expect(pointsText(outline.polygon)).toBe('-11,61 -11,-11 161,-11 161,61');
  });

  it('is hit on a bracket, not in the box beside it', () => {
    const { polygon } = boundaryOutline(BoundaryShape.bracketBoundaryShape, members);
    expect(isPointInPolygon(polygon, new Point(161, 10))).toBe(true);
    expect(isPointInPolygon(polygon, new Point(75, 25))).toBe(false);
  });

  it('is surrounded by the boundaries around it, with their own distance', () => {
    const within = boundaryOutline(BoundaryShape.scallopsBoundaryShape, members);
    const around = boundaryOutline(BoundaryShape.rectangleBoundaryShape, [...members, ...within.outer]);
    // The scallops' outer points are 16 from the topic, and the rectangle adds its own 11, which
    // makes 27.
    expect(pointsText(around.polygon)).toBe('-27,77 -27,-27 177,-27 177,77');
  });

  // The table of shapes has eleven entries, so at least one of these twelve numbers takes the
  // fallback.
  it.each(Array.from({ length: 12 }, (_, shape) => shape))(
    'draws nothing in shape %i without members',
    (shape) => {
      // Averaging no points would give NaN for the centre, so the builders must return the empty
      // figure before that.
      const outline = boundaryOutline(shape, []);
      expect([outline.polygon, boundaryPath(outline, 3), outline.center]).toEqual([[], null, new Point()]);
    },
  );
});
