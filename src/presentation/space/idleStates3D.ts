/** The ways in which the camera can be steered. */
import { type CameraControl, type CameraPlace, START } from './cameras/camera.ts';
import { flyCamera } from './cameras/flyCamera.ts';
import { freeCamera } from './cameras/freeCamera.ts';
import { lookOf } from './cameras/motionCamera.ts';
import { ControlsState3D } from './controlsState3D.ts';
import type { Space } from './space.ts';
import type { Stage } from './stage.ts';

class IdleStateFly3D extends ControlsState3D {
  protected readonly steer = flyCamera;

  /** Also after a flight that was stopped, the camera goes back to where the flight began. */
  protected override land({ position, quaternion }: CameraPlace): void {
    const { camera } = this.stage;
    camera.position.copy(position);
    camera.quaternion.copy(quaternion);
  }
}

class IdleStateFree3D extends ControlsState3D {
  protected readonly steer = freeCamera;
}

/** The camera turns with the device. Wheel and fingers still move it nearer to the map. */
class IdleStateMotion3D extends ControlsState3D {
  #look = START.quaternion;
  protected readonly steer: CameraControl = (state) => ({ ...state, quaternion: this.#look });

  override onEntry(): void {
    super.onEntry();
    const follow = (orientation: DeviceOrientationEvent) => {
      this.#look = lookOf(orientation) ?? this.#look;
      this.wake();
    };
    window.addEventListener('deviceorientation', follow, { signal: this.signal });
  }

  /** During a flight, too, only the device turns the camera. */
  protected override lookInFlight(): void {
    this.stage.camera.quaternion.copy(this.#look);
  }
}

const STATES = { fly: IdleStateFly3D, motion: IdleStateMotion3D, free: IdleStateFree3D };

const isKnown = (steering: string): steering is keyof typeof STATES => Object.hasOwn(STATES, steering);

export function idleState3D(steering: string, space: Space, stage: Stage): ControlsState3D {
  return new STATES[isKnown(steering) ? steering : 'free'](space, stage);
}
