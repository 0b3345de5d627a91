/*
 * Extrudes the outline of a solid and hands its triangles to the collector in two parts, so that
 * the faces and the sides can have different paints.
 */
import { ExtrudeGeometry, Shape, Vector2 } from 'three';
import type { Solid } from '../scene/description.ts';
import type { TriangleCollector } from './triangles.ts';

/** Steps in which a bevel is rounded. */
const BEVEL_SEGMENTS = 3;

export function addSolid(
  triangles: TriangleCollector,
  { corners, z, depth, bevel, front, side }: Solid,
): void {
  const shape = new Shape(corners.map(({ x, y }) => new Vector2(x, y)));
  const swells = bevel !== null && bevel.size > 0;
  // A bevel without size can't be rounded, but its depth still counts at both ends. With depth 10
  // and a bevel depth of 2, the solid is 14 deep and reaches from z - 2 to z + 12, as a rounded
  // one would.
  const more = bevel && !swells ? bevel.depth : 0;
  const geometry = new ExtrudeGeometry(shape, {
    depth: depth + 2 * more,
    steps: 1,
    bevelEnabled: swells,
    ...(swells && { bevelSize: bevel.size, bevelThickness: bevel.depth, bevelSegments: BEVEL_SEGMENTS }),
  }).translate(0, 0, z - more);
  const { position, normal } = geometry.attributes;
  if (!position || !normal) return;
  // The geometry has one group for the front and the back, and one for the sides.
  for (const { start, count, materialIndex } of geometry.groups) {
    const paint = materialIndex === 0 ? front : side;
    // Groups count corners, and each corner has three numbers in the arrays.
    const [from, to] = [3 * start, 3 * (start + count)];
    const part = { positions: position.array.subarray(from, to), normals: normal.array.subarray(from, to) };
    triangles.add(part, paint);
  }
}
