import { Euler, MathUtils, Quaternion, Vector3 } from 'three';
import type { CameraControl } from './camera.ts';

/** How often in a second a held key pushes the camera, like a key that repeats. */
const PUSHES_PER_SECOND = 20;
/** Units and degrees by which one push moves and turns the camera until it has come to rest. */
const PUSH_DISTANCE = 25;
const PUSH_ANGLE = 4;
/** Degrees to the side, as long as a key for it is held. */
const LEAN = 40;
/** The shares of the camera's remaining way and turn that are left after a sixtieth of a second. */
const DRIFT_LEFT = 0.8;
const SPIN_LEFT = 0.5;

const UP = new Vector3(0, 1, 0);
/** The steepest look up or down, in radians. Beyond 90 degrees, left and right would change places. */
const STEEPEST = MathUtils.degToRad(89);

const leftAfter = (milliseconds: number, left: number) => left ** ((milliseconds * 60) / 1000);

/** Flies like an aircraft: it glides on for a moment after every push, and is level again after leaning to a side. */
export const flyCamera: CameraControl = (
  { position, quaternion, drift, spin },
  { move, turn, drag },
  milliseconds,
) => {
  const pushes = (PUSHES_PER_SECOND * milliseconds) / 1000;
  const ahead = new Vector3(0, 0, -1).applyQuaternion(quaternion);
  const right = new Vector3().crossVectors(ahead, UP);
  const movement = drift
    .clone()
    .addScaledVector(right, move.x * pushes * PUSH_DISTANCE)
    .addScaledVector(UP, move.y * pushes * PUSH_DISTANCE)
    .addScaledVector(ahead, -move.z * pushes * PUSH_DISTANCE);
  const up = spin.x + turn.x * pushes * PUSH_ANGLE - drag.y;
  const left = spin.y + turn.y * pushes * PUSH_ANGLE - drag.x;

  const driftLeft = leftAfter(milliseconds, DRIFT_LEFT);
  const spinLeft = leftAfter(milliseconds, SPIN_LEFT);
  const angles = new Euler().setFromQuaternion(quaternion, 'YXZ');
  const pitch = angles.x + MathUtils.degToRad(up * (1 - spinLeft));
  const yaw = angles.y + MathUtils.degToRad(left * (1 - spinLeft));
  const lean = MathUtils.lerp(turn.z * LEAN, spin.z, driftLeft);
  return {
    position: position.clone().addScaledVector(movement, 1 - driftLeft),
    quaternion: new Quaternion().setFromEuler(
      new Euler(MathUtils.clamp(pitch, -STEEPEST, STEEPEST), yaw, MathUtils.degToRad(lean), 'YXZ'),
    ),
    drift: movement.multiplyScalar(driftLeft),
    spin: { x: up * spinLeft, y: left * spinLeft, z: lean },
  };
};
