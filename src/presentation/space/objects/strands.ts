/** Gives lines a body: a round tube, or a flat band. */
import type { Vector3Like } from 'three';
import type { Corner, Strand } from '../scene/description.ts';
import type { Triangles } from './triangles.ts';

/** A point on the edge of a strand's cross-section, with the normal of the surface there. */
interface RimPoint {
  readonly across: number;
  readonly up: number;
  readonly normalAcross: number;
  readonly normalUp: number;
}

const TUBE_SIDES = 12;

/** Returns the sides of the cross-section, each as two points. The normals give a band sharp edges, and make a tube smooth. */
function rimOf({ width, depth }: Strand): [RimPoint, RimPoint][] {
  const [w, h] = [width / 2, (depth ?? width) / 2];
  if (depth === undefined) {
    const at = (side: number): RimPoint => {
      const angle = (2 * Math.PI * side) / TUBE_SIDES;
      const [across, up] = [Math.cos(angle), Math.sin(angle)];
      return { across: w * across, up: w * up, normalAcross: across, normalUp: up };
    };
    return Array.from({ length: TUBE_SIDES }, (_, side) => [at(side), at(side + 1)]);
  }
  const side = (x1: number, y1: number, x2: number, y2: number): [RimPoint, RimPoint] => {
    const normal = { normalAcross: (x1 + x2) / 2, normalUp: (y1 + y2) / 2 };
    return [
      { across: w * x1, up: h * y1, ...normal },
      { across: w * x2, up: h * y2, ...normal },
    ];
  };
  return [side(1, -1, 1, 1), side(1, 1, -1, 1), side(-1, 1, -1, -1), side(-1, -1, 1, -1)];
}

interface Station extends Corner {
  /** Across the way, to its right; longer at corners, so that the strand keeps its width. */
  readonly across: Corner;
}

/** At sharper corners a strand gets thinner instead of reaching far out. */
const MAX_MITRE = 2;

function stationsOf(corners: readonly Corner[]): Station[] {
  const rightOf = (from: Corner, to: Corner): Corner => {
    const length = Math.hypot(to.x - from.x, to.y - from.y) || 1;
    return { x: (to.y - from.y) / length, y: (from.x - to.x) / length };
  };
  const [start, end] = [corners[0], corners.at(-1)];
  const isRing = start !== undefined && start.x === end?.x && start.y === end.y;
  return corners.map((corner, i) => {
    const before = corners[i - 1] ?? (isRing ? corners.at(-2) : undefined);
    const after = corners[i + 1] ?? (isRing ? corners[1] : undefined);
    const first = before ? rightOf(before, corner) : after ? rightOf(corner, after) : { x: 0, y: 0 };
    const second = after ? rightOf(corner, after) : first;
    const sum = { x: first.x + second.x, y: first.y + second.y };
    // The sum is 2 cos(half the turn) long.
    const length = Math.hypot(sum.x, sum.y);
    if (length < 0.001) return { ...corner, across: first };
    const factor = Math.min(MAX_MITRE, 2 / length) / length;
    return { ...corner, across: { x: sum.x * factor, y: sum.y * factor } };
  });
}

export function trianglesOf(strand: Strand): Triangles {
  const rim = rimOf(strand);
  const stations = stationsOf(strand.corners);
  const corners = new CornerList(rim.length * (6 * (stations.length - 1) + 3 * 2));
  const put = ({ x, y, across }: Station, point: RimPoint) =>
    corners.add(
      { x: x + across.x * point.across, y: y + across.y * point.across, z: strand.z + point.up },
      { x: across.x * point.normalAcross, y: across.y * point.normalAcross, z: point.normalUp },
    );
  stations.forEach((to, i) => {
    const from = stations[i - 1];
    if (!from) return;
    for (const [a, b] of rim) {
      put(from, a);
      put(to, a);
      put(to, b);
      put(from, a);
      put(to, b);
      put(from, b);
    }
  });
  closeEnds(strand, stations, rim, corners);
  return corners;
}

/** Corners in arrays whose length is known from the start, since a large map has a million of them. */
class CornerList implements Triangles {
  readonly positions: Float32Array;
  readonly normals: Float32Array;
  #at = 0;

  constructor(count: number) {
    this.positions = new Float32Array(3 * count);
    this.normals = new Float32Array(3 * count);
  }

  add(place: Vector3Like, normal: Vector3Like): void {
    const { positions, normals } = this;
    const at = this.#at;
    positions[at] = place.x;
    positions[at + 1] = place.y;
    positions[at + 2] = place.z;
    normals[at] = normal.x;
    normals[at + 1] = normal.y;
    normals[at + 2] = normal.z;
    this.#at += 3;
  }
}

function closeEnds(
  { z }: Strand,
  stations: readonly Station[],
  rim: readonly [RimPoint, RimPoint][],
  corners: CornerList,
): void {
  const [first, last] = [stations[0], stations.at(-1)];
  if (!first || !last) return;
  for (const { x, y, across } of [first, last]) {
    const direction = across === last.across ? 1 : -1;
    const normal = { x: -across.y * direction, y: across.x * direction, z: 0 };
    const put = ({ across: aside, up }: Pick<RimPoint, 'across' | 'up'>) =>
      corners.add({ x: x + across.x * aside, y: y + across.y * aside, z: z + up }, normal);
    for (const [a, b] of rim) {
      put({ across: 0, up: 0 });
      put(direction > 0 ? b : a);
      put(direction > 0 ? a : b);
    }
  }
}
