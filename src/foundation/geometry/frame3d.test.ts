/*
 * Checks that the rotations and poses agree with three.js and survive the way from a camera and
 * back. Quaternions are blended alone first, then held against the library's own slerp, and at
 * last whole poses are read, applied and blended. The camera is a plain object with just the
 * fields that a pose reads and writes.
 */
import { Euler, Quaternion, Vector3 } from 'three';
import { describe, expect, it } from 'vitest';
import { EulerF, Object3DFrame, QuaternionF, Vector3F } from './frame3d.ts';

const level = new QuaternionF(0, 0, 0, 1);

describe('QuaternionF', () => {
  // The dot product decides the path. For the half turn it is 0, so the angle is π/2 and both
  // weights are sin(π/4). At -0.8 the sign turns the target round, giving 0.6 and 0.8. In the last
  // row the sine is about 0.00045, below 0.001, so the mean comes out although the share is 0.
  it.each([
    ['half way', new QuaternionF(0, 0, 1, 0), 0.5, [0, 0, Math.SQRT1_2, Math.SQRT1_2]],
    ['the start', new QuaternionF(0, 0, 1, 0), 0, [0, 0, 0, 1]],
    ['the short way round', new QuaternionF(0, 0, -0.6, -0.8), 1, [0, 0, 0.6, 0.8]],
    ['the same rotation', new QuaternionF(0, 0, 0, -1), 0.7, [0, 0, 0, 1]],
    [
      'the mean of two that are close',
      new QuaternionF(0, 0, 0.0004, 0.9999999),
      0,
      [0, 0, 0.0002, 0.99999995],
    ],
  ])('gives %s', (_, to, share, [x = 0, y = 0, z = 0, w = 0]) => {
    const q = level.interpolate(to, share);
    expect(q.x).toBeCloseTo(x, 9);
    expect(q.y).toBeCloseTo(y, 9);
    expect(q.z).toBeCloseTo(z, 9);
    // Nine digits matter here: 0.99999995 is only 5e-8 away from 1.
    expect(q.w).toBeCloseTo(w, 9);
  });
});

it('reckons as the 3D library does, and gives it what it needs', () => {
  const turned = new QuaternionF(0, 0, 1, 0);
  const half = level.interpolateSlow(turned, 0.5, Quaternion);
  expect(half.z).toBeCloseTo(level.interpolate(turned, 0.5).z);
  expect(half).toBeInstanceOf(QuaternionF);
  expect(new Vector3F(1, 2, 3).toVector3(Vector3)).toEqual(new Vector3(1, 2, 3));
  expect(new EulerF(1, 2, 3, 'ZYX').toEuler(Euler)).toEqual(new Euler(1, 2, 3, 'ZYX'));
  const ahead = Object3DFrame.calcLookAt(new Vector3F(1, 2, 3), new EulerF(0, 0.5, 1), Vector3);
  expect(ahead).toEqual(new Vector3(1, 2.5, 4));
});

describe('Object3DFrame', () => {
  const camera = () => ({
    position: { x: 1, y: 2, z: 3 },
    up: { x: 0, y: 1, z: 0 },
    rotation: { x: 0, y: 0.5, z: 0, order: 'XYZ' },
    quaternion: {
      x: 0,
      y: 0,
      z: 0,
      w: 1,
      set(x: number, y: number, z: number, w: number) {
        Object.assign(this, { x, y, z, w });
      },
    },
  });

  it('takes a pose from the camera and puts it back', () => {
    const frame = Object3DFrame.of(camera());
    expect(frame.toString()).toBe('Position[1,2,3]   Up[0,1,0]   Rotation[0,0.5,0]');
    frame.quaternion = new QuaternionF(0, 0, 0.6, 0.8);
    frame.rotation = new EulerF(9, 9, 9, 'YXZ');
    const other = camera();
    // Both cameras start alike, so only a changed one can show that the position is written.
    other.position.x = 100;
    frame.applyOn(other);
    expect(other.position).toEqual({ x: 1, y: 2, z: 3 });
    expect(other.quaternion).toMatchObject({ x: 0, y: 0, z: 0.6, w: 0.8 });
    // The nines must not arrive: only the order is taken from the angles.
    expect(other.rotation).toEqual({ x: 0, y: 0.5, z: 0, order: 'YXZ' });
  });

  it('moves between two poses and keeps the order of the axes', () => {
    const from = new Object3DFrame(
      new Vector3F(0, 0, 800),
      new Vector3F(0, 1, 0),
      new EulerF(0, 0, 0, 'XYZ'),
      level,
    );
    const to = new Object3DFrame(new Vector3F(10, 20, 400), undefined, new EulerF(1, 0, 0, 'ZYX'), level);
    const half = from.interpolate(to, 0.5);
    expect(half.position).toEqual(new Vector3F(5, 10, 600));
    expect(half.rotation).toEqual(new EulerF(0.5, 0, 0, 'XYZ'));
  });
});
