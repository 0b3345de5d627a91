import { movesOrReparents } from '../../model/properties/edits.ts';
import type { Draft } from '../readStep.ts';
import {
  type Arrived,
  ASPECT,
  isPlace,
  type SharedValue,
  type SharedValues,
  type ValueKey,
} from '../values.ts';
import { isList } from './lists.ts';

/** Whether one person's value can be preferred here. Lists and notes are joined instead, and words decide if an item exists. */
const canBeChosen = (thing: ValueKey): boolean =>
  isPlace(thing) || thing.aspect === ASPECT.parent || (Number(thing.aspect) > 0 && !isList(thing));

/** Whether somebody has chosen this value: topics also move to make room, and an undo restores older values. */
const isChosen = (thing: ValueKey, { kind, isBack = false }: SharedValue): boolean =>
  isPlace(thing) ? movesOrReparents(kind) : !isBack;

/** What was chosen on this page, if somebody else has replaced it without knowing of it, and with a value that nobody chose. */
export function chosenHere(
  values: SharedValues,
  page: string,
  thing: Arrived,
  outdone: () => readonly (SharedValue | undefined)[],
): Draft | undefined {
  // Only the value that held until now can have been replaced just now.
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
