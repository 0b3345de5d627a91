/** Topics by their identifiers, and those that a change has placed. */
import type { Guid } from '../../foundation/guid.ts';
import { isBoundary, isTopic, MapObject } from '../../model/live/item.ts';
import type { Topic } from '../../model/live/items/topic.ts';
import type { MapChange } from '../../model/live/mapJournal.ts';
import type { Cell } from '../../model/properties/cell.ts';
import { PropertyId } from '../../model/properties/edits.ts';

export const idsOf = (topics: Iterable<Topic>): ReadonlySet<Guid> =>
  new Set(Array.from(topics, ({ id }) => id));

/** A topic grows when its picture is loaded, which may be later. */
const isImage = ({ field }: Cell<unknown>) => field.id === PropertyId.property_Change_Topic_image;

/** The topics that a change has placed, enlarged, enclosed, revealed, or hung on another parent, where their size may differ. */
export function placedBy({ created, boxes, parents, revealed, setCells }: MapChange): ReadonlySet<Guid> {
  const placed = new Set<Guid>();
  const note = (item: unknown) => {
    if (!(item instanceof MapObject)) return;
    // A new boundary takes room around its topics.
    for (const topic of isBoundary(item) ? item.enclosed : [item]) if (isTopic(topic)) placed.add(topic.id);
  };
  for (const items of [created, boxes.keys(), parents.keys(), revealed]) for (const item of items) note(item);
  for (const cell of setCells.keys()) if (isImage(cell)) note(cell.owner);
  return placed;
}
