/** Everything the shape of a topic decides about its geometry, one row a shape. */

import { findClosestPoint } from '../foundation/geometry/hull.ts';
import { pointOnEllipse } from '../foundation/geometry/numbers.ts';
import { Point, type Size } from '../foundation/geometry/point.ts';
import type { Rect } from '../foundation/geometry/rect.ts';
import { Thickness } from '../foundation/geometry/thickness.ts';
import {
  circlePath,
  ellipsePath,
  OutlinePath,
  polygonPath,
  rectPath,
  roundedRectPath,
  type Side,
} from './outlinePath.ts';
import { TopicShape } from './shapeNumbers.ts';
import * as figures from './topicFigures.ts';

/** A line drawn over a topic, or under it: a closed path is filled as well. */
export interface OverStroke {
  path: OutlinePath;
  width: number;
}

/** All figures stand around (0, 0), the centre of the shape rectangle. */
export interface ShapeGeometry {
  /** Room between the inner box and the outline. */
  padding(inner: Size): Thickness;
  /** Drawn and filled, in the shape rectangle without its line. */
  figure(rect: Rect, inner: Size): OutlinePath;
  /** Where a ray from the centre meets the outline: ties and relationships end there. */
  edge(rect: Rect, inner: Size): (angle: number) => Point;
  /** Where all ties meet the shape, instead of at its edge; of the two corners, at the one on their side. */
  tiesMeet?: 'bottomCorners' | 'bottomMiddle';
  /** From the middle of a side of the rectangle to where the figure begins there, for straight ties that leave together. */
  insets?: { readonly [S in Side]?: Point };
  /** For round shapes and diamonds: how far their highest point is above the centre. The quick menu opens there. */
  menuTop?(inner: Size): number;
  /** Where the figure leaves its top left corner empty: how far from there the quick menu opens. */
  menuAtLeft?: Point;
  /** Where the figure leaves its top right corner empty: how far from there the quick menu opens. */
  menuAtRight?: Point;
  /** The figure is only filled: the topic has no line around it. */
  unlined?: true;
  /** The line around the figure turns its corners round. */
  roundJoins?: true;
  /** Strokes besides the outline, for the thickness of the topic's line and the width of its tie. */
  overStroke?(rect: Rect, inner: Size, lineThick: number, tieWidth: number): OverStroke;
}

type Polygon = (rect: Rect, inner: Size) => Point[];
const CENTER = new Point();

const edgeOf =
  (polygon: Polygon): ShapeGeometry['edge'] =>
  (rect, inner) => {
    const corners = polygon(rect, inner);
    return (angle) => findClosestPoint(CENTER, angle, corners);
  };

/** Drawn as the polygon at which ties end. */
const polygonal = (polygon: Polygon): Pick<ShapeGeometry, 'figure' | 'edge'> => ({
  figure: (rect, inner) => polygonPath(polygon(rect, inner)),
  edge: edgeOf(polygon),
});

const padded = (left: number, top: number, right = left, bottom = top) => {
  const padding = new Thickness(left, top, right, bottom);
  return { padding: () => padding };
};

const rectangular: Pick<ShapeGeometry, 'figure' | 'edge'> = {
  figure: rectPath,
  edge: edgeOf((rect) => rect.corners),
};

const roundedRectangle: ShapeGeometry = {
  ...padded(4, 1),
  figure: (rect) => roundedRectPath(rect, 5),
  edge: edgeOf((rect) => figures.octagon(rect, 5)),
};

const rectangle: ShapeGeometry = { ...padded(2, 1), ...rectangular };

const unlined: ShapeGeometry = { ...padded(0, 0), ...rectangular, unlined: true };

const underlined: ShapeGeometry = {
  ...unlined,
  tiesMeet: 'bottomCorners',
  overStroke: ({ left, right, bottom }, _inner, _lineThick, tieWidth) => ({
    path: new OutlinePath().moveTo(left, bottom).lineTo(right, bottom),
    width: tieWidth,
  }),
};

/** The padding between the inner box and a figure that ends `dx` and `dy` away from its centre. */
const around = (inner: Size, dx: number, dy: number) => {
  const [x, y] = [dx - inner.width / 2, dy - inner.height / 2];
  return new Thickness(x, y, x, y);
};

const circleRadius = (inner: Size) => Math.hypot((inner.width + 2) / 2, inner.height / 2);
const ovalRadii = (inner: Size) =>
  [(Math.SQRT2 * (inner.width + 2)) / 2, (Math.SQRT2 * inner.height) / 2] as const;

const oval: ShapeGeometry = {
  padding: (inner) => around(inner, ...ovalRadii(inner)),
  figure: (_rect, inner) => ellipsePath(0, 0, ...ovalRadii(inner)),
  edge: (_rect, inner) => {
    const [r1, r2] = ovalRadii(inner);
    return (angle) => pointOnEllipse(r1, r2, angle);
  },
  menuTop: (inner) => ovalRadii(inner)[1],
};

const process = (dx: number): ShapeGeometry => ({
  ...padded(dx, 1),
  ...polygonal((_rect, inner) => figures.rectOfProcess(inner, dx)),
  overStroke: (_rect, inner, lineThick) => ({ path: figures.linesOfProcess(inner), width: lineThick }),
});

