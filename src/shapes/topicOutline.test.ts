/*
 * Checks the figures of the topic shapes first as bare corner lists and paths, then through
 * `TopicOutline`, which picks a figure by its stored number and fits it to a content size. From an
 * outline the tests read the size, the edge point in a direction, the menu points, the path and
 * the extra stroke. Y grows downwards, so 90 degrees points to the bottom edge.
 */
import { describe, expect, it } from 'vitest';
import { degToRad } from '../foundation/geometry/numbers.ts';
import { Point, Size } from '../foundation/geometry/point.ts';
import { Rect } from '../foundation/geometry/rect.ts';
import { pathText, pointsText } from '../foundation/testing/pathText.ts';
import { TopicShape } from '../model/properties/enums.ts';
import * as figures from './topicFigures.ts';
import { TopicOutline } from './topicOutline.ts';

/**
 * Figures around (0, 0) get `inner`, with half sizes 50 and 10. Those that follow a rectangle get
 * `rect`, which starts at (0, 0).
 */
const inner = new Size(100, 20);
const rect = new Rect(0, 0, 100, 40);
const origin = new Point(0, 0);

describe('topic figures', () => {
  // The rhombus reaches 50 + 10 · 50 / 20 = 75 sideways and 10 + 20 = 30 up and down. The rhomb
  // reaches √((100² + 20²) / 2) = 72.111 in each direction.
  it.each([
    ['octagon', figures.octagon(rect, 5), '0,5 5,0 95,0 100,5 100,35 95,40 5,40 0,35'],
    ['hexagon', figures.hexagon(rect, 10, 20), '0,20 10,0 90,0 100,20 90,40 10,40'],
    ['cartridge', figures.cartridge(rect, 16), '16,0 100,0 100,40 0,40 0,16'],
    ['parallelogram', figures.parallelogram(inner, 10), '60,-10 40,10 -60,10 -40,-10'],
    ['trapezoid', figures.trapezoid(inner, 10), '60,-10 40,10 -40,10 -60,-10'],
    ['factory', figures.factory(inner, 16), '50,-18 50,18 -50,18 -50,6'],
    ['reference', figures.reference(inner, 16), '50,-18 50,2 0,18 -50,2 -50,-18'],
    ['rhombus', figures.rhombus(inner, 20), '0,-30 75,0 0,30 -75,0'],
    [
      'process',
      figures.process(inner, 10),
      '-50,-10 -50,10 -60,10 -60,-10 60,-10 60,10 50,10 50,-10 50,10 -50,10',
    ],
    ['rhomb', figures.rhomb(inner), '0,-72.111 72.111,0 0,72.111 -72.111,0'],
    ['process', figures.rectOfProcess(inner, 10), '-60,10 -60,-10 60,-10 60,10'],
    [
      'database',
      figures.approximationOfDatabase(inner, 10),
      '50,-10 57.5,-5 60,0 57.5,5 50,10 -50,10 -57.5,5 -60,0 -57.5,-5 -50,-10',
    ],
    [
      'external data',
      figures.approximationOfExternalData(inner, 10),
      '55,-10 47.5,-5 45,0 47.5,5 55,10 -45,10 -52.5,5 -55,0 -52.5,-5 -45,-10',
    ],
  ])('%s', (_name, points, corners) => {
    expect(pointsText(points)).toBe(corners);
  });

  it('draws the curved ones through the ends of their arcs', () => {
    // With a bulge of 10 the ends shift by 5: the right arcs start at 55 and curve in to 45, the
    // left ones start at -45 and curve out to -55.
    expect(pathText(figures.externalData(inner, 10))).toBe(
      'M 55,-10 C 49.4772,-10 45,-5.5228 45,0 C 45,5.5228 49.4772,10 55,10 L -45,10 ' +
        'C -50.5228,10 -55,5.5228 -55,0 C -55,-5.5228 -50.5228,-10 -45,-10 Z',
    );
    expect(pathText(figures.database(inner, 10))).toMatch(
      /^M 50,-10 C .* 60,0 C .* 50,10 L -50,10 C .* -60,0 C/,
    );
    // For a line of width 4 the rim starts at -10 - 2 = -12. Its centre lies at 0.75 and its
    // radius is 10 + 1, so it ends at 11.75.
    expect(pathText(figures.overStrokeOfDatabase(inner, 4, 10))).toMatch(
      /^M 50,-12 C .* 40,0.75 C .* 50,11.75$/,
    );
  });
});

/** An outline whose shape rectangle has that size. */
const sized = (shape: number, width: number, height: number) => {
  // Reads the padding and line thickness from a probe of another size, then takes them off the
  // wanted size. This holds only for shapes whose padding does not depend on their content, so
  // ovals and circles are built directly in these tests.
  const { padding, lineThick } = new TopicOutline(shape, new Size(50, 50), 1);
  const box = new Size(width, height).minus(padding.size).grownBy(-lineThick);
  return new TopicOutline(shape, box, 1);
};

