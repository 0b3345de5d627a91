/*
 * Pins the outlines of ties as path text, and the pieces that a pointer hits. Width selects the
 * form: 1 gives the thin line, 4 the band. Every tie starts at 0,0, so the expected numbers can be
 * worked out from its end, the 10 units of level run before the topic, the rounding of 3 and half
 * the width.
 */
import { describe, expect, it } from 'vitest';
import { Point } from '../foundation/geometry/point.ts';
import { pathText, pointsText } from '../foundation/testing/pathText.ts';
import { TieShape } from '../model/properties/enums.ts';
import { hitTie, type Tie, tieBand, tiePath } from './ties.ts';

/**
 * The angle stays 0 even for slanted ties. Band ends are therefore offset straight up and down,
 * which keeps the expected numbers simple.
 */
const tie = (x: number, y: number, vertical = false): Tie => ({
  from: new Point(0, 0),
  to: new Point(x, y),
  angle: 0,
  vertical,
});

describe('thin ties', () => {
  // An elbow to x = 100 bends at 100 - 10 = 90. Rounding starts 3 before that corner, at 87, and
  // ends 3 after it, at 90,3.
  it.each([
    ['curve', TieShape.curveTieShape, tie(100, 40), 'M 0,0 C 25,10 75,40 100,40'],
    ['elbow', TieShape.elbowTieShape, tie(100, 40), 'M 0,0 L 90,0 L 90,40 L 100,40'],
    ['elbow to the left', TieShape.elbowTieShape, tie(-100, 40), 'M 0,0 L -90,0 L -90,40 L -100,40'],
    ['elbow from below', TieShape.elbowTieShape, tie(100, 40, true), 'M 0,0 L 0,40 L 100,40'],
    [
      'rounded',
      TieShape.roundedElbowTieShape,
      tie(100, 40),
      'M 0,0 L 87,0 Q 90,0 90,3 L 90,37 Q 90,40 93,40 L 100,40',
    ],
    [
      'rounded from below',
      TieShape.roundedElbowTieShape,
      tie(100, 40, true),
      'M 0,0 L 0,37 Q 0,40 3,40 L 100,40',
    ],
    ['rounded, but nearly level', TieShape.roundedElbowTieShape, tie(100, 5), 'M 0,0 L 90,0 L 90,5 L 100,5'],
    ['angle', TieShape.angleTieShape, tie(100, 40), 'M 0,0 L 75,40 L 100,40'],
    ['straight', TieShape.straightTieShape, tie(100, 40), 'M 0,0 L 100,40'],
    ['none', TieShape.noTieShape, tie(100, 40), ''],
  ])('%s', (_name, shape, line, path) => {
    // Width 1 is not above 1, so the thin form is taken.
    expect(pathText(tiePath(shape, line, 1))).toBe(path);
  });
});

describe('wide ties', () => {
  // Width 4 gives half widths of 2 at the topic and 2.5 at the parent. The curve narrows between
  // them, with 2.375 and 2.125 at its control points. In the angle rows the bend at x = 75 is
  // shifted by 4 / π · 40 / 85 = 0.5992 to either side.
  it.each([
    [
      'elbow',
      TieShape.elbowTieShape,
      tie(100, 40),
      'M 0,-2.5 L 92,-2 L 92,38 L 100,38 L 100,42 L 88,42 L 88,2 L 0,2.5 Z',
    ],
    [
      'elbow from below',
      TieShape.elbowTieShape,
      tie(100, 40, true),
      'M 2.5,0 L 2,38 L 100,38 L 100,42 L -2,42 L -2.5,0 Z',
    ],
    [
      'angle down: the parent end turns round',
      TieShape.angleTieShape,
      tie(100, 40),
      'M 0,-2.5 L -2,0 L 0,2.5 L 74.4008,42 L 100,42 L 100,38 L 75.5992,38 Z',
    ],
    [
      'angle up',
      TieShape.angleTieShape,
      tie(100, -40),
      'M 0,2.5 L -2,0 L 0,-2.5 L 74.4008,-42 L 100,-42 L 100,-38 L 75.5992,-38 Z',
    ],
    [
      'straight',
      TieShape.straightTieShape,
      tie(100, 0),
      'M 0,-2.5 L 100,-2 L 102,0 L 100,2 L 0,2.5 L -2,0 Z',
    ],
    [
      'curve',
      TieShape.curveTieShape,
      tie(100, 0),
      'M 0,-2.5 C 25,-2.375 75,-2.125 100,-2 L 102,0 L 100,2 C 75,2.125 25,2.375 0,2.5 L -2,0 Z',
    ],
  ])('%s', (_name, shape, line, path) => {
    expect(pathText(tiePath(shape, line, 4))).toBe(path);
  });

  it('stroke a rounded elbow, but fill a nearly level one', () => {
    // Callers choose between stroke and fill by `isClosed`, so an open path here means a stroke at
    // the tie's width.
    expect(tieBand(TieShape.roundedElbowTieShape, tie(100, 40), 4)?.isClosed).toBe(false);
    expect(tieBand(TieShape.roundedElbowTieShape, tie(100, 5), 4)?.isClosed).toBe(true);
  });

  it('do not pinch when an elbow runs level to the left', () => {
    // Both bends fall on -90,0, hence the doubled points. The band starts at -2.5 and goes on at
    // -2, on the same side; a start at 2.5 would make its edges cross.
    expect(pathText(tiePath(TieShape.elbowTieShape, tie(-100, 0), 4))).toBe(
      'M 0,-2.5 L -88,-2 L -88,-2 L -100,-2 L -100,2 L -92,2 L -92,2 L 0,2.5 Z',
    );
  });
});

describe('hitTie', () => {
  // A hit returns the middle of the piece, not the nearest point: 45,0 for the run from 0 to 90.
  // The corner 90,0 belongs to two pieces, and the first one wins. A distance equal to the limit
  // is a miss.
  it.each([
    ['a piece of an elbow', TieShape.elbowTieShape, new Point(50, 3), '45,0'],
    ['its later piece', TieShape.elbowTieShape, new Point(93, 20), '90,20'],
    ['a rounded elbow, as a sharp one', TieShape.roundedElbowTieShape, new Point(90, 0), '45,0'],
    ['exactly the distance away', TieShape.straightTieShape, new Point(-5, 0), ''],
    ['nothing to hit', TieShape.noTieShape, new Point(0, 0), ''],
  ])('%s', (_name, shape, point, found) => {
    const hit = hitTie(shape, tie(100, 40), point, 5);
    expect(pointsText(hit ? [hit] : [])).toBe(found);
  });

  it('finds a curve by the chord under the pointer', () => {
    // Bounds leave open how finely the curve is split into chords. A miss gives undefined, which
    // these matchers reject.
    const hit = hitTie(TieShape.curveTieShape, tie(100, 0), new Point(50, 1), 2);
    expect(hit?.x).toBeGreaterThan(45);
    expect(hit?.x).toBeLessThan(55);
  });
});
