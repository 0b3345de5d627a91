/**
 * Where an undo or redo puts topics when others have changed places, too: where they would be without the step. Topics that
 * others have placed by hand stay there.
 */
import { branchWithCallouts } from '../../model/live/walks.ts';
import { movesOrReparents } from '../../model/properties/edits.ts';
import type { OwnStep } from '../outgoing/ownSteps.ts';
import { shiftedPlace } from '../places/offsets.ts';
import type { ValueDraft } from '../readStep.ts';
import { NOT_BY_USER, placeKeyOf, textOfKey, type ValueKey } from '../values.ts';
import type { PlaceToRestore } from './placeHistory.ts';
import type { UndoParts } from './planUndo.ts';

/** Returns the places to send, and apart from them those that others have chosen since. */
export function placesAfterUndo(
  places: readonly PlaceToRestore[],
  { changes }: Pick<OwnStep, 'changes'>,
  { map, values, page }: UndoParts,
): Pick<OwnStep, 'toSend' | 'leftToOthers'> {
  const [toSend, leftToOthers]: [ValueDraft[], ValueDraft[]] = [[], []];
  const restored = new Set(places.map(({ to }) => textOfKey(to)));
  // Inside a branch with a new parent, places change only because texts have other sizes there. Where others have added topics to
  // a column, its places are shifted instead of restored, so that it stays level.
  const hung = changes.flatMap(({ parents }) => [...parents.keys()]);
  const addedTo = new Set(
    hung
      .flatMap(branchWithCallouts)
      .filter(({ children }) => children.some((child) => !restored.has(textOfKey(placeKeyOf(child))))),
  );
  const staysCentered = ({ id }: ValueKey) => {
    const parent = map.getTopic(id)?.parentTopic;
    return parent ? addedTo.has(parent) : false;
  };
  /** The place that the topic has got since the step. */
  const laterPlace = ({ to, from }: PlaceToRestore) => {
    const value = values.get(to);
    const isUnchanged = value?.page === page && (from === undefined || value.text === from);
    return isUnchanged ? undefined : value;
  };
  // Where others have put a topic elsewhere in a column, siblings that have made room for it stay, too: they would go past it.
  const isPlacedByHand = (place: PlaceToRestore) => movesOrReparents(laterPlace(place)?.kind ?? NOT_BY_USER);
  const arranged = new Set(places.filter(isPlacedByHand).map(({ to }) => to.aspect));
  for (const place of places) {
    const { to, from, isChosen, isContested } = place;
    const value = laterPlace(place);
    if (!value) toSend.push(to);
    else if (movesOrReparents(value.kind)) leftToOthers.push(to);
    // What others had placed at the same time was moved aside since. Without the step, it stands where they have put it.
    else if (isContested && value.home !== undefined && value.home !== from)
      toSend.push({ ...to, content: { text: value.home } });
    else if (arranged.has(to.aspect) && !isChosen) leftToOthers.push(to);
    else if (staysCentered(to))
      toSend.push({
        ...to,
        content: { text: shiftedPlace(value.text, from, to.content.text) ?? value.text },
      });
    else toSend.push(to);
  }
  // What has only made room for topics that stay with others stays, too. But a topic does not stay that has got its parent back.
  const chosen = places.filter(({ isChosen }) => isChosen).map(({ to }) => to);
  const isStaying = (to: ValueDraft) => {
    const topic = map.getTopic(to.id);
    return topic !== null && textOfKey(placeKeyOf(topic)) === textOfKey(to) && leftToOthers.includes(to);
  };
  if (chosen.length > 0 && chosen.every(isStaying))
    return { toSend: [], leftToOthers: places.map(({ to }) => to) };
  return { toSend: toSend.map((draft) => ({ ...draft, kind: NOT_BY_USER })), leftToOthers };
}
