/*
 * Builds scenes from small test maps and measures the resulting objects, without rendering them.
 * Some tests compare the space that the objects fill with the boxes on the map. Others move a
 * camera and count the letters placed, their triangles and the uploads they cause. Letters have to
 * be shown for a camera before anything is measured, since none are placed until then.
 */
import { Box3, InstancedMesh, PerspectiveCamera } from 'three';
import { afterEach, expect, it, vi } from 'vitest';
import { Point } from '../../../foundation/geometry/point.ts';
import { Boundary } from '../../../model/live/items/boundary.ts';
import { openTestMap } from '../../../model/live/testing/openTestMap.ts';
import { BoundaryShape, TopicShape } from '../../../model/properties/enums.ts';
import type { SceneDescription } from '../scene/description.ts';
import { describeTestMap } from '../testing/describeTestMap.ts';
import { showLetters } from './letters.ts';
import { buildScene } from './scene.ts';

afterEach(() => vi.restoreAllMocks());

/** Looks at the middle of the map from the front, or from behind. */
function cameraAt(z: number): PerspectiveCamera {
  // With a view of 45 degrees, half the visible height is about 0.41 times the distance: 331 units
  // from 800 away, 8284 from 20,000. A topic at x = 5000 is therefore in sight only from the
  // greater distance.
  const camera = new PerspectiveCamera(45, 1, 5, 1_000_000);
  camera.position.z = z;
  camera.lookAt(0, 0, 0);
  return camera;
}

/** The space that everything fills, seen from both sides. */
function spaceOf(description: SceneDescription): Box3 {
  const box = new Box3();
  // Letters of only one side are placed at a time, so one camera would miss those on the other
  // side.
  for (const z of [800, -800]) {
    const scene = buildScene(description);
    showLetters(scene, cameraAt(z));
    for (const object of scene.children) box.union(new Box3().setFromObject(object));
  }
  return box;
}

/**
 * The values of a numeric enum include its names too, so only the numbers are kept.
 */
const SHAPES = Object.values(TopicShape).filter((shape) => typeof shape === 'number');

it.each(SHAPES)('builds a topic of shape %i as large as on the map', async (shape) => {
  const { map, topic } = openTestMap('C');
  const { box } = topic('C');
  topic('C').shape.setValue(shape);
  topic('C').fillColor.setValue('0xff0000ff');
  const { min, max } = spaceOf(await describeTestMap(map));
  // The line swells a little further than on the map, and a dot is wider than its topic's edge.
  const { left, right, top, bottom } = box.rect.grownBy(8);
  expect(min.x).toBeGreaterThan(left);
  expect(max.x).toBeLessThan(right);
  // On the map y grows downwards, in the scene upwards: the bottom edge, negated, is the lower
  // limit.
  expect(min.y).toBeGreaterThan(-bottom);
  expect(max.y).toBeLessThan(-top);
  expect(max.x - min.x).toBeGreaterThan(box.rect.width - 4);
  expect([min.z, max.z]).toEqual([-7, 17]);
});

it('builds a map without items without a complaint in the console', async () => {
  const error = vi.spyOn(console, 'error').mockReturnValue();
  const { map } = openTestMap('');
  expect(buildScene(await describeTestMap(map)).children).toEqual([]);
  expect(error).not.toHaveBeenCalled();
});

const BOUNDARIES = Object.values(BoundaryShape).filter((shape) => typeof shape === 'number');

it.each(BOUNDARIES)('builds a boundary of shape %i behind its topics', async (shape) => {
  const { map, topic } = openTestMap('C\n  A');
  new Boundary(map, [topic('A')]).boundaryShape.setValue(shape);
  const { min } = spaceOf(await describeTestMap(map));
  expect(min.z).toBe(-36);
});

it('draws only the letters in sight, and far ones with few triangles', async () => {
  const { map, topic } = openTestMap('C\n  A');
  topic('C').text.setValue('Oooo');
  topic('A').text.setValue('Oooo');
  topic('A').box.setCenter(new Point(5000, 0));
  const scene = buildScene(await describeTestMap(map));
  const drawnFrom = (z: number) => {
    showLetters(scene, cameraAt(z));
    let [letters, triangles] = [0, 0];
    scene.traverse((object) => {
      if (!(object instanceof InstancedMesh) || !object.visible) return;
      // The simple form of a letter has an index and the solid one has none, so corners are
      // counted from whichever exists. Three make a triangle, and each copy draws them all again.
      const { index, attributes } = object.geometry;
      letters += object.count;
      triangles += (object.count * (index ?? attributes.position)?.count) / 3;
    });
    return { letters, each: triangles / letters };
  };
  // From 800 only the four letters of the central topic are in sight, in solid form. From 20,000
  // behind, all eight letters for that side are, and beyond 4000 units they take the simple form.
  const [near, far] = [drawnFrom(800), drawnFrom(-20_000)];
  expect([near.letters, far.letters]).toEqual([4, 8]);
  expect(far.each).toBeLessThan(near.each / 4);
});

it('sends letters to the graphics card only when others come into sight', async () => {
  const { map, topic } = openTestMap('C\n  A');
  topic('C').text.setValue('Oooo');
  topic('A').text.setValue('Oooo');
  topic('A').box.setCenter(new Point(5000, 0));
  const scene = buildScene(await describeTestMap(map));
  const sentFor = (z: number) => {
    showLetters(scene, cameraAt(z));
    let sent = 0;
    scene.traverse((object) => {
      // The version rises by one whenever an upload is requested and never falls, so equal sums
      // mean that nothing was sent in between. Hidden objects count too, or the sum could drop.
      if (object instanceof InstancedMesh) sent += object.instanceMatrix.version;
    });
    return sent;
  };
  // At 700 the same letters take the same places, so nothing is sent. At 20,000 the simple copies
  // are filled for the first time. Back at 800 the solid copies still hold their earlier letters,
  // so the sum stays.
  const [first, nearer, whole, back] = [800, 700, 20_000, 800].map(sentFor);
  expect(nearer).toBe(first);
  expect(whole).toBeGreaterThan(nearer ?? 0);
  expect(back).toBe(whole);
});
