/*
 * Checks the camera controls as plain functions: each takes a state, a steering and some
 * milliseconds and returns the next state, so no scene or clock is needed. `steer` chains such
 * steps from START, first with the asked steering, then with none until drift and spin have faded.
 * One table puts the fly and the free camera through the same tests; the rest covers the fly
 * camera's pitch and lean, device angles and held keys.
 */
import { Vector3 } from 'three';
import { describe, expect, it } from 'vitest';
import { type CameraControl, type CameraState, isResting, START, type Steering } from './camera.ts';
import { flyCamera } from './flyCamera.ts';
import { freeCamera } from './freeCamera.ts';
import { lookOf } from './motionCamera.ts';
import { MoveValues3D } from './moveValues.ts';

const AXES = { x: 0, y: 0, z: 0 };
const steering = (more: Partial<Steering> = {}): Steering => ({
  move: AXES,
  turn: AXES,
  drag: { x: 0, y: 0 },
  ...more,
});

/** Steers for so long, then lets go until the camera has come to rest. */
function steer(camera: CameraControl, asked: Steering, milliseconds: number, frame = 20): CameraState {
  // START is shared by the tests, so this relies on controls that clone the position and
  // quaternion instead of changing them.
  let state = START;
  for (let time = 0; time < milliseconds; time += frame) state = camera(state, asked, frame);
  // The fly camera spreads each push over later frames, so its full way shows only after this
  // loop. The free camera leaves drift and spin at zero and skips it.
  while (!isResting(state)) state = camera(state, steering(), frame);
  return state;
}

/** Where the camera looks. */
const ahead = ({ quaternion }: CameraState) => new Vector3(0, 0, -1).applyQuaternion(quaternion);

describe.each([
  ['fly', flyCamera],
  ['free', freeCamera],
])('the %s camera', (_, camera) => {
  it.each([
    ['forward', { move: { ...AXES, z: -1 } }, new Vector3(0, 0, -1)],
    ['to the right', { move: { ...AXES, x: 1 } }, new Vector3(1, 0, 0)],
    ['up', { move: { ...AXES, y: 1 } }, new Vector3(0, 1, 0)],
  ])('moves %s', (_name, asked, direction) => {
    const way = steer(camera, steering(asked), 1000).position.sub(START.position);
    expect(way.clone().normalize().distanceTo(direction)).toBeLessThan(0.001);
    // Fly: 50 frames with 0.4 pushes of 25 units each make 500. Free: 500 units a second. The -1
    // tolerates 5 units.
    expect(way.length()).toBeCloseTo(500, -1);
  });

  it('looks where a drag and the arrows lead it', () => {
    // A drag is an angle, not a rate, and would be applied again in each step; 20 ms make exactly
    // one.
    const dragged = ahead(steer(camera, steering({ drag: { x: 10, y: 5 } }), 20));
    expect([dragged.x > 0, dragged.y < 0]).toEqual([true, true]);
    const turned = ahead(steer(camera, steering({ turn: { x: 1, y: 1, z: 0 } }), 200));
    expect([turned.x < 0, turned.y > 0]).toEqual([true, true]);
  });

  it('goes as far at every frame rate', () => {
    const asked = steering({ move: { x: 1, y: 0, z: -1 }, turn: { x: 0.2, y: 0, z: 0 } });
    const [smooth, rough] = [steer(camera, asked, 800, 5), steer(camera, asked, 800, 40)];
    expect(smooth.position.distanceTo(rough.position)).toBeLessThan(20);
    expect(ahead(smooth).distanceTo(ahead(rough))).toBeLessThan(0.02);
  });
});

const upOf = ({ quaternion }: CameraState) => new Vector3(0, 1, 0).applyQuaternion(quaternion);

it('flies level, and never over its head', () => {
  // The held key asks for 20 * 5 * 4 = 400 degrees, but the pitch is clamped to 89, where the up
  // vector's y is still about 0.017.
  const state = steer(flyCamera, steering({ turn: { x: 1, y: 0, z: 0 } }), 5000);
  expect(ahead(state).y).toBeGreaterThan(0.99);
  expect(upOf(state).y).toBeGreaterThan(0);
});

it('leans to the side as long as it is asked to', () => {
  const asked = steering({ turn: { x: 0, y: 0, z: 1 } });
  // One long step brings the lean to almost 40 degrees, so x is about -0.64. After release it
  // fades, and `isResting` waits for that too.
  expect(upOf(flyCamera(START, asked, 1000)).x).toBeLessThan(-0.5);
  expect(upOf(steer(flyCamera, asked, 1000)).x).toBeCloseTo(0, 3);
});

// Beta isn't used. A gamma of -45 gives a pitch of -90 + 45 = -45 degrees; a positive gamma takes
// half a turn off alpha, so 180 looks ahead like 0.
it.each([
  ['upright, on its one side', { alpha: 0, beta: 0, gamma: -90 }, [0, 0, -1]],
  ['upright, on its other side', { alpha: 180, beta: 0, gamma: 90 }, [0, 0, -1]],
  ['turned to the left', { alpha: 90, beta: 0, gamma: -90 }, [-1, 0, 0]],
  ['tilted down', { alpha: 0, beta: 0, gamma: -45 }, [0, -Math.SQRT1_2, -Math.SQRT1_2]],
])('looks where a device is held to: %s', (_, orientation, [x = 0, y = 0, z = 0]) => {
  const quaternion = lookOf(orientation) ?? START.quaternion;
  expect(ahead({ ...START, quaternion }).distanceTo(new Vector3(x, y, z))).toBeLessThan(0.001);
});

it('knows no direction of a device that does not tell', () => {
  expect(lookOf({ alpha: 0, beta: 0, gamma: null })).toBeUndefined();
});

it('keeps a roll when the pointer takes over from the keys', () => {
  const held = Object.assign(new MoveValues3D(), { pitchUp: 1, yawRight: 1, rollLeft: 1, forward: 1 });
  expect([held.isKeyboardRotate, held.turn]).toEqual([true, { x: 1, y: -1, z: 1 }]);
  held.resetRotate();
  expect([held.isKeyboardRotate, held.turn]).toEqual([false, { x: 0, y: 0, z: 1 }]);
  expect(held.move).toEqual({ x: 0, y: 0, z: -1 });
});
