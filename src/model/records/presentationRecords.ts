/** Recorded views: positions of the 2D view and poses of the 3D camera. Their numbers are stored as texts. */
import { EulerF, Object3DFrame, QuaternionF, Vector3F } from '../../foundation/frame3d.ts';
import { MatrixF } from '../../foundation/matrix.ts';
import { Size } from '../../foundation/point.ts';
import type { ValuesOf } from '../properties/fieldKinds.ts';
import { FRAME_3D_FIELDS, MATRIX_FIELDS, PRESENTATION_FIELDS } from '../properties/fields.ts';
import { listOf, membersOf } from './members.ts';
import { schemaOf } from './schema.ts';

export interface DMatrix extends ValuesOf<typeof MATRIX_FIELDS> {}

export const matrixSchema = schemaOf<DMatrix>('matrix', membersOf(MATRIX_FIELDS));

export interface DObj3DFrame extends ValuesOf<typeof FRAME_3D_FIELDS> {}

export const obj3DFrameSchema = schemaOf<DObj3DFrame>('obj3DFrame', membersOf(FRAME_3D_FIELDS));

export interface DViewPresentation extends ValuesOf<typeof PRESENTATION_FIELDS> {
  matrices: DMatrix[];
  obj3DFrames: DObj3DFrame[];
}

export const viewPresentationSchema = schemaOf<DViewPresentation>('viewPresentation', {
  ...membersOf(PRESENTATION_FIELDS),
  matrices: listOf(matrixSchema),
  obj3DFrames: listOf(obj3DFrameSchema),
});

/** NaN for a missing or unreadable text. */
const numberOf = (text: string | undefined) => Number.parseFloat(text ?? '');

/** What was missing is missing when it is stored again. */
const textOf = (number: number) => (Number.isNaN(number) ? undefined : String(number));

export function toMatrix({ m11, m12, m21, m22, offsetX, offsetY }: DMatrix): MatrixF {
  return new MatrixF(
    numberOf(m11),
    numberOf(m12),
    numberOf(m21),
    numberOf(m22),
    numberOf(offsetX),
    numberOf(offsetY),
  );
}

export function fromMatrix({ m11, m12, m21, m22, offsetX, offsetY }: MatrixF): DMatrix {
  return {
    m11: textOf(m11),
    m12: textOf(m12),
    m21: textOf(m21),
    m22: textOf(m22),
    offsetX: textOf(offsetX),
    offsetY: textOf(offsetY),
  };
}

/** What a window showed of the map, in page pixels. Other programs don't tell how large theirs was. */
export interface RecordedView {
  readonly matrix: MatrixF;
  readonly window?: Size;
}

export function toView(record: DMatrix): RecordedView {
  const [width, height] = [numberOf(record.width), numberOf(record.height)];
  const matrix = toMatrix(record);
  return width > 0 && height > 0 ? { matrix, window: new Size(width, height) } : { matrix };
}

export function fromView({ matrix, window }: RecordedView): DMatrix {
  const size = window && { width: String(window.width), height: String(window.height) };
  return { ...fromMatrix(matrix), ...size };
}

type Part = 'position' | 'up' | 'rotation' | 'quaternion';

export function toObject3DFrame(record: DObj3DFrame): Object3DFrame {
  const xyz = (part: Part): [number, number, number] => [
    numberOf(record[`${part}X`]),
    numberOf(record[`${part}Y`]),
    numberOf(record[`${part}Z`]),
  ];
  return new Object3DFrame(
    new Vector3F(...xyz('position')),
    new Vector3F(...xyz('up')),
    new EulerF(...xyz('rotation'), record.rotationOrder),
    new QuaternionF(...xyz('quaternion'), numberOf(record.quaternionW)),
  );
}

export function fromObject3DFrame({ position, up, rotation, quaternion }: Object3DFrame): DObj3DFrame {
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
