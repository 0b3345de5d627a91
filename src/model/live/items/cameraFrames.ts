import type { Object3DFrame } from '../../../foundation/geometry/frame3d.ts';
import { toObject3DFrame } from '../../records/cameraPoses.ts';
import type { MindMap } from '../map.ts';
import { areFinite } from './presentations.ts';

/** The recorded poses of the 3D camera, without those whose stored numbers can't be read. */
export function recordedCameraFrames(map: MindMap): Object3DFrame[] {
  const frames = map.viewPresentations[0]?.obj3DFrames ?? [];
  return frames
    .map(toObject3DFrame)
    .filter(({ position, up, quaternion }) => [position, up, quaternion].every(areFinite));
}