describe('TopicOutline', () => {
  it.each([
    [TopicShape.roundedRectangleShape, new Size(10.65, 19.95), 20.65, 23.95],
    [TopicShape.circleShape, new Size(100, 50), 115.5958, 115.5958],
    [TopicShape.ovalShape, new Size(100, 50), 146.2498, 72.7107],
    [TopicShape.factoryShape, new Size(100, 50), 104, 68],
    [TopicShape.dot, new Size(100, 50), 100, 50],
  ])('gives shape %i its size', (shape, content, width, height) => {
    const { size } = new TopicOutline(shape, content, 1);
    expect(size.width).toBeCloseTo(width, 1);
    expect(size.height).toBeCloseTo(height, 1);
  });

  // At 45 degrees the ray leaves a 100 by 40 box through its lower edge, at 20,20, where rounding
  // has no effect. In a 40 by 40 box it meets the corner, and rounding pulls the point in to
  // 17.5,17.5. The dot lies along the bottom, so even the upward direction ends at 19.
  it.each([
    [TopicShape.rectangleShape, 100, 40, 0, '50,0'],
    [TopicShape.rectangleShape, 100, 40, 90, '0,20'],
    [TopicShape.rectangleShape, 100, 40, 45, '20,20'],
    [TopicShape.rectangleShape, 40, 40, 45, '20,20'],
    [TopicShape.rectangleShape, 40, 40, 225, '-20,-20'],
    [TopicShape.roundedRectangleShape, 40, 40, 45, '17.5,17.5'],
    [TopicShape.roundedRectangleShape, 100, 40, 45, '20,20'],
    [TopicShape.dot, 100, 40, 90, '0,20'],
    [TopicShape.dot, 100, 40, 270, '0,19'],
  ])('shape %i of %i by %i has its edge at %i degrees at %s', (shape, width, height, degrees, point) => {
    const found = sized(shape, width, height).getClosestPoint(origin, degToRad(degrees));
    expect(pointsText([found])).toBe(point);
  });

  it('looks up every direction of an oval, from any centre', () => {
    const oval = new TopicOutline(TopicShape.ovalShape, new Size(98, 50), 1);
    // An ellipse through the corners of a box has half axes √2 times those of the box.
    const [r1, r2] = [(Math.SQRT2 * 100) / 2, (Math.SQRT2 * 50) / 2];
    const center = new Point(7, 9);
    // The centre is taken off again, so the same offsets must come out wherever the topic stands.
    const found = [0, 90, 180, -90].map((d) => oval.getClosestPoint(center, degToRad(d)).minus(center));
    expect(pointsText(found)).toBe(
      pointsText([new Point(r1, 0), new Point(0, r2), new Point(-r1, 0), new Point(0, -r2)]),
    );
  });

  // The rows fit this order: cut the fraction, wrap into a full turn, then go down to a multiple
  // of 3. Wrapping first would turn -0.5 into 359.5 and give 357 instead of 0.
  it.each([
    [-0.5, 0],
    [-2, 357],
    [2, 0],
    [3, 3],
    [540, 180],
    [359.9, 357],
  ])('takes %d degrees for %i', (asked, taken) => {
    // With no height, the diagonal that sets the circle's size is just the width.
    const circle = new TopicOutline(TopicShape.circleShape, new Size(98, 0), 1);
    const found = circle.getClosestPoint(origin, degToRad(asked));
    const expected = new Point(50 * Math.cos(degToRad(taken)), 50 * Math.sin(degToRad(taken)));
    expect(pointsText([found])).toBe(pointsText([expected]));
  });

  // The first point is for the left side, the second for the right. Hexagon and database are inset
  // by 10. The factory's roof slopes: a total height of 40 leaves h = 12, so its left end lies at
  // -12 + 16 = 4.
  it.each([
    ['rectangle', TopicShape.rectangleShape, '-50,-20 50,-20'],
    ['hexagon', TopicShape.hexagonShape, '-40,-20 40,-20'],
    ['factory', TopicShape.factoryShape, '-50,4 50,-20'],
    ['database', TopicShape.databaseShape, '-40,-20 40,-20'],
  ])('opens the menu of a %s where the figure is', (_name, shape, points) => {
    const outline = sized(shape, 100, 40);
    expect(
      pointsText([outline.getQuickMenuPoint(origin, false), outline.getQuickMenuPoint(origin, true)]),
    ).toBe(points);
  });

  it('draws inside its line, and puts the dot and the underline at the bottom', () => {
    // The path is centred on (0, 0); the shift by 50, 20 puts the box's left top corner at 0,0.
    expect(pathText(sized(TopicShape.rectangleShape, 100, 40).path, 50, 20)).toBe(
      'M 1,1 L 99,1 L 99,39 L 1,39 Z',
    );
    expect(pathText(sized(TopicShape.dot, 100, 40).overStroke(3)?.path ?? null)).toBe('M 5,20 O 0,20 5 Z');
    expect(sized(TopicShape.rectangleShape, 100, 40).overStroke(3)).toBeNull();
  });

  // Only the kinds of steps are compared: M moves, L, Q and C are lines and curves, O is a circle,
  // Z closes. The unknown number 99 gets the same steps as the custom image shape.
  it.each([
    [TopicShape.customImageTopicShape, 'MLQLQLQLQZ'],
    [TopicShape.rectangleCalloutShape, 'MLLLZ'],
    [TopicShape.thoughtBallonShape, 'MCCCCZ'],
    [TopicShape.circleShape, 'MOZ'],
    [TopicShape.hexagonShape, 'MLLLLLZ'],
    [TopicShape.octagonShape, 'MLLLLLLLZ'],
    [TopicShape.referenceShape, 'MLLLLZ'],
    [TopicShape.cartridgeShape, 'MLLLLZ'],
    [TopicShape.process2Shape, 'MLLLZ'],
    [TopicShape.externalDataShape, 'MCCLCCZ'],
    [99, 'MLQLQLQLQZ'],
  ])('draws stored shape %i by the steps %s', (shape, steps) => {
    const path = pathText(new TopicOutline(shape, new Size(60, 20), 1).path);
    expect(path.replace(/[^A-Z]/g, '')).toBe(steps);
  });
});
