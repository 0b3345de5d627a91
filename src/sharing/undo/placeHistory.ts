/**
 * Remembers the places that each step has changed, for its undo. The history alone moves topics back by the same distance, which
 * is wrong once others have moved their branch or turned it round.
 */
import type { Guid } from '../../foundation/guid.ts';
import type { EditRecord } from '../../history/changeRecords.ts';
import { shiftedPlace } from '../places/offsets.ts';
import type { ValueDraft } from '../readStep.ts';
import {
  type ArrivedValue,
  type SharedValue,
  type SharedValues,
  textOfKey,
  type ValueKey,
} from '../values.ts';

/** A place that a step of this page has changed. */
export interface PlaceChange {
  readonly place: ValueKey;
  /** The place before the step, as a text; undefined if there was none yet, or if it follows from other places. */
  before: string | undefined;
  after: string | undefined;
  /** The user has moved topics in this step, so that this place belongs to the order of its column. */
  readonly isArranged?: boolean;
  /** The user has put the topic there. Others have only made room for it, or moved with their parent. */
  readonly isChosen?: boolean;
  /** Somebody else has changed it at the same time, and only one of the two changes holds. */
  isContested?: boolean;
}

/** Where the undo or redo of a step brings a topic. */
export interface PlaceToRestore {
  readonly to: ValueDraft;
  /** Where the step had left it, as a text, if that is known. */
  readonly from: string | undefined;
  /** The user had moved this topic in the step, not only others beside it. */
  readonly isChosen: boolean;
  /** Somebody else has changed this place at the same time as the step. */
  readonly isContested: boolean;
}

/** Where a topic would stand if no page had moved it aside. */
const unmovedPlace = (value: SharedValue | undefined) => value?.home ?? value?.text;

export class PlaceHistory {
  readonly #steps = new Map<Guid | undefined, readonly PlaceChange[]>();
  readonly #byTopic = new Map<Guid, PlaceChange[]>();
  /** Changed places of a step that the history has not closed yet. */
  #open: PlaceChange[] = [];

  constructor(private readonly values: SharedValues) {}

  /** Called when a step of this page has changed these places. */
  note(records: readonly EditRecord[], placeChanges: readonly PlaceChange[]): void {
    this.#open.push(...placeChanges);
    this.#follow(placeChanges);
    // Several records are undone together, so the first one can take all places.
    for (const { guid } of records) {
      this.#steps.set(guid, this.#open);
      this.#open = [];
    }
  }

  /** Lets these places shift when others move their topics. */
  #follow(placeChanges: readonly PlaceChange[]): void {
    for (const placeChange of placeChanges) {
      const { id } = placeChange.place;
      const earlier = this.#byTopic.get(id);
      if (earlier) earlier.push(placeChange);
      else this.#byTopic.set(id, [placeChange]);
    }
  }

  /**
   * Called when others have moved a topic: the places that undo and redo restore are shifted by the same distance. But if they
   * moved it at the same time as the step, undo restores the place from before both.
   */
  noteMovedByOthers(place: ArrivedValue, hasRivals: () => boolean): void {
    const now = this.values.get(place);
    const placeChanges = this.#byTopic.get(place.id)?.filter((each) => each.place.aspect === place.aspect);
    if (!placeChanges?.length) return;
    const areContested = hasRivals();
    const shift = (text: string | undefined) =>
      shiftedPlace(text, unmovedPlace(place.before), unmovedPlace(now)) ?? text;
    for (const placeChange of placeChanges) {
      placeChange.isContested ||= areContested;
      if (!placeChange.isContested)
        Object.assign(placeChange, { before: shift(placeChange.before), after: shift(placeChange.after) });
    }
  }

  /** Whether the topic has got this place when the user moved it or its siblings. */
  isArranged({ id, aspect }: ValueKey, text: string | undefined): boolean {
    const placeChanges = this.#byTopic.get(id) ?? [];
    return placeChanges.some(
      ({ place, after, isArranged }) => isArranged && place.aspect === aspect && after === text,
    );
  }

  /**
   * Called when the undo or redo of these steps has also moved topics aside, as it left some to others: the next redo or undo takes
   * that back.
   */
  noteAside(records: readonly EditRecord[], isUndo: boolean, aside: readonly ValueDraft[]): void {
    const steps = records.map(({ guid }) => this.#steps.get(guid) ?? []);
    const known = new Set(steps.flat().map(({ place }) => textOfKey(place)));
    const more = aside
      .filter((place) => !known.has(textOfKey(place)))
      .map(({ id, aspect, content: { home, text } }): PlaceChange => {
        const [before, after] = isUndo ? [text, home] : [home, text];
        return { place: { id, aspect }, before, after };
      });
    const [first] = records;
    if (!first || more.length === 0) return;
    this.#steps.set(first.guid, [...(steps[0] ?? []), ...more]);
    this.#follow(more);
  }

  /**
   * Called before the undo or redo of these steps sends `places`. Where somebody else had changed a place at the same time as the
   * step, the next redo or undo takes back exactly this.
   */
  noteRestored(records: readonly EditRecord[], isUndo: boolean, places: readonly ValueDraft[]): void {
    const restored = new Map(places.map((draft) => [textOfKey(draft), draft.content.text]));
    for (const placeChange of records.flatMap(({ guid }) => this.#steps.get(guid) ?? [])) {
      const { place, isContested } = placeChange;
      const [now, next] = [this.values.get(place)?.text, restored.get(textOfKey(place))];
      if (!isContested || next === undefined) continue;
      const [before, after] = isUndo ? [next, now] : [now, next];
      Object.assign(placeChange, { before, after, isContested: false });
    }
  }

  /** The places that undoing or redoing these steps restores; undefined when one was made before the map was shared. */
  placesToRestore(records: readonly EditRecord[], isUndo: boolean): readonly PlaceToRestore[] | undefined {
    const back = new Map<string, PlaceToRestore>();
    for (const { guid } of records) {
      const placeChanges = this.#steps.get(guid);
      if (!placeChanges) return undefined;
      for (const { place, before, after, isChosen = false, isContested = false } of placeChanges) {
        const [text, from] = isUndo ? [before, after] : [after, before];
        const key = textOfKey(place);
        const known = back.get(key);
        if (text !== undefined)
          back.set(key, {
            to: { ...place, content: { text } },
            from: known?.from ?? from,
            isChosen: known?.isChosen || isChosen,
            isContested: known?.isContested || isContested,
          });
      }
    }
    return [...back.values()];
  }
}
