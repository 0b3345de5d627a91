/** The movements that held keys ask of a camera. */
import type { Axes } from './camera.ts';

/** The ways in which a camera moves. */
export enum Move3DEnum {
  left = 0,
  right = 1,
  forward = 2,
  back = 3,
  up = 4,
  down = 5,
}

/** The ways in which a camera turns. */
export enum Rotate3DEnum {
  pitchUp = 0,
  pitchDown = 1,
  yawLeft = 2,
  yawRight = 3,
  rollLeft = 4,
  rollRight = 5,
}

export type Movement3D = keyof typeof Move3DEnum | keyof typeof Rotate3DEnum;

/** 1 for each way whose key is held, else 0. */
export class MoveValues3D implements Record<Movement3D, number> {
  up = 0;
  down = 0;
  left = 0;
  right = 0;
  forward = 0;
  back = 0;
  pitchUp = 0;
  pitchDown = 0;
  yawLeft = 0;
  yawRight = 0;
  rollLeft = 0;
  rollRight = 0;

  /** Opposite keys cancel each other. */
  get move(): Axes {
    return { x: this.right - this.left, y: this.up - this.down, z: this.back - this.forward };
  }

  get turn(): Axes {
    return {
      x: this.pitchUp - this.pitchDown,
      y: this.yawLeft - this.yawRight,
      z: this.rollLeft - this.rollRight,
    };
  }

  /** Whether keys turn the camera now. Rolls don't count. */
  get isKeyboardRotate(): boolean {
    return [this.yawLeft, this.yawRight, this.pitchDown, this.pitchUp].includes(1);
  }

  /** Forgets these keys, so that only the pointer turns the camera from now on. */
  resetRotate(): void {
    this.yawLeft = this.yawRight = this.pitchDown = this.pitchUp = 0;
  }
}
