import {
  BufferGeometry,
  type Camera,
  Color,
  ExtrudeGeometry,
  Float32BufferAttribute,
  Group,
  InstancedMesh,
  Matrix4,
  MeshLambertMaterial,
  type Object3D,
  ShapePath,
} from 'three';
import type { Glyph } from '../letters/typesetter.ts';
import { BAND, RELIEF } from '../scene/depths.ts';
import type { Letter, Side } from '../scene/description.ts';

/** Between the front and the back of the map. */
const MIDDLE = BAND.z;
/** For each curve of a letter. */
const CURVE_SEGMENTS = 2;

/** Letters have depth, so those for the other side would be seen too, mirrored: only one side is shown at a time. */
class Lettering extends Group {
  constructor(readonly seenFrom: Side) {
    super();
  }
}

/** Shows the letters that can be read from where the camera is. */
export function turnLetters(scene: Object3D, { position }: Camera): void {
  const side: Side = position.z < MIDDLE ? 'behind' : 'front';
  for (const object of scene.children) {
    if (object instanceof Lettering) object.visible = object.seenFrom === side;
  }
}

/** Each figure is made once, and placed wherever it is needed. */
export function lettersOf(letters: readonly Letter[]): Object3D[] {
  const figures = new Map<string, BufferGeometry>();
  const sides = { front: new Lettering('front'), behind: new Lettering('behind') };
  const places = new Map<string, Letter[]>();
  for (const letter of letters) {
    const key = `${letter.seenFrom} ${letter.glyph.id} ${letter.paint.alpha}`;
    const known = places.get(key);
    if (known) known.push(letter);
    else places.set(key, [letter]);
  }
  for (const [first, ...others] of places.values()) {
    if (!first) continue;
    const { glyph, seenFrom } = first;
    const figure = figures.get(glyph.id) ?? geometryOf(glyph);
    figures.set(glyph.id, figure);
    sides[seenFrom].add(placed(figure, [first, ...others]));
  }
  return Object.values(sides);
}

function placed(figure: BufferGeometry, letters: [Letter, ...Letter[]]): InstancedMesh {
  const [{ paint, seenFrom }] = letters;
  const isClear = paint.alpha < 1;
  const material = new MeshLambertMaterial({ opacity: paint.alpha, transparent: isClear });
  const mesh = new InstancedMesh(figure, material, letters.length);
  const turned = seenFrom === 'front' ? 1 : -1;
  const matrix = new Matrix4();
  const color = new Color();
  letters.forEach(({ x, y, z, size, paint }, i) => {
    mesh.setMatrixAt(i, matrix.makeScale(turned * size, size, turned * RELIEF).setPosition(x, y, z));
    mesh.setColorAt(i, color.set(paint.color));
  });
  return mesh;
}

/** Of a font of size 1, and 1 deep. */
function geometryOf({ commands, unitsPerEm }: Glyph): BufferGeometry {
  const path = new ShapePath();
  for (const command of commands) {
    switch (command.type) {
      case 'M':
        path.moveTo(command.x, command.y);
        break;
      case 'L':
        path.lineTo(command.x, command.y);
        break;
      case 'Q':
        path.quadraticCurveTo(command.x1, command.y1, command.x, command.y);
        break;
      case 'C':
        path.bezierCurveTo(command.x1, command.y1, command.x2, command.y2, command.x, command.y);
    }
  }
  const geometry = new ExtrudeGeometry(path.toShapes(), {
    depth: 1,
    steps: 1,
    bevelEnabled: false,
    curveSegments: CURVE_SEGMENTS,
  });
  return withoutBack(geometry).scale(1 / unitsPerEm, 1 / unitsPerEm, 1);
}

/** Nobody ever sees it, and a large map has millions of its triangles. */
function withoutBack(geometry: BufferGeometry): BufferGeometry {
  const { position, normal } = geometry.attributes;
  const seen = new BufferGeometry();
  if (!position || !normal) return seen;
  const kept = Array.from({ length: position.count }, (_, i) => i).filter((i) => normal.getZ(i) > -0.5);
  for (const [name, { array }] of Object.entries({ position, normal })) {
    const numbers = kept.flatMap((i) => [...array.subarray(3 * i, 3 * i + 3)]);
    seen.setAttribute(name, new Float32BufferAttribute(numbers, 3));
  }
  return seen;
}
