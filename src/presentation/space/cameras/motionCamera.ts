import { Euler, MathUtils, Quaternion } from 'three';

/** How a device is held, in degrees, as the browser tells it. */
type DeviceOrientation = Pick<DeviceOrientationEvent, 'alpha' | 'beta' | 'gamma'>;

/** The direction of a camera that turns with the device, held upright in landscape; undefined if the device tells no angles. */
export function lookOf({ alpha, beta, gamma }: DeviceOrientation): Quaternion | undefined {
  if (alpha === null || beta === null || gamma === null) return undefined;
  const [pitch, yaw] = gamma < 0 ? [-90 - gamma, alpha] : [90 - gamma, alpha - 180];
  return new Quaternion().setFromEuler(
    new Euler(MathUtils.degToRad(pitch), MathUtils.degToRad(yaw), 0, 'YXZ'),
  );
}
