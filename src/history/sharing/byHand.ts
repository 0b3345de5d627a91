import { takesBranches } from '../../model/properties/edits.ts';
import type { Draft } from './readStep.ts';
import type { SharedValue, SharedValues, Thing } from './values.ts';

/** Where a hand of this page has put a topic, when somebody who did not know of it has only made room with it. */
export function placesByHand(
  values: SharedValues,
  page: string,
  thing: Thing,
  outdone: readonly (SharedValue | undefined)[],
): Draft[] {
  const now = values.get(thing);
  if (!now || now.page === page || takesBranches(now.kind)) return [];
  const mine = outdone
    .filter((value) => value !== undefined)
    .filter((value) => value.page === page && takesBranches(value.kind));
  const last = mine.sort((a, b) => b.time - a.time)[0];
  return last ? [{ ...thing, content: { text: last.text } }] : [];
}
