import { expect, test } from 'vitest';
import { EulerF, Object3DFrame, QuaternionF, Vector3F } from '../../../foundation/geometry/frame3d.ts';
import { Matrix } from '../../../foundation/geometry/matrix.ts';
import { Size } from '../../../foundation/geometry/point.ts';
import { defined } from '../../../foundation/testing/defined.ts';
import { fromObject3DFrame } from '../../records/cameraPoses.ts';
import { openTestMap } from '../testing/openTestMap.ts';
import { recordedCameraFrames } from './cameraFrames.ts';
import {
  clearCameraFrames,
  clearSlides,
  Presentation,
  recordCameraFrame,
  recordedSlides,
  recordSlide,
} from './presentations.ts';

test('recorded views are copies, and are stored', () => {
  const { map, fakeViewport } = openTestMap();
  const presentation = defined(map.viewPresentations[0]);
  recordSlide(map);
  fakeViewport.windowSize = new Size(360, 740);
  fakeViewport.matrix.offsetX = 0.1 + 0.2;
  recordSlide(map);
  const pose = new Object3DFrame(
    new Vector3F(1, 2, 3),
    new Vector3F(0, 1, 0),
    new EulerF(1, 0, 0, 'XYZ'),
    new QuaternionF(0, 0, 0, 1),
  );
  recordCameraFrame(map, fromObject3DFrame(pose));

  const again = new Presentation(map, presentation.toRecord());
  expect(again.matrices).toEqual([
    { matrix: Matrix.identity, window: new Size(1000, 800) },
    { matrix: new Matrix(1, 0, 0, 1, 0.1 + 0.2, 0), window: new Size(360, 740) },
  ]);
  expect(again.toRecord()).toEqual(presentation.toRecord());

  // Stored numbers that cannot be read, or would leave an empty page, are kept, but not played.
  for (const [m11, m12] of [
    [Number.NaN, 0],
    [0, 1],
    [1e-9, 0],
    [1e-3, 0],
    [1e9, 0],
  ] as const) {
    presentation.matrices.push({ matrix: new Matrix(m11, m12, 0, 1, 0, 0) });
  }
  expect(recordedSlides(map).length).toBe(2);
  expect(recordedCameraFrames(map)).toEqual([pose]);
  clearSlides(map);
  clearCameraFrames(map);
  expect([recordedSlides(map), recordedCameraFrames(map)]).toEqual([[], []]);
});
