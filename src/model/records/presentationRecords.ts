/** Recorded views: positions of the 2D view and poses of the 3D camera. Their numbers are stored as texts. */
import type { ValuesOf } from '../properties/fieldKinds.ts';
import { FRAME_3D_FIELDS, MATRIX_FIELDS, PRESENTATION_FIELDS } from '../properties/fields.ts';
import { schemaOf } from './kit.ts';
import { listOf, membersOf } from './members.ts';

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
