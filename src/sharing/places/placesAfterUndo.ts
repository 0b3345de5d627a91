/**
 * Where an undo or redo puts topics when others have changed places, too: where they would be without the step. Topics that
 * others have placed by hand stay there.
 */
import type { Topic } from '../../model/live/items/topic.ts';
import type { MindMap } from '../../model/live/map.ts';
import { branchWithCallouts } from '../../model/live/walks.ts';
import { movesOrReparents } from '../../model/properties/edits.ts';
import type { OwnStep } from '../outgoing/ownSteps.ts';
import type { ValueDraft } from '../readStep.ts';
import {
  NOT_BY_USER,
  placeAspect,
  placeKeyOf,
  type SharedValues,
  textOfKey,
  type ValueKey,
} from '../values.ts';
import { shiftedPlace } from './offsets.ts';
import type { PlaceHistory, PlaceToRestore } from './placeHistory.ts';

interface Parts {
  readonly map: MindMap;
  readonly values: SharedValues;
  readonly page: string;
  readonly placeHistory: PlaceHistory;
}

/** Returns the places to send, and apart from them those that others have chosen since. */
export function placesAfterUndo(
  places: readonly PlaceToRestore[],
  step: Pick<OwnStep, 'records' | 'changes' | 'moved'>,
  parts: Parts,
): Pick<OwnStep, 'toSend' | 'leftToOthers'> {
  const { map, values, page } = parts;
  const [toSend, leftToOthers]: [ValueDraft[], ValueDraft[]] = [[], []];
  const restored = new Set(places.map(({ to }) => textOfKey(to)));
  // Inside a branch with a new parent, places change only because texts have other sizes there. Where others have added topics to
  // a column, its places are shifted instead of restored, so that it stays level.
  const hung = step.changes.flatMap(({ parents }) => [...parents.keys()]);
  const addedTo = new Set(
    hung
      .flatMap(branchWithCallouts)
      .filter(({ children }) => children.some((child) => !restored.has(textOfKey(placeKeyOf(child))))),
  );
  const staysCentered = ({ id }: ValueKey) => {
    const host = map.getTopic(id)?.parentTopic;
    return host ? addedTo.has(host) : false;
  };
  for (const { to, from } of places) {
    const value = values.get(to);
    const isUnchanged = !value || (value.page === page && (from === undefined || value.text === from));
    if (isUnchanged) toSend.push(to);
    else if (movesOrReparents(value.kind)) leftToOthers.push(to);
    else if (staysCentered(to))
      toSend.push({
        ...to,
        content: { text: shiftedPlace(value.text, from, to.content.text) ?? value.text },
      });
    else toSend.push(to);
  }
  const around = unmovedPlaces(step, parts).filter(
    (place) => !restored.has(textOfKey(place)) && !staysCentered(place),
  );
  return { toSend: [...toSend, ...around].map((draft) => ({ ...draft, kind: NOT_BY_USER })), leftToOthers };
}

/**
 * The places that topics in the columns around the step had before they were moved aside after it. Those that are still in the
 * way are moved aside again later.
 */
function unmovedPlaces(
  { records, moved }: Pick<OwnStep, 'records' | 'moved'>,
  { values, placeHistory }: Parts,
): ValueDraft[] {
  const around = new Set<Topic>();
  for (const topic of moved)
    for (let each = topic.parentTopic; each && !around.has(each); each = each.parentTopic) around.add(each);
  const columns = [...around].filter(({ id }) => placeHistory.wereMovedAsideSince(placeAspect(id), records));
  return columns.flatMap(({ children }) =>
    children.flatMap((child) => {
      const place = placeKeyOf(child);
      const text = values.get(place)?.home;
      return text === undefined ? [] : [{ ...place, content: { text } }];
    }),
  );
}
