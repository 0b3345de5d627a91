/*
 * Checks that hit tests agree with what is drawn, for topics, boundaries, ties and relationships
 * in their various shapes. Each test sets up items around the map's origin and passes a drawing
 * function and a hit test to `differences`. That draws once on a canvas, then compares both over a
 * grid of points and lists the places where they disagree, so an empty list means success.
 */
import { expect, it } from 'vitest';
import { Matrix } from '../../foundation/geometry/matrix.ts';
import { type MapPoint, Point } from '../../foundation/geometry/point.ts';
import { defined } from '../../foundation/testing/defined.ts';
import { topicAt } from '../../model/live/hitTests.ts';
import { Boundary } from '../../model/live/items/boundary.ts';
import { Relationship } from '../../model/live/items/relationship.ts';
import { updateOutlines } from '../../model/live/measures/boundaryOrder.ts';
import { openTestMap } from '../../model/live/testing/openTestMap.ts';
import {
  BoundaryShape,
  PenWidth,
  RelationshipShape,
  TieShape,
  TopicShape,
} from '../../model/properties/enums.ts';
import { CanvasPen } from '../canvas/canvasPen.ts';
import { drawBoundary } from './drawBoundary.ts';
import { drawRelationship } from './drawRelationship.ts';
import { drawTie } from './drawTie.ts';
import { drawTopic } from './drawTopic.ts';

const SIZE = 400;
/** How far hits and pixels may be apart, in map units: lines are hit beside them and beyond their ends. */
const TOLERANCE = 5;

/** Draws around the map's origin, and tells which places have colour. */
function pixelsOf(draw: (pen: CanvasPen) => void): (x: number, y: number) => boolean {
  const canvas = document.createElement('canvas');
  canvas.width = canvas.height = SIZE;
  const context = defined(canvas.getContext('2d', { willReadFrequently: true }));
  const pen = new CanvasPen(context);
  // The map's origin lies in the middle of the canvas, and one map unit is one pixel. The canvas
  // therefore shows -200 up to 200 in both directions.
  pen.begin({ matrix: Matrix.identity.translate(SIZE / 2, SIZE / 2), ratio: 1 });
  draw(pen);
  const { data } = context.getImageData(0, 0, SIZE, SIZE);
  // Four bytes belong to a pixel, and the last is its opacity; above 127 it counts as drawn. The
  // origin is pixel 200, 200, so its opacity is at 4 * (200 * 400 + 200) + 3 = 320803. An `x`
  // beyond the canvas would read from a neighbouring row, so callers must stay inside.
  return (x, y) => (data[4 * ((y + SIZE / 2) * SIZE + x + SIZE / 2) + 3] ?? 0) > 127;
}

/** The places where a hit test and the picture differ, except at the very edge of what is drawn. */
function differences(draw: (pen: CanvasPen) => void, isHit: (point: MapPoint) => boolean): string[] {
  const isDrawn = pixelsOf(draw);
  const nearby = [-TOLERANCE, 0, TOLERANCE];
  const found: string[] = [];
  let hits = 0;
  // Runs from -192 to 188 in steps of 4. The border of 8 is wider than the tolerance of 5, so the
  // places looked at nearby are still on the canvas.
  for (let y = 8 - SIZE / 2; y < SIZE / 2 - 8; y += 4) {
    for (let x = 8 - SIZE / 2; x < SIZE / 2 - 8; x += 4) {
      // The middle of the pixel that `isDrawn` reads for the same `x` and `y`.
      const hit = isHit(new Point(x + 0.5, y + 0.5));
      if (hit) hits += 1;
      // One of nine places, at most 5 units away in each direction, has to match. Near an edge
      // both answers occur, so a small shift is forgiven; well inside or outside, a wrong hit is
      // reported.
      const agrees = nearby.some((dy) => nearby.some((dx) => isDrawn(x + dx, y + dy) === hit));
      if (!agrees) found.push(`${hit ? 'hit' : 'drawn'} at ${x},${y}`);
    }
  }
  // An empty picture and a hit test that always says no would agree everywhere, so at least one
  // hit is demanded.
  return hits > 0 ? found : ['never hit'];
}

