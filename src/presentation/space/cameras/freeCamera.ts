import { MathUtils, Quaternion, Vector3 } from 'three';
import type { CameraControl } from './camera.ts';

/** Units a second. */
const SPEED = 500;
/** Half of the radians that a held key turns the camera by in a second. */
const TURN = 0.131;
/** Half of the radians that each degree of a drag turns the camera by. */
const DRAG = MathUtils.degToRad(1) / 2;

/** Moves and turns along its own axes, also upside down, and stops at once. */
export const freeCamera: CameraControl = (state, { move, turn, drag }, milliseconds) => {
  const seconds = milliseconds / 1000;
  const movement = new Vector3(move.x, move.y, move.z).multiplyScalar(SPEED * seconds);
  const turned = new Quaternion(
    TURN * seconds * turn.x - DRAG * drag.y,
    TURN * seconds * turn.y - DRAG * drag.x,
    TURN * seconds * turn.z,
    1,
  ).normalize();
  return {
    ...state,
    position: state.position.clone().add(movement.applyQuaternion(state.quaternion)),
    quaternion: state.quaternion.clone().multiply(turned),
  };
};
