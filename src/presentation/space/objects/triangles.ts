import type { TypedArray } from 'three';
import { BufferAttribute, BufferGeometry, Mesh, MeshLambertMaterial, type Object3D } from 'three';
import type { Paint } from '../scene/description.ts';

/** Three numbers for each corner, three corners for each triangle. */
export interface Triangles {
  readonly positions: TypedArray;
  readonly normals: TypedArray;
}

/** Collects triangles, so that all of one colour are drawn at once: a map has thousands of figures in few colours. */
export class TriangleCollector {
  readonly #byColor = new Map<string, { paint: Paint; parts: Triangles[] }>();
  readonly #single: Object3D[] = [];

  add(triangles: Triangles, paint: Paint): void {
    if (triangles.positions.length === 0) return;
    // Transparent figures stay apart, since they have to be drawn from the farthest to the nearest.
    if (paint.alpha < 1) {
      this.#single.push(centered(new Mesh(geometryOf([triangles]), materialOf(paint))));
      return;
    }
    const known = this.#byColor.get(paint.color) ?? { paint, parts: [] };
    known.parts.push(triangles);
    this.#byColor.set(paint.color, known);
  }

  meshes(): Object3D[] {
    const joined = [...this.#byColor.values()].map(
      ({ paint, parts }) => new Mesh(geometryOf(parts), materialOf(paint)),
    );
    return [...joined, ...this.#single];
  }
}

function materialOf({ color, alpha }: Paint): MeshLambertMaterial {
  const isClear = alpha < 1;
  return new MeshLambertMaterial({
    color,
    opacity: alpha,
    transparent: isClear,
    depthWrite: !isClear,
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

/** Puts the position of a mesh into the middle of its corners, as the 3D package sorts objects by their position. */
function centered(mesh: Mesh): Mesh {
  mesh.geometry.computeBoundingBox();
  mesh.geometry.boundingBox?.getCenter(mesh.position);
  const { x, y, z } = mesh.position;
  mesh.geometry.translate(-x, -y, -z);
  return mesh;
}
