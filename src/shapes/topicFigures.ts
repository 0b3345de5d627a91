/**
 * The figures of the topic shapes. Some follow a rectangle, the others stand around (0, 0), fitted to the topic's inner box (what
 * it shows, with its margin). A polygon's last point joins its first.
 */

import { Point, type Size } from '../foundation/geometry/point.ts';
import type { Rect } from '../foundation/geometry/rect.ts';
import { arcTo, OutlinePath } from './outlinePath.ts';

/** Fixed measures of the shapes, in map units. */
export const octagonD = 5;
export const hexagonDx = 10;
export const externalDataBulge = 10;
export const databaseBulge = 10;
export const parallelogramDx = 10;
export const trapezoidDx = 10;
export const factoryDy = 16;
export const referenceDy = 16;
export const cartridgeD = 16;
export const process1Dx = 10;
export const process2Dx = 20;
export const rhombusDy = 20;

const ring = (...corners: [x: number, y: number][]): Point[] => corners.map(([x, y]) => new Point(x, y));

export function octagon({ left, top, right, bottom }: Rect, d: number): Point[] {
  return ring(
    [left, top + d],
    [left + d, top],
    [right - d, top],
    [right, top + d],
    [right, bottom - d],
    [right - d, bottom],
    [left + d, bottom],
    [left, bottom - d],
  );
}

/** The side corners lie `dy` below the top. */
export function hexagon({ left, top, right, bottom }: Rect, dx: number, dy: number): Point[] {
  return ring(
    [left, top + dy],
    [left + dx, top],
    [right - dx, top],
    [right, top + dy],
    [right - dx, bottom],
    [left + dx, bottom],
  );
}

/** The left top corner is cut off. */
export function cartridge({ left, top, right, bottom }: Rect, d: number): Point[] {
  return ring([left + d, top], [right, top], [right, bottom], [left, bottom], [left, top + d]);
}

/** Leans to the upper right. */
export function parallelogram({ width, height }: Size, dx: number): Point[] {
  const [w, h] = [width / 2, height / 2];
  return ring([w + dx, -h], [w - dx, h], [-w - dx, h], [-w + dx, -h]);
}

/** Wide at the top. */
export function trapezoid({ width, height }: Size, dx: number): Point[] {
  const [w, h] = [width / 2, height / 2];
  return ring([w + dx, -h], [w - dx, h], [-w + dx, h], [-w - dx, -h]);
}

/** The roof rises to the right. */
export function factory({ width, height }: Size, dy: number): Point[] {
  const [w, h] = [width / 2, height / 2];
  return ring([w, -h - dy / 2], [w, h + dy / 2], [-w, h + dy / 2], [-w, -h + dy]);
}

/** A box with a tip at the bottom. */
export function reference({ width, height }: Size, dy: number): Point[] {
  const [w, h] = [width / 2, height / 2];
  const d = dy / 2;
  return ring([w, -h - d], [w, h - d], [0, h + d], [-w, h - d], [-w, -h - d]);
}

/** Its sides pass through the corners of the inner box. Its tips are `dy` above and below that box. */
export function rhombus(inner: Size, dy: number): Point[] {
  return diamond(inner.width / 2 + rhombusOverhang(inner, dy), inner.height / 2 + dy);
}

/** How far the rhombus ends beside the inner box. */
export function rhombusOverhang({ width, height }: Size, dy: number): number {
  return ((height / 2) * (width / 2)) / dy;
}

/** A square on its corner. */
export function rhomb(inner: Size): Point[] {
  const reach = rhombReach(inner);
  return diamond(reach, reach);
}

/** Half the diagonal of that square. */
export function rhombReach({ width, height }: Size): number {
  return Math.sqrt((width * width + height * height) / 2);
}

const diamond = (dx: number, dy: number) => ring([0, -dy], [dx, 0], [0, dy], [-dx, 0]);

/**
 * The process shape as a single line, for programs that draw one ring for each shape: around the bars, and once more along
 * both lines beside the inner box.
 */
export function process({ width, height }: Size, dx: number): Point[] {
  const [w, h] = [width / 2, height / 2];
  const outer = w + dx;
  return ring(
    [-w, -h],
    [-w, h],
    [-outer, h],
    [-outer, -h],
    [outer, -h],
    [outer, h],
    [w, h],
    [w, -h],
    [w, h],
    [-w, h],
  );
}

/** The inner box, widened by a bar on each side. */
export function rectOfProcess({ width, height }: Size, dx: number): Point[] {
  const [w, h] = [width / 2 + dx, height / 2];
  return ring([-w, h], [-w, -h], [w, -h], [w, h]);
}

/** The lines between the bars and the inner box. */
export function linesOfProcess({ width, height }: Size): OutlinePath {
  const [w, h] = [width / 2, height / 2];
  return new OutlinePath().moveTo(-w, -h).lineTo(-w, h).moveTo(w, -h).lineTo(w, h);
}

/** Stored data: hollow at the right end, round at the left. */
export function externalData({ width, height }: Size, bulge: number): OutlinePath {
  const [w, h] = [width / 2, height / 2];
  const right = w + bulge / 2;
  const left = -w + bulge / 2;
  const path = new OutlinePath().moveTo(right, -h);
  arcTo(path, { x: right, y: 0, r1: bulge, r2: h }, 'top', 'left', 'bottom').lineTo(left, h);
  return arcTo(path, { x: left, y: 0, r1: bulge, r2: h }, 'bottom', 'left', 'top').closePath();
}

export function approximationOfExternalData({ width, height }: Size, bulge: number): Point[] {
  const [w, h] = [width / 2, height / 2];
  return ring(
    [w + bulge / 2, -h],
    [w - bulge / 4, -h / 2],
    [w - bulge / 2, 0],
    [w - bulge / 4, h / 2],
    [w + bulge / 2, h],
    [-w + bulge / 2, h],
    [-w - bulge / 4, h / 2],
    [-w - bulge / 2, 0],
    [-w - bulge / 4, -h / 2],
    [-w + bulge / 2, -h],
  );
}

/** A cylinder lying on its side. */
export function database({ width, height }: Size, bulge: number): OutlinePath {
  const [w, h] = [width / 2, height / 2];
  const path = new OutlinePath().moveTo(w, -h);
  arcTo(path, { x: w, y: 0, r1: bulge, r2: h }, 'top', 'right', 'bottom').lineTo(-w, h);
  return arcTo(path, { x: -w, y: 0, r1: bulge, r2: h }, 'bottom', 'left', 'top').closePath();
}

export function approximationOfDatabase({ width, height }: Size, bulge: number): Point[] {
  const [w, h] = [width / 2, height / 2];
  return ring(
    [w, -h],
    [w + 0.75 * bulge, -h / 2],
    [w + bulge, 0],
    [w + 0.75 * bulge, h / 2],
    [w, h],
    [-w, h],
    [-w - 0.75 * bulge, h / 2],
    [-w - bulge, 0],
    [-w - 0.75 * bulge, -h / 2],
    [-w, -h],
  );
}

/** The near rim of the cylinder's right end; for a line of that width it reaches a little beyond the outline. */
export function overStrokeOfDatabase({ width, height }: Size, lineWidth: number, bulge: number): OutlinePath {
  const [w, h] = [width / 2, height / 2];
  const path = new OutlinePath().moveTo(w, -h - 0.5 * lineWidth);
  const rim = { x: w, y: 0.1875 * lineWidth, r1: bulge, r2: h + 0.25 * lineWidth };
  return arcTo(path, rim, 'top', 'left', 'bottom');
}