const SHAPES: Readonly<Record<number, ShapeGeometry>> = {
  [TopicShape.automaticShape]: roundedRectangle,
  [TopicShape.roundedRectangleShape]: roundedRectangle,
  [TopicShape.roundedRectangleCalloutShape]: roundedRectangle,
  [TopicShape.customImageTopicShape]: roundedRectangle,
  [TopicShape.noShape]: unlined,
  [TopicShape.rectangleShape]: rectangle,
  [TopicShape.rectangleCalloutShape]: rectangle,
  [TopicShape.lineShape]: underlined,
  [TopicShape.underlineShape]: underlined,
  [TopicShape.ovalShape]: oval,
  [TopicShape.ovalCalloutShape]: oval,
  [TopicShape.thoughtBallonShape]: oval,
  [TopicShape.circleShape]: {
    padding: (inner) => around(inner, circleRadius(inner), circleRadius(inner)),
    figure: (_rect, inner) => circlePath(0, 0, circleRadius(inner)),
    edge: (_rect, inner) => {
      const radius = circleRadius(inner);
      return (angle) => new Point(radius * Math.cos(angle), radius * Math.sin(angle));
    },
    menuTop: circleRadius,
  },
  [TopicShape.hexagonShape]: {
    ...padded(1, 1),
    ...polygonal((rect) => figures.hexagon(rect, figures.hexagonDx, rect.height / 2)),
    menuAtLeft: new Point(figures.hexagonDx, 0),
    menuAtRight: new Point(-figures.hexagonDx, 0),
  },
  [TopicShape.octagonShape]: {
    ...padded(1, 1),
    ...polygonal((rect) => figures.octagon(rect, figures.octagonD)),
  },
  [TopicShape.cartridgeShape]: {
    ...padded(1, 1),
    ...polygonal((rect) => figures.cartridge(rect, figures.cartridgeD)),
    menuAtLeft: new Point(figures.cartridgeD, 0),
  },
  [TopicShape.rhombShape]: {
    padding: (inner) => around(inner, figures.rhombReach(inner), figures.rhombReach(inner)),
    ...polygonal((_rect, inner) => figures.rhomb(inner)),
    menuTop: figures.rhombReach,
  },
  [TopicShape.rhombusShape]: {
    padding: (inner) => {
      const dx = figures.rhombusOverhang(inner, figures.rhombusDy);
      return new Thickness(dx, figures.rhombusDy, dx, figures.rhombusDy);
    },
    ...polygonal((_rect, inner) => figures.rhombus(inner, figures.rhombusDy)),
    menuTop: (inner) => figures.rhombusDy + inner.height / 2,
  },
  [TopicShape.parallelogramShape]: {
    ...padded(figures.parallelogramDx, 1),
    ...polygonal((_rect, inner) => figures.parallelogram(inner, figures.parallelogramDx)),
    menuAtLeft: new Point(figures.parallelogramDx, 0),
    insets: { left: new Point(figures.parallelogramDx, 0), right: new Point(-figures.parallelogramDx, 0) },
  },
  [TopicShape.trapezoidShape]: {
    ...padded(figures.trapezoidDx, 1),
    ...polygonal((_rect, inner) => figures.trapezoid(inner, figures.trapezoidDx)),
    insets: { left: new Point(figures.trapezoidDx, 0), right: new Point(-figures.trapezoidDx, 0) },
  },
  [TopicShape.referenceShape]: {
    ...padded(1, 1, 1, figures.referenceDy),
    ...polygonal((_rect, inner) => figures.reference(inner, figures.referenceDy)),
  },
  [TopicShape.factoryShape]: {
    ...padded(1, 18, 1, -2),
    ...polygonal((_rect, inner) => figures.factory(inner, figures.factoryDy)),
    menuAtLeft: new Point(0, 1.5 * figures.factoryDy),
    insets: { top: new Point(0, 14) },
  },
  [TopicShape.process1Shape]: process(figures.process1Dx),
  [TopicShape.process2Shape]: process(figures.process2Dx),
  [TopicShape.externalDataShape]: {
    ...padded(1, 1, figures.externalDataBulge, 1),
    figure: (_rect, inner) => figures.externalData(inner, figures.externalDataBulge),
    edge: edgeOf((_rect, inner) => figures.approximationOfExternalData(inner, figures.externalDataBulge)),
    menuAtLeft: new Point(figures.externalDataBulge, 0),
    roundJoins: true,
    insets: { right: new Point(-figures.externalDataBulge, 0) },
  },
  [TopicShape.databaseShape]: {
    ...padded(1, 1, 2 * figures.databaseBulge, 1),
    figure: (_rect, inner) => figures.database(inner, figures.databaseBulge),
    edge: edgeOf((_rect, inner) => figures.approximationOfDatabase(inner, figures.databaseBulge)),
    menuAtLeft: new Point(figures.databaseBulge, 0),
    menuAtRight: new Point(-figures.databaseBulge, 0),
    overStroke: (_rect, inner, lineThick) => ({
      path: figures.overStrokeOfDatabase(inner, lineThick, figures.databaseBulge),
      width: lineThick,
    }),
  },
  [TopicShape.dot]: {
    ...unlined,
    tiesMeet: 'bottomMiddle',
    // Relationships end at the dot under the text, not around the text.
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
} satisfies Record<TopicShape, ShapeGeometry>;

export const isTopicShape = (shape: number): boolean => shape in SHAPES;

/** A number that this table doesn't know looks like a rounded rectangle. */
export const topicShape = (shape: number): ShapeGeometry => SHAPES[shape] ?? roundedRectangle;
