/** Noise that repeats at the edges of a tile, so that a surface shows no seams. */

/** A random number from 0 to 1, always the same for a cell and a seed. */
export function hash(x: number, y: number, seed: number): number {
  let bits = Math.imul(x, 374761393) ^ Math.imul(y, 668265263) ^ Math.imul(seed, 1442695041);
  bits = Math.imul(bits ^ (bits >>> 13), 1274126177);
  bits = Math.imul(bits ^ (bits >>> 16), 2246822519);
  return ((bits ^ (bits >>> 15)) >>> 0) / 4294967296;
}

const wrap = (value: number, count: number) => ((value % count) + count) % count;
const ease = (t: number) => t * t * t * (t * (t * 6 - 15) + 10);

/** A value for each point of a tile, by its pixels. */
export type NoiseField = (x: number, y: number) => number;

export interface Tile {
  readonly width: number;
  readonly height: number;
}

/** Soft noise from -1 to 1 with so many bumps across and down; every further layer halves their size. */
export function bumps(
  { width, height }: Tile,
  seed: number,
  across: number,
  down: number,
  layers = 1,
): NoiseField {
  const slope = (
    column: number,
    row: number,
    columns: number,
    rows: number,
    dx: number,
    dy: number,
    layer: number,
  ) => {
    const angle = hash(wrap(column, columns), wrap(row, rows), seed + layer * 101) * 2 * Math.PI;
    return Math.cos(angle) * dx + Math.sin(angle) * dy;
  };
  return (x, y) => {
    let sum = 0;
    let weight = 1;
    let total = 0;
    for (let layer = 0; layer < layers; layer++) {
      const [columns, rows] = [across << layer, down << layer];
      const u = (x / width) * columns;
      const v = (y / height) * rows;
      const [column, row] = [Math.floor(u), Math.floor(v)];
      const [dx, dy] = [u - column, v - row];
      const [ex, ey] = [ease(dx), ease(dy)];
      const top =
        slope(column, row, columns, rows, dx, dy, layer) * (1 - ex) +
        slope(column + 1, row, columns, rows, dx - 1, dy, layer) * ex;
      const bottom =
        slope(column, row + 1, columns, rows, dx, dy - 1, layer) * (1 - ex) +
        slope(column + 1, row + 1, columns, rows, dx - 1, dy - 1, layer) * ex;
      sum += (top * (1 - ey) + bottom * ey) * 1.5 * weight;
      total += weight;
      weight *= 0.5;
    }
    return sum / total;
  };
}

/** Grain from -1 to 1, a value of its own for each pixel. */
export const grain =
  ({ width, height }: Tile, seed: number): NoiseField =>
  (x, y) =>
    hash(wrap(Math.floor(x), width), wrap(Math.floor(y), height), seed) * 2 - 1;

/** Distances to the nearest and second nearest of scattered points, in cells. Cracks and creases are made from them. */
export function scattered({ width, height }: Tile, seed: number, across: number, down: number) {
  return (x: number, y: number): [near: number, next: number] => {
    const u = (x / width) * across;
    const v = (y / height) * down;
    let near = 9;
    let next = 9;
    for (let row = Math.floor(v) - 1; row <= Math.floor(v) + 1; row++) {
      for (let column = Math.floor(u) - 1; column <= Math.floor(u) + 1; column++) {
        const [cx, cy] = [wrap(column, across), wrap(row, down)];
        const far = Math.hypot(column + hash(cx, cy, seed) - u, row + hash(cx, cy, seed + 7) - v);
        if (far < near) {
          next = near;
          near = far;
        } else if (far < next) next = far;
      }
    }
    return [near, next];
  };
}