/**
 * A numeric enum also maps its values back to their names at run time, so the names have to be
 * filtered out.
 */
const numbersOf = (values: object) => Object.values(values).filter((value) => typeof value === 'number');

it.each(numbersOf(TopicShape))('topics of shape %i are hit where they are drawn', (shape) => {
  const { map, topic } = openTestMap('A topic with a longer text');
  const { shape: cell, box, fillColor, lineColor, sessionId } = topic('A topic with a longer text');
  cell.setValue(shape);
  fillColor.setValue('0x000000ff');
  lineColor.setValue('0x000000ff');
  box.invalidateMeasures();
  box.setCenter(new Point());
  // The topic is drawn from the map's own list, while hits are told by `sessionId`. A point where
  // `topicAt` finds nothing gives undefined, and so no hit.
  const drawn = defined(map.topics[0]);
  expect(
    differences(
      (pen) => drawTopic(pen, drawn),
      (point) => topicAt(map, point)?.sessionId === sessionId,
    ),
  ).toEqual([]);
});

it.each(numbersOf(BoundaryShape))('boundaries of shape %i are hit where they are drawn', (shape) => {
  const { map, topic } = openTestMap('C\n  One\n  Another');
  const [one, another] = [topic('One'), topic('Another')];
  one.box.setCenter(new Point(-60, -70));
  another.box.setCenter(new Point(40, 80));
  const boundary = new Boundary(map, [one, another]);
  boundary.boundaryShape.setValue(shape);
  boundary.lineWidth.setValue(PenWidth.threePenWidth);
  boundary.fillColor.setValue('0x000000ff');
  // Comes after the shape, width and places are set, and before the boundary is drawn or hit.
  updateOutlines(map);
  expect(
    differences(
      (pen) => drawBoundary(pen, boundary),
      (point) => boundary.isHit(point),
    ),
  ).toEqual([]);
});

/**
 * Without a tie there would be nothing to hit, which `differences` reports as a failure.
 */
const SHOWN_TIES = numbersOf(TieShape).filter((shape) => shape !== TieShape.noTieShape);

it.each(SHOWN_TIES)('ties of shape %i are hit where they are drawn', (shape) => {
  const { topic } = openTestMap('C\n  A');
  const [parent, child] = [topic('C'), topic('A')];
  parent.box.setCenter(new Point(-110, -90));
  child.box.setCenter(new Point(120, 70));
  // The shape is set on the parent, but the width on the child whose tie is drawn.
  parent.tieShape.setValue(shape);
  parent.box.markMoved();
  child.tieWidth.setValue(PenWidth.sixPenWidth);
  // Close to the two topics the picture itself answers instead of the hit test, so these places
  // always agree. What is really compared is the free stretch between them.
  const isCovered = (point: MapPoint) =>
    [parent, child].some(({ box }) => box.rect.grownBy(4).contains(point));
  const isDrawn = pixelsOf((pen) => drawTie(pen, child));
  expect(
    differences(
      (pen) => drawTie(pen, child),
      (point) =>
        isCovered(point)
          ? isDrawn(Math.floor(point.x), Math.floor(point.y))
          : child.box.tieMiddleNear(point, 4) !== null,
    ),
  ).toEqual([]);
});

it.each(numbersOf(RelationshipShape))('relationships of shape %i are hit where they are drawn', (shape) => {
  const { map, topic } = openTestMap('C\n  A');
  topic('C').box.setCenter(new Point(-120, -60));
  topic('A').box.setCenter(new Point(120, 60));
  const line = new Relationship(map, topic('C'), topic('A'));
  line.relationshipShape.setValue(shape);
  line.lineWidth.setValue(PenWidth.eightPenWidth);
  line.ref1PointShape.setValue(0);
  line.ref2PointShape.setValue(0);
  line.refreshAutomaticControlPoints();
  line.recalculate();
  expect(
    differences(
      (pen) => drawRelationship(pen, line),
      (point) => line.isHit(point),
    ),
  ).toEqual([]);
});
