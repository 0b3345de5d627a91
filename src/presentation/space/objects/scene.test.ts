import { Box3, type Scene } from 'three';
import { expect, it } from 'vitest';
import { PBoundary } from '../../../model/live/items/boundary.ts';
import { openTestMap } from '../../../model/live/testing/openTestMap.ts';
import { EBoundaryShape, ETopicShape } from '../../../model/properties/enums.ts';
import { describeTestMap } from '../testing/describeTestMap.ts';
import { buildScene } from './scene.ts';

/** The space that everything fills. */
function spaceOf(scene: Scene): Box3 {
  const box = new Box3();
  for (const object of scene.children) box.union(new Box3().setFromObject(object));
  return box;
}

const SHAPES = Object.values(ETopicShape).filter((shape) => typeof shape === 'number');

it.each(SHAPES)('builds a topic of shape %i as large as on the map', async (shape) => {
  const { map, topic } = openTestMap('C');
  const { box } = topic('C');
  topic('C').shape.setValue(shape);
  topic('C').fillColor.setValue('0xff0000ff');
  const { min, max } = spaceOf(buildScene(await describeTestMap(map)));
  // The line swells a little further than on the map, and a dot is wider than its topic's edge.
  const { left, right, top, bottom } = box.rect.grownBy(8);
  expect(min.x).toBeGreaterThan(left);
  expect(max.x).toBeLessThan(right);
  expect(min.y).toBeGreaterThan(-bottom);
  expect(max.y).toBeLessThan(-top);
  expect(max.x - min.x).toBeGreaterThan(box.rect.width - 4);
  expect([min.z, max.z]).toEqual([-7, 17]);
});

const BOUNDARIES = Object.values(EBoundaryShape).filter((shape) => typeof shape === 'number');

it.each(BOUNDARIES)('builds a boundary of shape %i behind its topics', async (shape) => {
  const { map, topic } = openTestMap('C\n  A');
  new PBoundary(map, [topic('A')]).boundaryShape.setValue(shape);
  const { min } = spaceOf(buildScene(await describeTestMap(map)));
  expect(min.z).toBe(-36);
});
