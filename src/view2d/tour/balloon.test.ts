/*
 * Places balloons on a page of 1000 by 700 and compares their boxes, written as
 * `left,top:right,bottom`. The text of 100 by 42 gets a padding of 5 on each side, so each box
 * measures 110 by 52.
 */
import { expect, test } from 'vitest';
import { Point } from '../../foundation/geometry/point.ts';
import { Rect } from '../../foundation/geometry/rect.ts';
import { type Hole, placeBalloon } from './balloon.ts';

const PAGE = new Rect(0, 0, 1000, 700);
const EXIT = new Rect(900, 656, 87, 31);
const TEXT = new Rect(0, 0, 100, 42);

const rect = (x: number, y: number, width: number, height: number): Hole => ({
  rect: new Rect(x, y, width, height),
  center: null,
  radius: 10,
});
const circle: Hole = { rect: null, center: new Point(500, 300), radius: 10 };
const box = (direction: string, hole: Hole) =>
  placeBalloon(direction, hole, TEXT, PAGE, EXIT)?.box.toString();

// In the first row the arrow's tip is at 500,300 and its base 10 higher, so the box reaches from
// 238 to 290. In the last, a box below would end at 662, over the exit that begins at 656, so it
// goes above.
test.each([
  ['up', rect(400, 300, 200, 50), '445,238:555,290'],
  ['down', rect(400, 300, 200, 50), '445,360:555,412'],
  ['left', rect(400, 300, 200, 50), '280,299:390,351'],
  ['right', circle, '520,274:630,326'],
  ['center-up', circle, '445,78:555,130'],
  ['center', rect(0, 0, 1000, 700), '445,78:555,130'],
  // There is no room on the given side.
  ['up', rect(400, 5, 200, 50), '445,65:555,117'],
  ['right', rect(950, 300, 44, 44), '830,296:940,348'],
  // The balloon is shifted along the hole, so as not to leave the window or cover the exit.
  ['up', rect(0, 300, 44, 44), '0,238:110,290'],
  ['down', rect(880, 560, 100, 40), '875,498:985,550'],
])('a balloon "%s" points at its hole (%#)', (direction, hole, place) => {
  expect(box(direction, hole)).toBe(place);
});

// `center` needs a rectangle; a circle alone isn't enough.
test.each([
  ['up', { rect: null, center: null, radius: 10 }],
  ['center', circle],
] as const)('"%s" shows nothing without its hole', (direction, hole) => {
  expect(placeBalloon(direction, hole, TEXT, PAGE, EXIT)).toBeNull();
});
