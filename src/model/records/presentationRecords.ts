/** Recorded views: positions of the 2D view and poses of the 3D camera. Their numbers are stored as texts. */
import { Matrix } from '../../foundation/geometry/matrix.ts';
import { Size } from '../../foundation/geometry/point.ts';
import type { ValuesOf } from '../properties/fieldKinds.ts';
import { FRAME_3D_FIELDS, MATRIX_FIELDS, PRESENTATION_FIELDS } from '../properties/fields.ts';
import { listOf, membersOf } from './members.ts';
import { schemaOf } from './schema.ts';

export interface MatrixRecord extends ValuesOf<typeof MATRIX_FIELDS> {}

export const matrixSchema = schemaOf<MatrixRecord>('matrix', membersOf(MATRIX_FIELDS));

export interface CameraFrameRecord extends ValuesOf<typeof FRAME_3D_FIELDS> {}

export const obj3DFrameSchema = schemaOf<CameraFrameRecord>('obj3DFrame', membersOf(FRAME_3D_FIELDS));

export interface PresentationRecord extends ValuesOf<typeof PRESENTATION_FIELDS> {
  matrices: MatrixRecord[];
  obj3DFrames: CameraFrameRecord[];
}

export const viewPresentationSchema = schemaOf<PresentationRecord>('viewPresentation', {
  ...membersOf(PRESENTATION_FIELDS),
  matrices: listOf(matrixSchema),
  obj3DFrames: listOf(obj3DFrameSchema),
});

/** NaN for a missing or unreadable text. */
export const numberOf = (text: string | undefined) => Number.parseFloat(text ?? '');

/** undefined for NaN, so that a missing number is also missing when it is stored again. */
export const textOf = (number: number) => (Number.isNaN(number) ? undefined : String(number));

export function toMatrix({ m11, m12, m21, m22, offsetX, offsetY }: MatrixRecord): Matrix {
  return new Matrix(
    numberOf(m11),
    numberOf(m12),
    numberOf(m21),
    numberOf(m22),
    numberOf(offsetX),
    numberOf(offsetY),
  );
}

export function fromMatrix({ m11, m12, m21, m22, offsetX, offsetY }: Matrix): MatrixRecord {
  return {
    m11: textOf(m11),
    m12: textOf(m12),
    m21: textOf(m21),
    m22: textOf(m22),
    offsetX: textOf(offsetX),
    offsetY: textOf(offsetY),
  };
}

/** A view of the map, in page pixels, and the size of its window, which other programs do not store. */
export interface Slide {
  readonly matrix: Matrix;
  readonly window?: Size;
}

export function toSlide(record: MatrixRecord): Slide {
  const [width, height] = [numberOf(record.width), numberOf(record.height)];
  const matrix = toMatrix(record);
  return width > 0 && height > 0 ? { matrix, window: new Size(width, height) } : { matrix };
}

export function fromSlide({ matrix, window }: Slide): MatrixRecord {
  const size = window && { width: String(window.width), height: String(window.height) };
  return { ...fromMatrix(matrix), ...size };
}
