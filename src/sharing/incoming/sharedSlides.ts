/**
 * Recorded slides and camera views. In the map they have no identifiers, so each gets one here, and a value of its own: when two
 * people record views at the same time, all of them stay.
 */
import { Guid } from '../../foundation/guid.ts';
import { type EditRecord, isMethod } from '../../history/changeRecords.ts';
import type { MindMap } from '../../model/live/map.ts';
import { ItemType, MethodType } from '../../model/properties/editEnums.ts';
import { MethodId } from '../../model/properties/edits.ts';
import { type PresentationRecord, viewPresentationSchema } from '../../model/records/presentationRecords.ts';
import { newRecord, readStored, toJsonText } from '../../model/records/schema.ts';
import type { ValueDraft } from '../readStep.ts';
import { ASPECT, MAP_ID, type SharedValues } from '../values.ts';

interface SharedSlide {
  readonly id: Guid;
  /** A stored presentation with nothing but this view. */
  readonly text: string;
}

const textsOf = ({ matrices, obj3DFrames }: PresentationRecord): string[] =>
  [
    ...matrices.map((matrix) => ({ matrices: [matrix] })),
    ...obj3DFrames.map((frame) => ({ obj3DFrames: [frame] })),
  ].map((slide) => toJsonText(viewPresentationSchema, newRecord(viewPresentationSchema, slide)));

/** Gives views identifiers that follow from their content, so that every page finds the same ones. */
function withIds(texts: readonly string[]): SharedSlide[] {
  const alike = new Map<string, number>();
  return texts.map((text) => {
    const count = (alike.get(text) ?? 0) + 1;
    alike.set(text, count);
    return { id: Guid.from(`${count} ${text}`), text };
  });
}

function takeLast(slides: SharedSlide[], text: string): SharedSlide | undefined {
  const index = slides.findLastIndex((slide) => slide.text === text);
  return index < 0 ? undefined : slides.splice(index, 1)[0];
}

export class SharedSlides {
  readonly #beginning: PresentationRecord | undefined;
  /** Views that this page has removed. Undo brings them back with their old identifiers. */
  readonly #removed: SharedSlide[] = [];

  constructor(
    private readonly map: MindMap,
    private readonly values: SharedValues,
  ) {
    this.#beginning = map.viewPresentations[0]?.toRecord();
  }

  /** All views: those of the stored map first, then the others in the order in which they were recorded. */
  get #present(): SharedSlide[] {
    // Pages of an earlier version tell all their views in one value.
    const shared = this.values.get({ id: MAP_ID, aspect: ASPECT.views });
    const first = readStored(viewPresentationSchema, shared?.text) ?? this.#beginning;
    const slides = first ? withIds(textsOf(first)) : [];
    const known = new Set(slides.map(({ id }) => id));
    const later = [...this.values.all(ASPECT.view)]
      .filter(([id]) => !known.has(id))
      .sort(([a, { made: first = 0 }], [b, { made: second = 0 }]) => first - second || (a < b ? -1 : 1));
    const all = [...slides, ...later.map(([id, { text = '' }]) => ({ id, text }))];
    return all.filter(({ id }) => {
      const value = this.values.get({ id, aspect: ASPECT.view });
      return !value || value.text !== undefined;
    });
  }

  get all(): ValueDraft[] {
    return this.#present.map(({ id, text }) => ({ id, aspect: ASPECT.view, content: { text } }));
  }

  /** The views that steps of this page have recorded, removed or brought back. */
  read(records: readonly EditRecord[]): ValueDraft[] {
    const drafts: ValueDraft[] = [];
    const methods = records.flatMap(({ actions }) => actions).filter(isMethod);
    const changes = methods.filter(({ itemType }) => itemType === ItemType.map);
    if (changes.length === 0) return drafts;
    const present = this.#present;
    for (const { kind, methodType, values } of changes) {
      const record = readStored(viewPresentationSchema, values[0]);
      for (const text of record ? textsOf(record) : []) {
        if (methodType === MethodType.delete) {
          const slide = takeLast(present, text);
          if (!slide) continue;
          this.#removed.push(slide);
          drafts.push({ id: slide.id, aspect: ASPECT.view, content: {} });
        } else {
          const earlier = kind === MethodId.method_RestoreDeleted_Views && takeLast(this.#removed, text);
          const id = earlier ? earlier.id : Guid.create();
          drafts.push({ id, aspect: ASPECT.view, content: { text } });
        }
      }
    }
    return drafts;
  }

  /** Whether the opened map had such a view. */
  isStored(text = ''): boolean {
    return this.#beginning !== undefined && textsOf(this.#beginning).includes(text);
  }

  showSlides(): void {
    const records = this.#present.flatMap(({ text }) => readStored(viewPresentationSchema, text) ?? []);
    this.map.viewPresentations[0]?.replaceSlides({
      matrices: records.flatMap(({ matrices }) => matrices),
      obj3DFrames: records.flatMap(({ obj3DFrames }) => obj3DFrames),
    });
  }
}
