import { Quaternion, Vector3 } from 'three';

export interface Axes {
  readonly x: number;
  readonly y: number;
  readonly z: number;
}

/** What keys and pointer ask of a camera in this frame. */
export interface Steering {
  /** Right, up and back, each from -1 to 1. */
  readonly move: Axes;
  /** Looks up, turns left and rolls left, each from -1 to 1. */
  readonly turn: Axes;
  /** The angle that the pointer has crossed since the last time, in degrees. */
  readonly drag: Pick<Axes, 'x' | 'y'>;
}

/** Where a camera is, and what it goes on doing by itself. */
export interface CameraState {
  readonly position: Vector3;
  readonly quaternion: Quaternion;
  /** The way that it still glides, in map units. */
  readonly drift: Vector3;
  /** Degrees that it still turns up and to the left, and that it leans to the left. */
  readonly spin: Axes;
}

export type CameraPlace = Pick<CameraState, 'position' | 'quaternion'>;

/** Moves a camera on by some milliseconds. */
export type CameraControl = (state: CameraState, steering: Steering, milliseconds: number) => CameraState;

/** In front of the map's middle, looking straight at it. */
export const START: CameraState = {
  position: new Vector3(0, 0, 800),
  quaternion: new Quaternion(),
  drift: new Vector3(),
  spin: { x: 0, y: 0, z: 0 },
};

/** Whether the camera moves and turns less than anybody can see. */
export const isResting = ({ drift, spin }: CameraState): boolean =>
  drift.length() < 0.1 && Math.abs(spin.x) + Math.abs(spin.y) + Math.abs(spin.z) < 0.01;
