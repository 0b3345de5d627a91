/** Views that the user recorded with a map, to be flown through one after the other. */
import type { Object3DFrame } from '../../../foundation/frame3d.ts';
import { PRESENTATION_FIELDS } from '../../properties/fields.ts';
import {
  type DViewPresentation,
  fromObject3DFrame,
  fromView,
  type RecordedView,
  toObject3DFrame,
  toView,
} from '../../records/presentationRecords.ts';
import type { PMapDocument } from '../map.ts';
import { storedItem } from './storedItem.ts';

export class PViewPresentation extends storedItem(PRESENTATION_FIELDS) {
  /** Positions of the 2D view, and poses of the 3D camera, in the order in which they were recorded. */
  readonly matrices: RecordedView[];
  readonly obj3DFrames: Object3DFrame[];
  /** How often views were recorded or cleared: this leaves no trace in the map's history. */
  changes = 0;
  /** How many of the changes are stored. */
  storedChanges = 0;

  constructor(map: PMapDocument, record?: DViewPresentation) {
    super(map, record);
    this.matrices = (record?.matrices ?? []).map(toView);
    this.obj3DFrames = (record?.obj3DFrames ?? []).map(toObject3DFrame);
  }

  get hasChanged(): boolean {
    return this.changes !== this.storedChanges;
  }

  /** What others have recorded takes the place of what is there. */
  take({ matrices, obj3DFrames }: DViewPresentation): void {
    this.matrices.splice(0, this.matrices.length, ...matrices.map(toView));
    this.obj3DFrames.splice(0, this.obj3DFrames.length, ...obj3DFrames.map(toObject3DFrame));
  }

  override getDB(): DViewPresentation {
    return {
      ...super.getDB(),
      matrices: this.matrices.map(fromView),
      obj3DFrames: this.obj3DFrames.map(fromObject3DFrame),
    };
  }
}

/** Recordings always go to the map's first presentation; every map has one. */
function change(map: PMapDocument, work: (presentation: PViewPresentation) => void): void {
  const [presentation] = map.viewPresentations;
  if (!presentation) return;
  work(presentation);
  presentation.changes += 1;
}

/** A view that still glides is recorded as it comes to rest. */
export function recMatrix(map: PMapDocument): void {
  const { screen, ports } = map;
  ports.frames.animation.maybeFlushOnGoingAnimation();
  const view = { matrix: screen.getCurrentMatrix().getCopy(), window: screen.windowSize };
  change(map, ({ matrices }) => matrices.push(view));
}

export function clearMatrices(map: PMapDocument): void {
  change(map, ({ matrices }) => matrices.splice(0));
}

/** `frame` is the pose of the 3D camera now. */
export function recCamera3DFrame(map: PMapDocument, frame: Object3DFrame): void {
  change(map, ({ obj3DFrames }) => obj3DFrames.push(frame.getCopy()));
}

export function clearCamera3DFrames(map: PMapDocument): void {
  change(map, ({ obj3DFrames }) => obj3DFrames.splice(0));
}

/** What there is to play. The recording may change meanwhile, and stored numbers may be unreadable. */
export function recordedMatrices(map: PMapDocument): RecordedView[] {
  const views = map.viewPresentations[0]?.matrices ?? [];
  return views.filter(({ matrix }) => isReadable(matrix));
}

export function recordedCamera3DFrames(map: PMapDocument): Object3DFrame[] {
  const frames = map.viewPresentations[0]?.obj3DFrames ?? [];
  return frames
    .filter(({ position, up, quaternion }) => [position, up, quaternion].every(isReadable))
    .map((frame) => frame.getCopy());
}

const isReadable = (numbers: object) => Object.values(numbers).every(Number.isFinite);
