// Everything the shape of a topic decides about its geometry, one row a shape.

import { findClosestPoint } from './hull.ts';
import { Math2 } from './numbers.ts';
import { BBPath, circlePath, ellipsePath, polygonPath, rectPath, roundedRectPath } from './outlinePath.ts';
import { Point, type Size } from './point.ts';
import type { RectF } from './rect.ts';
import { Thickness } from './thickness.ts';
import * as figures from './topicFigures.ts';

/** The stored numbers of the shapes; those left out here look like rounded rectangles. */
const SHAPE = {
  none: 1,
  rectangle: 3,
  oval: 4,
  circle: 5,
  hexagon: 6,
  octagon: 7,
  line: 8,
  rectangleCallout: 10,
  ovalCallout: 11,
  thoughtBalloon: 12,
  underline: 14,
  rhomb: 15,
  parallelogram: 16,
  trapezoid: 17,
  reference: 18,
  factory: 19,
  process1: 20,
  process2: 21,
  externalData: 22,
  cartridge: 23,
  database: 24,
  dot: 25,
  rhombus: 26,
} as const;

/** A line drawn over a topic, or under it: a closed path is filled as well. */
export interface OverStroke {
  path: BBPath;
  width: number;
}

/** All figures stand around (0, 0), the centre of the shape rectangle. */
export interface TopicShape {
  /** Room between the inner box and the outline. */
  padding(inner: Size): Thickness;
  /** Drawn and filled, in the shape rectangle without its line. */
  figure(rect: RectF, inner: Size): BBPath;
  /** Where a ray from the centre meets the outline: ties and relationships end there. */
  edge(rect: RectF, inner: Size): (angle: number) => Point;
  /** The quick menu opens at the highest point of round shapes and diamonds, this far above the centre ... */
  menuTop?(inner: Size): number;
  /** ... and else at a top corner, moved by this where the figure leaves the corner empty. */
  menuAtLeft?: Point;
  menuAtRight?: Point;
  /** The figure is only filled: the topic has no line around it. */
  unlined?: true;
  /** The line around the figure turns its corners round. */
  roundJoins?: true;
  /** Strokes besides the outline, for the thickness of the topic's line and the width of its tie. */
  overStroke?(rect: RectF, inner: Size, lineThick: number, tieWidth: number): OverStroke;
}

type Polygon = (rect: RectF, inner: Size) => Point[];
const CENTER = new Point();

const edgeOf =
  (polygon: Polygon): TopicShape['edge'] =>
  (rect, inner) => {
    const corners = polygon(rect, inner);
    return (angle) => findClosestPoint(CENTER, angle, corners);
  };

/** Drawn as the polygon at which ties end. */
const polygonal = (polygon: Polygon): Pick<TopicShape, 'figure' | 'edge'> => ({
  figure: (rect, inner) => polygonPath(polygon(rect, inner)),
  edge: edgeOf(polygon),
});

const padded = (left: number, top: number, right = left, bottom = top) => ({
  padding: () => new Thickness(left, top, right, bottom),
});

const rectangular: Pick<TopicShape, 'figure' | 'edge'> = {
  figure: rectPath,
  edge: edgeOf((rect) => rect.allPoints),
};

const roundedRectangle: TopicShape = {
  ...padded(4, 1),
  figure: (rect) => roundedRectPath(rect, 5),
  edge: edgeOf((rect) => figures.octagon(rect, 5)),
};

const rectangle: TopicShape = { ...padded(2, 1), ...rectangular };

const unlined: TopicShape = { ...padded(0, 0), ...rectangular, unlined: true };

const underlined: TopicShape = {
  ...unlined,
  overStroke: ({ left, right, bottom }, _inner, _lineThick, tieWidth) => ({
    path: new BBPath().moveTo(left, bottom).lineTo(right, bottom),
    width: tieWidth,
  }),
};

/** Fills the room between the inner box and a figure that ends `dx` and `dy` away from its centre. */
const around = (inner: Size, dx: number, dy: number) => {
  const [x, y] = [dx - inner.width / 2, dy - inner.height / 2];
  return new Thickness(x, y, x, y);
};

const circleRadius = (inner: Size) => Math.hypot((inner.width + 2) / 2, inner.height / 2);
const ovalRadii = (inner: Size) =>
  [(Math.SQRT2 * (inner.width + 2)) / 2, (Math.SQRT2 * inner.height) / 2] as const;

const oval: TopicShape = {
  padding: (inner) => around(inner, ...ovalRadii(inner)),
  figure: (_rect, inner) => ellipsePath(0, 0, ...ovalRadii(inner)),
  edge: (_rect, inner) => {
    const [r1, r2] = ovalRadii(inner);
    return (angle) => Math2.pointOnEllipse(r1, r2, angle);
  },
  menuTop: (inner) => ovalRadii(inner)[1],
};

const process = (dx: number): TopicShape => ({
  ...padded(dx, 1),
  ...polygonal((_rect, inner) => figures.rectOfProcess(inner, dx)),
  overStroke: (_rect, inner, lineThick) => ({ path: figures.linesOfProcess(inner), width: lineThick }),
});

