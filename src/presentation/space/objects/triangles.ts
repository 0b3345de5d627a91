import type { TypedArray } from 'three';
import {
  BufferAttribute,
  BufferGeometry,
  DoubleSide,
  FrontSide,
  Mesh,
  MeshLambertMaterial,
  type Object3D,
} from 'three';
import type { Paint } from '../scene/description.ts';

/** Three numbers for each corner, three corners for each triangle. */
export interface Triangles {
  readonly positions: TypedArray;
  readonly normals: TypedArray;
}

interface Look {
  readonly paint: Paint;
  /** Its inside can be seen too. */
  readonly isHollow: boolean;
}

/** Collects triangles, so that all of one look are drawn at once: a map has thousands of figures in few colours. */
export class TriangleCollector {
  readonly #byLook = new Map<string, { look: Look; parts: Triangles[] }>();
  readonly #single: Object3D[] = [];

  add(triangles: Triangles, paint: Paint, isHollow = false): void {
    if (triangles.positions.length === 0) return;
    const look = { paint, isHollow };
    // What one can see through has to be drawn from the farthest to the nearest.
    if (paint.alpha < 1) {
      this.#single.push(centred(new Mesh(geometryOf([triangles]), materialOf(look))));
      return;
    }
    const key = `${paint.color} ${isHollow}`;
    const known = this.#byLook.get(key) ?? { look, parts: [] };
    known.parts.push(triangles);
    this.#byLook.set(key, known);
  }

  meshes(): Object3D[] {
    const joined = [...this.#byLook.values()].map(
      ({ look, parts }) => new Mesh(geometryOf(parts), materialOf(look)),
    );
    return [...joined, ...this.#single];
  }
}

function materialOf({ paint: { color, alpha }, isHollow }: Look): MeshLambertMaterial {
  const isClear = alpha < 1;
  return new MeshLambertMaterial({
    color,
    opacity: alpha,
    transparent: isClear,
    depthWrite: !isClear,
    side: isHollow ? DoubleSide : FrontSide,
  });
}

function geometryOf(parts: readonly Triangles[]): BufferGeometry {
  const joined = (name: keyof Triangles) => {
    const [only, ...others] = parts;
    if (only && others.length === 0) return new BufferAttribute(only[name], 3);
    const all = new Float32Array(parts.reduce((sum, part) => sum + part[name].length, 0));
    let at = 0;
    for (const part of parts) {
      all.set(part[name], at);
      at += part[name].length;
    }
    return new BufferAttribute(all, 3);
  };
  return new BufferGeometry()
    .setAttribute('position', joined('positions'))
    .setAttribute('normal', joined('normals'));
}

/** The package sorts objects by where they stand, not by where their corners are. */
function centred(mesh: Mesh): Mesh {
  mesh.geometry.computeBoundingBox();
  mesh.geometry.boundingBox?.getCenter(mesh.position);
  const { x, y, z } = mesh.position;
  mesh.geometry.translate(-x, -y, -z);
  return mesh;
}
