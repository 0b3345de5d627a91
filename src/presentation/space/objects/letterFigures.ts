/** The geometry of letters, for a font of size 1 and a depth of 1. */
import { BufferAttribute, BufferGeometry, ExtrudeGeometry, ShapeGeometry, ShapePath } from 'three';
import type { Glyph } from '../letters/typesetter.ts';

/** Line segments for each curve of a letter. */
const CURVE_SEGMENTS = { near: 2, far: 1 };

export interface LetterFigure {
  readonly near: BufferGeometry;
  /** Its front alone, with fewer corners: a fifth of the triangles. */
  readonly far: BufferGeometry;
}

export function figureOf(glyph: Glyph): LetterFigure {
  const shapes = outlineOf(glyph).toShapes();
  const scale = 1 / glyph.unitsPerEm;
  const solid = new ExtrudeGeometry(shapes, {
    depth: 1,
    steps: 1,
    bevelEnabled: false,
    curveSegments: CURVE_SEGMENTS.near,
  });
  return {
    near: withoutBack(solid).scale(scale, scale, 1),
    far: new ShapeGeometry(shapes, CURVE_SEGMENTS.far).translate(0, 0, 1).scale(scale, scale, 1),
  };
}

function outlineOf({ commands }: Glyph): ShapePath {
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
  return path;
}

/** Removes the back of a letter, which is never seen. */
function withoutBack(geometry: BufferGeometry): BufferGeometry {
  const { position, normal } = geometry.attributes;
  const seen = new BufferGeometry();
  if (!position || !normal) return seen;
  const isSeen = (_: number, i: number) => normal.getZ(Math.floor(i / 3)) > -0.5;
  for (const [name, { array }] of Object.entries({ position, normal })) {
    seen.setAttribute(name, new BufferAttribute(array.filter(isSeen), 3));
  }
  return seen;
}
