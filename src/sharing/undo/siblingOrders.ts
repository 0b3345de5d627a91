/**
 * Reads the order of subtopics before and after a step, for its undo. That includes topics which others had taken away before the
 * step: if they undo that, and then the step is undone, it has to go back to its place among these topics, too.
 */
import type { Guid } from '../../foundation/guid.ts';
import { isTopic, MapObject } from '../../model/live/item.ts';
import type { Topic } from '../../model/live/items/topic.ts';
import type { MapChange } from '../../model/live/mapJournal.ts';

/** The subtopics of a topic that has got others, or another order. */
export interface OrderChange {
  readonly parent: Guid;
  readonly before: readonly Guid[];
  readonly after: readonly Guid[];
}

/** The siblings to whose order an undo or redo leads, by what they hang on. */
export type OrdersByParent = ReadonlyMap<Guid, readonly Guid[]>;

export class SiblingOrders {
  /** By topic: its subtopics in order, with those that others have deleted or hung elsewhere. */
  readonly #withGone = new Map<Guid, readonly Guid[]>();

  /** Called when others have changed the map. */
  noteOthers(changes: MapChange): void {
    for (const { parent, before, after } of ordersIn(changes)) {
      const present = new Set(after);
      if (before.some((id) => !present.has(id)))
        this.#withGone.set(parent, withGone(after, withGone(before, this.#withGone.get(parent))));
    }
  }

  /**
   * The orders that a step of this page has changed, and those around topics that it has taken to the other side of their parent: both
   * sides share a list, which may stay the same.
   */
  read(changes: readonly MapChange[], changedSides: readonly Topic[]): OrderChange[] {
    const changed = changes.flatMap(ordersIn);
    const known = new Set(changed.map(({ parent }) => parent));
    const parents = new Set(
      changedSides.map(({ parentTopic }) => parentTopic).filter((each) => each !== null),
    );
    const same = [...parents]
      .filter(({ id }) => !known.has(id))
      .map(({ id, children }) => ({ parent: id, before: idsIn(children), after: idsIn(children) }));
    return [...changed, ...same].map(({ parent, before, after }) => {
      const former = this.#withGone.get(parent);
      return { parent, before: withGone(before, former), after: withGone(after, former) };
    });
  }
}

/** Puts a topic right below the nearest of the siblings in `above` that the order has, or else above `next`, or at the top. */
export function movedBelow(
  order: readonly Guid[],
  topic: Guid,
  above: readonly Guid[],
  next?: Guid,
): readonly Guid[] {
  const others = order.filter((id) => id !== topic);
  const nearest = above.findLast((id) => others.includes(id));
  if (nearest) return others.toSpliced(others.indexOf(nearest) + 1, 0, topic);
  return others.toSpliced(next ? Math.max(0, others.indexOf(next)) : 0, 0, topic);
}

/** Adds what an order lacks of a former one, each right below the same sibling as there. */
function withGone(order: readonly Guid[], former: readonly Guid[] = []): readonly Guid[] {
  const top: Guid[] = [];
  const groups = new Map(order.map((id) => [id, [id]]));
  let group = top;
  for (const id of former) {
    const next = groups.get(id);
    if (next) group = next;
    else group.push(id);
  }
  return [top, ...groups.values()].flat();
}

const idsIn = (topics: readonly unknown[]) => (topics as readonly Topic[]).map(({ id }) => id);

function ordersIn({ notes }: MapChange): OrderChange[] {
  return [...notes.lists].flatMap(([list, before]) => {
    const [first] = list;
    const parent = first instanceof MapObject && isTopic(first) ? first.parentTopic : null;
    if (parent?.children !== list) return [];
    return [{ parent: parent.id, before: idsIn(before), after: idsIn(list) }];
  });
}
