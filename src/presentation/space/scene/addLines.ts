import type { Boundary } from '../../../model/live/items/boundary.ts';
import type { Relationship } from '../../../model/live/items/relationship.ts';
import { fillBoundary } from '../../../view2d/items/drawBoundary.ts';
import { strokeRelationship } from '../../../view2d/items/drawRelationship.ts';
import { BEVEL, BOUNDARY, NESTING, RELATIONSHIP } from './depths.ts';
import type { Corner, SceneParts } from './description.ts';
import { figureTaker, paintOf, ringAround } from './drawnFigures.ts';

export function addRelationship(scene: SceneParts, relationship: Relationship): void {
  const paint = paintOf(relationship.lineColor.getValue());
  const line = figureTaker({
    // A tube is twice as thick as the line on the map: the line's width is its radius.
    line: (corners, width) => scene.strands.push({ corners, z: RELATIONSHIP, width: 2 * width, paint }),
  });
  strokeRelationship(line, relationship, paint.color);
}

/** Boundaries lie behind their topics, so they are a little larger than on the map. */
const GROWTH = 1.05;
const SWELL = 1.25;

/** `level` tells how many boundaries are nested within this one. */
export function addBoundary(scene: SceneParts, boundary: Boundary, level: number): void {
  const fill = paintOf(boundary.fillColor.getValue());
  const line = paintOf(boundary.lineColor.getValue());
  const z = BOUNDARY.z - level * NESTING;
  const figure = figureTaker({
    figure(outline) {
      const corners = grown(outline);
      const { lineThick } = boundary;
      if (fill.alpha > 0) {
        const side = line.alpha > 0 ? line : fill;
        const bevel = { size: lineThick * SWELL, depth: BEVEL };
        scene.solids.push({ corners, z, depth: BOUNDARY.depth, bevel, front: fill, side });
      } else {
        const ring = { corners: ringAround(corners), width: 2 * lineThick, depth: BOUNDARY.depth };
        scene.strands.push({ ...ring, z: z + BOUNDARY.depth / 2, paint: line });
      }
    },
  });
  fillBoundary(figure, boundary, fill.color);
}

/** Enlarges an outline about its own middle. */
function grown(corners: readonly Corner[]): Corner[] {
  const middleOf = (values: readonly number[]) => (Math.min(...values) + Math.max(...values)) / 2;
  const x0 = middleOf(corners.map(({ x }) => x));
  const y0 = middleOf(corners.map(({ y }) => y));
  return corners.map(({ x, y }) => ({ x: x0 + GROWTH * (x - x0), y: y0 + GROWTH * (y - y0) }));
}
