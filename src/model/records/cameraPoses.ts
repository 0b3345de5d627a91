/** Converts stored poses of the 3D camera. Not in `presentationRecords`, since few people ever need the code for 3D. */
import { EulerF, Object3DFrame, QuaternionF, Vector3F } from '../../foundation/geometry/frame3d.ts';
import { type CameraFrameRecord, numberOf, textOf } from './presentationRecords.ts';

/**
 * The stems of the record's field names. Together with X, Y or Z they form keys that the compiler
 * checks, so a misspelt stem does not compile.
 */
type Part = 'position' | 'up' | 'rotation' | 'quaternion';

/**
 * Reads the stored texts as numbers and groups them into vectors and rotations.
 * `fromObject3DFrame` is its counterpart, so a field added to one belongs in the other as well.
 */
export function toObject3DFrame(record: CameraFrameRecord): Object3DFrame {
  const xyz = (part: Part): [number, number, number] => [
    numberOf(record[`${part}X`]),
    numberOf(record[`${part}Y`]),
    numberOf(record[`${part}Z`]),
  ];
  // The rotation order is passed on unconverted, and the quaternion's W is read separately because
  // `xyz` yields only three values.
  return new Object3DFrame(
    new Vector3F(...xyz('position')),
    new Vector3F(...xyz('up')),
    new EulerF(...xyz('rotation'), record.rotationOrder),
    new QuaternionF(...xyz('quaternion'), numberOf(record.quaternionW)),
  );
}

export function fromObject3DFrame({ position, up, rotation, quaternion }: Object3DFrame): CameraFrameRecord {
  return {
    positionX: textOf(position.x),
    positionY: textOf(position.y),
    positionZ: textOf(position.z),
    upX: textOf(up.x),
    upY: textOf(up.y),
    upZ: textOf(up.z),
    rotationX: textOf(rotation.x),
    rotationY: textOf(rotation.y),
    rotationZ: textOf(rotation.z),
    rotationOrder: rotation.order,
    quaternionX: textOf(quaternion.x),
    quaternionY: textOf(quaternion.y),
    quaternionZ: textOf(quaternion.z),
    quaternionW: textOf(quaternion.w),
  };
}
