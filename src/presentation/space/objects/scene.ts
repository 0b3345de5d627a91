/** Turns the description of a scene into objects that can be drawn. */
import {
  AmbientLight,
  Color,
  DirectionalLight,
  InstancedMesh,
  Mesh,
  type Object3D,
  Scene,
  Texture,
} from 'three';
import type { SceneDescription } from '../scene/description.ts';
import { cardsOf, labelsOf } from './cards.ts';
import { lettersOf } from './letters.ts';
import { addSolid } from './solids.ts';
import { trianglesOf } from './strands.ts';
import { TriangleCollector } from './triangles.ts';

export function buildScene(description: SceneDescription): Scene {
  const scene = new Scene();
  scene.background = new Color(description.background);
  const triangles = new TriangleCollector();
  for (const solid of description.solids) addSolid(triangles, solid);
  for (const strand of description.strands) triangles.add(trianglesOf(strand), strand.paint);
  const objects = [
    ...triangles.meshes(),
    ...lettersOf(description.letters),
    ...cardsOf(description.cards),
    ...labelsOf(description.labels),
  ];
  // Without an argument, "add" reports an error.
  return objects.length > 0 ? scene.add(...objects) : scene;
}

/** Together they show a surface that faces the camera in its own colour. */
const LIGHT = { direct: 0.55 * Math.PI, around: 0.45 * Math.PI };

/** Light from where the camera is, and some from all around, so that no side lies in the dark. */
export function lightsAt(camera: Object3D): Object3D[] {
  const lamp = new DirectionalLight('#ffffff', LIGHT.direct);
  lamp.position.set(0, 0, 1);
  camera.add(lamp, lamp.target);
  return [new AmbientLight('#ffffff', LIGHT.around), camera];
}

/** Gives back the memory that the objects have taken on the graphics card. */
export function disposeScene(scene: Object3D): void {
  scene.traverse((object) => {
    if (!(object instanceof Mesh)) return;
    object.geometry.dispose();
    if (object instanceof InstancedMesh) object.dispose();
    // Not the materials: with the last one of its kind, its shader program would be deleted, which takes long to compile.
    for (const material of [object.material].flat()) {
      for (const value of Object.values(material)) if (value instanceof Texture) value.dispose();
    }
  });
}
