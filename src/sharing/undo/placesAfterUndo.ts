/**
 * Where an undo or redo puts topics. If nobody has changed these places since the step, all return exactly. Otherwise only the topics
 * go back that the user had moved, made or deleted, and the others make room for them from where they stand now, as after an edit.
 */
import type { Guid } from '../../foundation/guid.ts';
import type { Topic } from '../../model/live/items/topic.ts';
import { movesOrReparents } from '../../model/properties/edits.ts';
import type { ValueDraft } from '../readStep.ts';
import { NOT_BY_USER } from '../values.ts';
import { haveOthersChangedColumns, isPlaceChanged } from './changedByOthers.ts';
import type { FormerPlace, PlaceToRestore } from './placeHistory.ts';
import { putInOrder } from './putInOrder.ts';
import { isOnLine, settleAmongOthers } from './settleAmongOthers.ts';
import type { OrdersByParent } from './siblingOrders.ts';
import type { UndoneStep, UndoParts } from './undoneStep.ts';

/** What this page still has to do when a step was sent. After an edit, that is hardly anything. */
export interface FollowUp {
  /** What others have changed since: the step is not sent there, and the map has to show their values again. */
  readonly leftToOthers: readonly ValueDraft[];
  /** The places that an undo or redo may change, as they were before it. */
  readonly formerPlaces: readonly FormerPlace[];
  /** If others have changed places there since: lets siblings make room for what has gone back, and returns all that have moved. */
  readonly settle: (() => ReadonlySet<Topic>) | undefined;
}

/** What is planned for the places of an undo or redo. */
export interface PlannedPlaces extends FollowUp {
  readonly toSend: readonly ValueDraft[];
}

export function placesAfterUndo(
  places: readonly PlaceToRestore[],
  orders: OrdersByParent,
  step: UndoneStep,
  parts: UndoParts,
): PlannedPlaces {
  const { map, values } = parts;
  const [toSend, leftToOthers]: [ValueDraft[], ValueDraft[]] = [[], []];
  const isChanged = (place: PlaceToRestore) => isPlaceChanged(place, values);
  const isAmongOthers = haveOthersChangedColumns(places, orders, step, parts);
  const movedByOthers = new Set<Guid>();
  for (const place of places) {
    const { to, isByHand } = place;
    const isTheirs = isChanged(place) && movesOrReparents(values.get(to)?.kind ?? NOT_BY_USER);
    if (isTheirs) movedByOthers.add(to.id);
    const hasStayed = to.content.text === place.from;
    const staysAside = isAmongOthers && !isByHand;
    if (isTheirs || hasStayed || staysAside) leftToOthers.push(to);
    // A redo puts the topic there by hand again, so that others keep it there, also with a gap beside it.
    else if (isByHand && !step.isUndo) toSend.push({ ...to, content: { ...to.content, isBack: true } });
    else toSend.push({ ...to, kind: NOT_BY_USER });
  }
  const moved = map.getTopics(toSend.map(({ id }) => id)).filter((topic) => !isOnLine(topic));
  const settle = () =>
    settleAmongOthers(parts, step, moved, (topic) => putInOrder([topic], orders, movedByOthers));
  const formerPlaces = places.map(({ to, isByHand }) => ({
    place: to,
    text: values.get(to)?.text,
    isByHand,
  }));
  return { toSend, leftToOthers, formerPlaces, settle: isAmongOthers ? settle : undefined };
}
