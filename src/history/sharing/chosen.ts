import { takesBranches } from '../../model/properties/edits.ts';
import { isList } from './lists.ts';
import type { Draft } from './readStep.ts';
import { type Arrived, ASPECT, isPlace, type SharedValue, type SharedValues, type Thing } from './values.ts';

/** Other things are joined, or come and go with the words on them. */
const canBeChosen = (thing: Thing): boolean =>
  isPlace(thing) || thing.aspect === ASPECT.parent || (Number(thing.aspect) > 0 && !isList(thing));

/** Topics also go elsewhere to make room, and all things go back when somebody undoes a step. */
const isChosen = (thing: Thing, { kind, isBack = false }: SharedValue): boolean =>
  isPlace(thing) ? takesBranches(kind) : !isBack;

/** What somebody has chosen on this page, and somebody else has replaced who did not know of it, and has chosen nothing. */
export function chosenHere(
  values: SharedValues,
  page: string,
  thing: Arrived,
  outdone: () => readonly (SharedValue | undefined)[],
): Draft | undefined {
  // Only what held until now can have been replaced just now.
  if (thing.before?.page !== page) return undefined;
  const now = values.get(thing);
  if (!now || now.page === page || !canBeChosen(thing) || isChosen(thing, now)) return undefined;
  const mine = outdone()
    .filter((value) => value !== undefined)
    .filter((value) => value.page === page && isChosen(thing, value));
  const last = mine.sort((a, b) => b.time - a.time)[0];
  const { id, aspect } = thing;
  return last && { id, aspect, content: { text: last.text, isAuto: last.isAuto }, kind: last.kind };
}