const SHAPES: Record<number, TopicShape> = {
  [SHAPE.none]: unlined,
  [SHAPE.rectangle]: rectangle,
  [SHAPE.rectangleCallout]: rectangle,
  [SHAPE.line]: underlined,
  [SHAPE.underline]: underlined,
  [SHAPE.oval]: oval,
  [SHAPE.ovalCallout]: oval,
  [SHAPE.thoughtBalloon]: oval,
  [SHAPE.circle]: {
    padding: (inner) => around(inner, circleRadius(inner), circleRadius(inner)),
    figure: (_rect, inner) => circlePath(0, 0, circleRadius(inner)),
    edge: (_rect, inner) => {
      const radius = circleRadius(inner);
      return (angle) => new Point(radius * Math.cos(angle), radius * Math.sin(angle));
    },
    menuTop: circleRadius,
  },
  [SHAPE.hexagon]: {
    ...padded(1, 1),
    ...polygonal((rect) => figures.hexagon(rect, figures.hexagonDx, rect.height / 2)),
    menuAtLeft: new Point(figures.hexagonDx, 0),
    menuAtRight: new Point(-figures.hexagonDx, 0),
  },
  [SHAPE.octagon]: { ...padded(1, 1), ...polygonal((rect) => figures.octagon(rect, figures.octagonD)) },
  [SHAPE.cartridge]: {
    ...padded(1, 1),
    ...polygonal((rect) => figures.cartridge(rect, figures.cartridgeD)),
    menuAtLeft: new Point(figures.cartridgeD, 0),
  },
  [SHAPE.rhomb]: {
    padding: (inner) => around(inner, figures.rhombReach(inner), figures.rhombReach(inner)),
    ...polygonal((_rect, inner) => figures.rhomb(inner)),
    menuTop: figures.rhombReach,
  },
  [SHAPE.rhombus]: {
    padding: (inner) => {
      const dx = figures.rhombusOverhang(inner, figures.rhombusDy);
      return new Thickness(dx, figures.rhombusDy, dx, figures.rhombusDy);
    },
    ...polygonal((_rect, inner) => figures.rhombus(inner, figures.rhombusDy)),
    menuTop: (inner) => figures.rhombusDy + inner.height / 2,
  },
  [SHAPE.parallelogram]: {
    ...padded(figures.parallelogramDx, 1),
    ...polygonal((_rect, inner) => figures.parallelogram(inner, figures.parallelogramDx)),
    menuAtLeft: new Point(figures.parallelogramDx, 0),
  },
  [SHAPE.trapezoid]: {
    ...padded(figures.trapezoidDx, 1),
    ...polygonal((_rect, inner) => figures.trapezoid(inner, figures.trapezoidDx)),
  },
  [SHAPE.reference]: {
    ...padded(1, 1, 1, figures.referenceDy),
    ...polygonal((_rect, inner) => figures.reference(inner, figures.referenceDy)),
  },
  [SHAPE.factory]: {
    ...padded(1, 18, 1, -2),
    ...polygonal((_rect, inner) => figures.factory(inner, figures.factoryDy)),
    menuAtLeft: new Point(0, 1.5 * figures.factoryDy),
  },
  [SHAPE.process1]: process(figures.process1Dx),
  [SHAPE.process2]: process(figures.process2Dx),
  [SHAPE.externalData]: {
    ...padded(1, 1, figures.externalDataRb, 1),
    figure: (_rect, inner) => figures.externalData(inner, figures.externalDataRb),
    edge: edgeOf((_rect, inner) => figures.approximationOfExternalData(inner, figures.externalDataRb)),
    menuAtLeft: new Point(figures.externalDataRb, 0),
    roundJoins: true,
  },
  [SHAPE.database]: {
    ...padded(1, 1, 2 * figures.databaseRb, 1),
    figure: (_rect, inner) => figures.database(inner, figures.databaseRb),
    edge: edgeOf((_rect, inner) => figures.approximationOfDatabase(inner, figures.databaseRb)),
    menuAtLeft: new Point(figures.databaseRb, 0),
    menuAtRight: new Point(-figures.databaseRb, 0),
    overStroke: (_rect, inner, lineThick) => ({
      path: figures.overStrokeOfDatabase(inner, lineThick, figures.databaseRb),
      width: lineThick,
    }),
  },
  [SHAPE.dot]: {
    ...unlined,
    // Ties end at the dot under the text, not around the text.
    edge: ({ bottom }) => {
      const dot = [
        new Point(-1, bottom),
        new Point(-1, bottom - 1),
        new Point(1, bottom - 1),
        new Point(1, bottom),
      ];
      return (angle) => findClosestPoint(new Point(0, bottom), angle, dot);
    },
    overStroke: ({ bottom }, _inner, _lineThick, tieWidth) => ({
      path: circlePath(0, bottom, (7 + tieWidth) / 2),
      width: 1,
    }),
  },
};

export function topicShape(shape: number): TopicShape {
  return SHAPES[shape] ?? roundedRectangle;
}
