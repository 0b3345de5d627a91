import {
  Color,
  ExtrudeGeometry,
  InstancedMesh,
  Matrix4,
  MeshLambertMaterial,
  type Object3D,
  ShapePath,
} from 'three';
import type { Glyph } from '../letters/typesetter.ts';
import { RELIEF } from '../scene/depths.ts';
import type { Letter } from '../scene/description.ts';

/** For each curve of a letter. */
const CURVE_SEGMENTS = 2;

/** Each figure is made once, and placed wherever it is needed. */
export function lettersOf(letters: readonly Letter[]): Object3D[] {
  const places = new Map<string, Letter[]>();
  for (const letter of letters) {
    const key = `${letter.glyph.id} ${letter.paint.alpha}`;
    const known = places.get(key);
    if (known) known.push(letter);
    else places.set(key, [letter]);
  }
  return [...places.values()].map(placed);
}

function placed(letters: Letter[]): InstancedMesh {
  const [{ glyph, paint }] = letters as [Letter];
  const isClear = paint.alpha < 1;
  const material = new MeshLambertMaterial({ opacity: paint.alpha, transparent: isClear });
  const mesh = new InstancedMesh(geometryOf(glyph), material, letters.length);
  const matrix = new Matrix4();
  const color = new Color();
  letters.forEach(({ x, y, z, size, paint }, i) => {
    mesh.setMatrixAt(i, matrix.makeScale(size, size, RELIEF).setPosition(x, y, z));
    mesh.setColorAt(i, color.set(paint.color));
  });
  return mesh;
}

/** Of a font of size 1, and 1 deep. */
function geometryOf({ commands, unitsPerEm }: Glyph): ExtrudeGeometry {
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
  return geometry.scale(1 / unitsPerEm, 1 / unitsPerEm, 1);
}
