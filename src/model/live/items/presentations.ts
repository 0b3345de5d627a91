/** Views that the user recorded with a map, to be flown through one after the other. */
import type { Matrix } from '../../../foundation/geometry/matrix.ts';
import { EditKind } from '../../properties/edits.ts';
import { PRESENTATION_FIELDS } from '../../properties/fields.ts';
import {
  type CameraFrameRecord,
  fromSlide,
  matrixSchema,
  obj3DFrameSchema,
  type PresentationRecord,
  type Slide,
  toSlide,
  viewPresentationSchema,
} from '../../records/presentationRecords.ts';
import { newRecord, type Schema, toJsonText } from '../../records/schema.ts';
import { edit } from '../edit.ts';
import type { MindMap } from '../map.ts';
import { storedItem } from '../storedItem.ts';

export class Presentation extends storedItem(PRESENTATION_FIELDS) {
  /** Positions of the 2D view, in the order in which they were recorded. */
  readonly matrices: Slide[];
  /** Recorded poses of the 3D camera in their stored form; `recordedCameraFrames` converts them. */
  readonly obj3DFrames: CameraFrameRecord[];

  constructor(map: MindMap, record?: PresentationRecord) {
    super(map, record);
    this.matrices = (record?.matrices ?? []).map(toSlide);
    this.obj3DFrames = [...(record?.obj3DFrames ?? [])];
  }

  /** Replaces all recorded views. */
  replaceSlides({ matrices, obj3DFrames }: StoredSlides): void {
    this.matrices.splice(0, this.matrices.length, ...matrices.map(toSlide));
    this.obj3DFrames.splice(0, this.obj3DFrames.length, ...obj3DFrames);
  }

  override toRecord(): PresentationRecord {
    return {
      ...super.toRecord(),
      matrices: this.matrices.map(fromSlide),
      obj3DFrames: [...this.obj3DFrames],
    };
  }
}

/** Some of the recorded views, as they are stored. */
type StoredSlides = Pick<PresentationRecord, 'matrices' | 'obj3DFrames'>;

type Merge = <T>(now: readonly T[], changed: readonly T[], schema: Schema<T>) => T[];

/** Recordings always go to the map's first presentation; every map has one. */
const merging =
  (merge: Merge) =>
  (map: MindMap, { matrices, obj3DFrames }: StoredSlides): void => {
    const [presentation] = map.viewPresentations;
    const now = presentation?.toRecord();
    if (!now) return;
    presentation?.replaceSlides({
      matrices: merge(now.matrices, matrices, matrixSchema),
      obj3DFrames: merge(now.obj3DFrames, obj3DFrames, obj3DFrameSchema),
    });
  };

export const addSlides = merging((now, added) => [...now, ...added]);

/** Puts removed views back to their place, before those that other users have recorded since. */
export const restoreSlides = merging((now, added) => [...added, ...now]);

/** Views have no identifiers, so they are compared by content. Of equal views the last one is removed. */
export const removeSlides = merging((now, removed, schema) => {
  const remaining = now.map((view) => ({ view, text: toJsonText(schema, view) }));
  for (const slide of removed) {
    const index = remaining.findLastIndex(({ text }) => text === toJsonText(schema, slide));
    if (index >= 0) remaining.splice(index, 1);
  }
  return remaining.map(({ view }) => view);
});

/** Runs one undoable step, which records the views that were added or removed. */
function changeByUser(map: MindMap, kind: EditKind, work: typeof addSlides, slides: Partial<StoredSlides>) {
  const changed = newRecord(viewPresentationSchema, slides);
  edit(map, kind, (step) => {
    work(map, changed);
    step.addMethod(map, [toJsonText(viewPresentationSchema, changed)]);
  });
}

/** Ends an animation of the view first, so that its final position is recorded. */
export function recordSlide(map: MindMap): void {
  const { viewport, ports } = map;
  ports.frames.animation.endUnlessForShow();
  const slide = fromSlide({ matrix: viewport.getCurrentMatrix(), window: viewport.windowSize });
  changeByUser(map, EditKind.method_Create_View, addSlides, { matrices: [slide] });
}

/** `frame` is the pose of the 3D camera now. */
export function recordCameraFrame(map: MindMap, frame: CameraFrameRecord): void {
  changeByUser(map, EditKind.method_Create_View, addSlides, { obj3DFrames: [frame] });
}

export function clearSlides(map: MindMap): void {
  const matrices = map.viewPresentations[0]?.toRecord().matrices ?? [];
  if (matrices.length > 0) changeByUser(map, EditKind.method_Delete_Views, removeSlides, { matrices });
}

export function clearCameraFrames(map: MindMap): void {
  const obj3DFrames = map.viewPresentations[0]?.toRecord().obj3DFrames ?? [];
  if (obj3DFrames.length > 0) changeByUser(map, EditKind.method_Delete_Views, removeSlides, { obj3DFrames });
}

/** A copy of the views to play, as the recording may change meanwhile. Leaves out unreadable ones and those that show nothing. */
export function recordedSlides(map: MindMap): Slide[] {
  const slides = map.viewPresentations[0]?.matrices ?? [];
  return slides.filter(({ matrix }) => areFinite(matrix) && showsSomething(matrix));
}

/** False for matrices that shrink the map to a line or a point. Users can't zoom or skew anywhere near these limits. */
function showsSomething({ m11, m12, m21, m22, determinant }: Matrix): boolean {
  const area = Math.abs(determinant);
  const scale = Math.sqrt(area);
  const isThin = area < 0.01 * (m11 ** 2 + m12 ** 2 + m21 ** 2 + m22 ** 2);
  return scale > 0.001 && scale < 1000 && !isThin;
}

export const areFinite = (numbers: object) => Object.values(numbers).every(Number.isFinite);
