/**
 * Where an undo or redo brings topics when others have changed places, too: the map is as if the step had not been made. A hand's
 * own choice stays.
 */
import type { PTopic } from '../../model/live/items/topic.ts';
import type { PMapDocument } from '../../model/live/map.ts';
import { branchWithCallouts } from '../../model/live/walks.ts';
import { takesBranches } from '../../model/properties/edits.ts';
import type { OwnStep } from './ownSteps.ts';
import { shiftedPlace } from './places.ts';
import type { Draft } from './readStep.ts';
import type { StepPlaces, WayBack } from './stepPlaces.ts';
import { keyOf, placeBeside, placeOf, type SharedValues, type Thing, UNCHOSEN } from './values.ts';

interface Parts {
  readonly map: PMapDocument;
  readonly values: SharedValues;
  readonly page: string;
  readonly steps: StepPlaces;
}

/** What is `fresh` for the others, and what they have chosen since, so that it is `stale` here. */
export function placesBack(
  ways: readonly WayBack[],
  step: Pick<OwnStep, 'records' | 'changes' | 'moved'>,
  parts: Parts,
): Pick<OwnStep, 'fresh' | 'stale'> {
  const { map, values, page } = parts;
  const [fresh, stale]: [Draft[], Draft[]] = [[], []];
  const restored = new Set(ways.map(({ to }) => keyOf(to)));
  // Inside a branch that hangs elsewhere, only the texts are of other sizes: where others have added to a column, it stays level.
  const hung = step.changes.flatMap(({ parents }) => [...parents.keys()]);
  const addedTo = new Set(
    hung
      .flatMap(branchWithCallouts)
      .filter(({ children }) => children.some((child) => !restored.has(keyOf(placeOf(child))))),
  );
  const staysLevel = ({ id }: Thing) => {
    const host = map.getTopicByUID(id)?.pTarent;
    return host ? addedTo.has(host) : false;
  };
  for (const { to, from } of ways) {
    const value = values.get(to);
    const isUnchanged = !value || (value.page === page && (from === undefined || value.text === from));
    if (isUnchanged) fresh.push(to);
    else if (takesBranches(value.kind)) stale.push(to);
    else if (staysLevel(to))
      fresh.push({ ...to, content: { text: shiftedPlace(value.text, from, to.content.text) ?? value.text } });
    else fresh.push(to);
  }
  const homes = homesAround(step, parts).filter((home) => !restored.has(keyOf(home)) && !staysLevel(home));
  return { fresh: [...fresh, ...homes].map((draft) => ({ ...draft, kind: UNCHOSEN })), stale };
}

/** Room that was made after the step, in the columns around it. Where it is still needed, it will be made anew. */
function homesAround(
  { records, moved }: Pick<OwnStep, 'records' | 'moved'>,
  { values, steps }: Parts,
): Draft[] {
  const around = new Set<PTopic>();
  for (const topic of moved)
    for (let each = topic.pTarent; each && !around.has(each); each = each.pTarent) around.add(each);
  const columns = [...around].filter(({ guID }) => steps.hasRoomSince(placeBeside(guID), records));
  return columns.flatMap(({ children }) =>
    children.flatMap((child) => {
      const place = placeOf(child);
      const home = values.get(place)?.home;
      return home === undefined ? [] : [{ ...place, content: { text: home } }];
    }),
  );
}
