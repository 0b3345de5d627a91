/**
 * Remembers the places that each step has changed, for its undo. The history alone moves topics back by the same distance, which
 * is wrong once others have moved their branch or turned it round.
 */
import { Guid } from '../../foundation/guid.ts';
import type { EditRecord } from '../../history/changeRecords.ts';
import type { ValueDraft } from '../readStep.ts';
import { type SharedValues, textOfKey, type ValueKey } from '../values.ts';
import { movedBelow, type OrderChange, SiblingOrders } from './siblingOrders.ts';

/** A place that a step of this page has changed. */
export interface PlaceChange {
  readonly place: ValueKey;
  /** The place before the step, as a text; undefined if there was none yet, or if it follows from other places. */
  before: string | undefined;
  after: string | undefined;
  /** The user has moved topics in this step, so that this place belongs to the order of its column. */
  readonly isArranged?: boolean;
  /** The user has put the topic there. Others have only made room for it, or moved with their parent. */
  readonly isByHand?: boolean;
  /** Somebody else has changed it at the same time, and only one of the two changes holds. */
  isContested?: boolean;
}

/** What a step has changed. */
interface PastStep {
  places: readonly PlaceChange[];
  orders: readonly OrderChange[];
  /** Others have put topics back there since, by undoing what they had done before the step. */
  mayBeReordered?: boolean;
}

/** A place as it was before an undo or redo, as a text. */
export interface FormerPlace {
  readonly place: ValueKey;
  readonly text: string | undefined;
  readonly isByHand?: boolean;
}

/** Where the undo or redo of a step brings a topic. */
export interface PlaceToRestore {
  readonly to: ValueDraft;
  /** Where the step had left it, as a text. */
  readonly from: string;
  /** The user had moved this topic in the step, not only others beside it. */
  readonly isByHand: boolean;
  /** Somebody else has changed this place at the same time as the step. */
  readonly isContested: boolean;
}

export class PlaceHistory {
  readonly #steps = new Map<Guid | undefined, PastStep>();
  readonly #byTopic = new Map<Guid, PlaceChange[]>();
  readonly siblingOrders = new SiblingOrders();
  /** How many steps there were on this page when others moved a topic last. */
  readonly #movedByOthers = new Map<Guid, number>();
  /** A step that the history has not closed yet. */
  #open: PastStep = { places: [], orders: [] };

  constructor(private readonly values: SharedValues) {}

  /** Called when a step of this page has changed these places and orders. */
  note(records: readonly EditRecord[], { places, orders }: PastStep): void {
    this.#open = { places: [...this.#open.places, ...places], orders: [...this.#open.orders, ...orders] };
    for (const placeChange of places) {
      const { id } = placeChange.place;
      const earlier = this.#byTopic.get(id);
      if (earlier) earlier.push(placeChange);
      else this.#byTopic.set(id, [placeChange]);
    }
    // Several records are undone together, so the first one can take all.
    for (const { guid } of records) {
      this.#steps.set(guid, this.#open);
      this.#open = { places: [], orders: [] };
    }
  }

  /** Called when others have moved a topic at the same time as this page. */
  noteContested({ id, aspect }: ValueKey): void {
    for (const placeChange of this.#byTopic.get(id) ?? [])
      if (placeChange.place.aspect === aspect) placeChange.isContested = true;
  }

  noteMovedByOthers(topic: Guid): void {
    this.#movedByOthers.set(topic, this.#steps.size);
  }

  /** Called when others have put a topic back by an undo. `text` names its parent, and the siblings above it. */
  notePutBack(topic: Guid, text = ''): void {
    const [parent, ...above] = text.split(',').map(Guid.from);
    // Earlier steps know the order from before the others had moved it.
    for (const step of [...this.#steps.values()].slice(this.#movedByOthers.get(topic)))
      step.orders = step.orders.map((order) => {
        if (order.parent !== parent || !order.before.includes(topic)) return order;
        step.mayBeReordered = true;
        const before = movedBelow(order.before, topic, above);
        // The step itself may have put others at the top.
        const next = before[before.indexOf(topic) + 1];
        return { parent, before, after: movedBelow(order.after, topic, above, next) };
      });
  }

  /** Whether the topics of one of these steps may belong in another order than they had before it. */
  mayBeReordered(records: readonly EditRecord[]): boolean {
    return records.some(({ guid }) => this.#steps.get(guid)?.mayBeReordered);
  }

  /** Whether the topic has got this place when the user moved it or its siblings. */
  isArranged({ id, aspect }: ValueKey, text: string | undefined): boolean {
    const placeChanges = this.#byTopic.get(id) ?? [];
    return placeChanges.some(
      ({ place, after, isArranged }) => isArranged && place.aspect === aspect && after === text,
    );
  }

  /** Called after the undo or redo of these steps, with all places that may have changed: the next redo or undo restores these. */
  noteUndone(records: readonly EditRecord[], isUndo: boolean, former: readonly FormerPlace[]): void {
    const [first, ...others] = records.flatMap(({ guid }) => this.#steps.get(guid) ?? []);
    if (!first) return;
    // Several may have moved the same topic: the first one tells where it stood.
    const byKey = new Map(former.toReversed().map((each) => [textOfKey(each.place), each]));
    first.places = Array.from(byKey.values(), ({ place, text: was, isByHand = false }) => {
      const now = this.values.get(place)?.text;
      return { place, isByHand, before: isUndo ? now : was, after: isUndo ? was : now };
    });
    for (const other of others) other.places = [];
    for (const step of [first, ...others]) step.mayBeReordered = false;
  }

  /** The orders of subtopics that undoing or redoing these steps restores, by what they hang on. */
  ordersToRestore(records: readonly EditRecord[], isUndo: boolean): ReadonlyMap<Guid, readonly Guid[]> {
    const orders = records.flatMap(({ guid }) => this.#steps.get(guid)?.orders ?? []);
    // Of several changes in one column, an undo leads before the first one, which therefore comes last here.
    if (isUndo) orders.reverse();
    return new Map(orders.map(({ parent, before, after }) => [parent, isUndo ? before : after]));
  }

  /** The places that undoing or redoing these steps restores; undefined when one was made before the map was shared. */
  placesToRestore(records: readonly EditRecord[], isUndo: boolean): readonly PlaceToRestore[] | undefined {
    const back = new Map<string, PlaceToRestore>();
    for (const { guid } of records) {
      const step = this.#steps.get(guid);
      if (!step) return undefined;
      for (const { place, before, after, isByHand = false, isContested = false } of step.places) {
        const [text, from] = isUndo ? [before, after] : [after, before];
        const key = textOfKey(place);
        const known = back.get(key);
        // A new topic stands where it stood last when it comes back.
        if (text !== undefined && from !== undefined)
          back.set(key, {
            to: { ...place, content: { text } },
            from: known?.from ?? from,
            isByHand: known?.isByHand || isByHand,
            isContested: known?.isContested || isContested,
          });
      }
    }
    return [...back.values()];
  }
}
