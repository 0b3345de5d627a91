/** Tells whether something that is being animated has been changed again: by an edit, another user or a drag. */
import type { MapPoint } from '../../foundation/geometry/point.ts';
import type { ChangeNotes } from '../../model/live/changeNotes.ts';
import type { Topic } from '../../model/live/items/topic.ts';
import type { MapChange } from '../../model/live/mapJournal.ts';
import { haveSameSize } from '../../model/live/measures/boxWithImage.ts';

/** In map units. Shared maps move topics by less than this after each step, so that all pages agree on their places. */
const UNSEEN = 0.05;

export const isStillAt = ({ box }: Topic, place: MapPoint): boolean =>
  box.center.minus(place).length < UNSEEN;

/** Whether a later change affects what is still being animated for an earlier one (`moving`). */
export function isOvertaken(moving: ChangeNotes, { cells, boxes, parents, notes }: MapChange): boolean {
  return (
    // With the old parents of one change and the new ones of the other, topics could be below themselves.
    (parents.size > 0 && moving.parents.size > 0) ||
    [...cells.keys()].some((cell) => moving.cells.has(cell)) ||
    [...boxes].some(([topic, before]) => moving.boxes.has(topic) && hasChanged(topic, before)) ||
    [...notes.lists].some(([list, before]) => moving.lists.has(list) && holdsOthers(list, before))
  );
}

const hasChanged = (topic: Topic, before: Topic['box']['rect']) =>
  !isStillAt(topic, before.getCenter()) || !haveSameSize(before, topic.box.rect);

function holdsOthers(list: readonly unknown[], before: readonly unknown[]): boolean {
  const items = new Set(before);
  return list.length !== before.length || list.some((item) => !items.has(item));
}
