/** Fakes for everything around a map. They record what they are told, and let the test decide what happens. */

import { Matrix } from '../../../foundation/geometry/matrix.ts';
import { type MapPoint, Point, Size } from '../../../foundation/geometry/point.ts';
import { Guid } from '../../../foundation/guid.ts';
import { notShared } from '../../../history/channel.ts';
import type { PropertyChange } from '../../properties/cell.ts';
import type { EditKind } from '../../properties/edits.ts';
import type { MapObject } from '../item.ts';
import type {
  EditStack,
  MapUser,
  MapViewport,
  Measurer,
  OpenStep,
  Picture,
  PictureLoader,
  UiNotices,
} from '../ports.ts';

/** Makes every character `width` units wide in all fonts. Other widths than 8 imitate a computer that lacks the fonts. */
export const lettersOf = (width: number): Measurer => ({
  measureWidth: (text) => text.length * width,
  wideningOf: () => width / 8,
});

export const ADA: MapUser = { id: Guid.from('Ada'), name: 'Ada', color: '0x33aa55' };

export class FakeUi implements UiNotices {
  selectionNotices = 0;
  propertyNotices = 0;
  readonly events: { name: string; value: unknown }[] = [];

  onSelectionChanged(): void {
    this.selectionNotices += 1;
  }

  onPropertyChanged(): void {
    this.propertyNotices += 1;
  }

  onBackendEvent(name: string, value: unknown): void {
    this.events.push({ name, value });
  }
}

export class FakePictures implements PictureLoader {
  /** If true, pictures load only when `arrive` is called; else at once. */
  onDemand = false;
  /** The picture that every address gives; undefined for one that can't be loaded. */
  picture: Picture | undefined = { naturalWidth: 100, naturalHeight: 50 };
  readonly asked: string[] = [];
  readonly #waiting: (() => void)[] = [];

  load(address: string): Promise<Picture | undefined> {
    this.asked.push(address);
    if (!this.onDemand) return Promise.resolve(this.picture);
    return new Promise((resolve) => this.#waiting.push(() => resolve(this.picture)));
  }

  /** Answers all requests so far, and waits until the map has dealt with the answers. */
  async arrive(): Promise<void> {
    for (const answer of this.#waiting.splice(0)) answer();
    await new Promise((resolve) => setTimeout(resolve, 0));
  }

  dataUrl(): string | undefined {
    return this.picture && 'data:image/png;base64,iVBORw0KGgo=';
  }

  colorOf(): string {
    return '0x102040';
  }
}

export class FakeViewport implements MapViewport {
  windowSize = new Size(1000, 800);
  scale = 1;
  restingOrigin = new Point();
  matrix = Matrix.identity;
  /** The next "random" point. */
  point: MapPoint = new Point(300, 200);

  randomVisiblePoint(): MapPoint {
    return this.point.getCopy();
  }

  getCurrentMatrix(): Matrix {
    return this.matrix;
  }
}

export type RecordedAction =
  | { item: MapObject; kind: EditKind; values: readonly string[] }
  | { item: MapObject; property: PropertyChange };

class RecordedStep implements OpenStep {
  readonly actions: RecordedAction[] = [];
  isOpen = true;

  constructor(readonly kind: EditKind) {}

  addMethod(item: MapObject, values: readonly (string | Point)[], kind = this.kind): void {
    if (this.isOpen) this.actions.push({ item, kind, values: values.map(String) });
  }

  addProperty(item: MapObject, property: PropertyChange): void {
    if (this.isOpen) this.actions.push({ item, property });
  }

  flush(): void {
    this.isOpen = false;
  }
}

/** Keeps the steps as they were recorded; it cannot undo them. */
export class RecordingStack implements EditStack {
  readonly steps: RecordedStep[] = [];
  /** How many steps each group joined. */
  readonly groups: number[] = [];
  channel = notShared;
  readonly undoState = { canUndo: false, canRedo: false };
  #groupStart: number | undefined;

  get last(): RecordedStep | undefined {
    return this.steps.at(-1);
  }

  /** Throws for an edit within another one, which would close the step of the outer edit too early. */
  begin(kind: EditKind): OpenStep {
    if (this.last?.isOpen) throw new Error(`Edit ${kind} begins within edit ${this.last.kind}`);
    const step = new RecordedStep(kind);
    this.steps.push(step);
    return step;
  }

  /** Throws for a change that belongs to no step: the command under test has not opened one. */
  addProperty(item: MapObject, change: PropertyChange): void {
    if (!this.last?.isOpen) throw new Error(`Property ${change.kind} changed outside any step`);
    this.last.addProperty(item, change);
  }

  get isInGroup(): boolean {
    return this.#groupStart !== undefined;
  }

  beginGroup(): void {
    this.#groupStart = this.steps.length;
  }

  endGroup(): number {
    const joined = this.steps.length - (this.#groupStart ?? this.steps.length);
    this.#groupStart = undefined;
    this.groups.push(joined);
    return joined;
  }

  joinLast(): void {}

  get isAtStart(): boolean {
    return this.steps.length === 0;
  }

  get lastStep(): object | undefined {
    return this.last;
  }

  isInEffect(step: object | undefined): boolean {
    return this.steps.some((each) => each === step);
  }

  hasOnlyFolds(): boolean {
    return false;
  }

  undo(): void {
    throw new Error('The recording stack cannot undo');
  }

  redo(): void {
    throw new Error('The recording stack cannot redo');
  }

  cancel(): void {
    throw new Error('The recording stack cannot cancel');
  }

  clear(): void {
    this.steps.length = 0;
  }
}
