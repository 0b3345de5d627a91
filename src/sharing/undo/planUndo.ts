/**
 * An undo or redo takes back only the user's own work. What others have changed since is left to them, which is decided twice:
 * before the history applies an action, it asks `keptByUndo` whether this map leaves that out. When all is applied, `planUndo` says
 * what is sent of it.
 */
import { isAlive } from '../../model/live/item.ts';
import { MAX_ABOVE } from '../parents/siblingSorter.ts';
import type { ValueDraft } from '../readStep.ts';
import { ASPECT, idsText, NOT_BY_USER } from '../values.ts';
import { othersValuesIn } from './othersValues.ts';
import type { PlaceToRestore } from './placeHistory.ts';
import { type FollowUp, type PlannedPlaces, placesAfterUndo } from './placesAfterUndo.ts';
import type { OrdersByParent } from './siblingOrders.ts';
import type { UndoneStep, UndoParts } from './undoneStep.ts';

interface UndoPlan extends FollowUp {
  /** To send, apart from places. */
  readonly values: readonly ValueDraft[];
  /** The places to send. Undefined if the step was made before the map was shared: then the map's present ones are sent. */
  readonly places: readonly ValueDraft[] | undefined;
}

/** `changed` are the values of everything that the undo or redo has changed, except places. */
export function planUndo(changed: readonly ValueDraft[], step: UndoneStep, parts: UndoParts): UndoPlan {
  const theirs = othersValuesIn(changed, step, parts);
  const own = changed.filter((draft) => !theirs.has(draft));
  const places = planPlaces(step, parts);
  return {
    values: own.map((draft) => ({ ...draft, content: { ...draft.content, isBack: true } })),
    places: places?.toSend,
    leftToOthers: [...theirs, ...(places?.leftToOthers ?? [])],
    formerPlaces: places?.formerPlaces ?? [],
    settle: places?.settle,
  };
}

function planPlaces(step: UndoneStep, parts: UndoParts): PlannedPlaces | undefined {
  const { records, isUndo, moved } = step;
  const { places, placeHistory } = parts;
  const toRestore = placeHistory.placesToRestore(records, isUndo);
  if (!toRestore) return undefined;
  const orders = placeHistory.ordersToRestore(records, isUndo);
  const plan = placesAfterUndo(toRestore, orders, step, parts);
  // A topic that floated only because its parent was deleted may come back floating, at a place that others don't know.
  const unknown = [...moved].filter((topic) => isAlive(topic) && !places.isKnownToOthers(topic));
  const byHand = toRestore.filter(({ to, isByHand }) => isByHand && !plan.leftToOthers.includes(to));
  return {
    ...plan,
    toSend: [...plan.toSend, ...places.readShown(unknown), ...siblingsAbove(byHand, orders)],
  };
}

/** Tells others where these topics belong among their siblings again. Their places alone don't, where others have arranged these. */
const siblingsAbove = (places: readonly PlaceToRestore[], orders: OrdersByParent): ValueDraft[] =>
  places.flatMap(({ to: { id } }) =>
    [...orders]
      .filter(([, order]) => order.includes(id))
      .map(([parent, order]) => {
        const above = order.slice(0, order.indexOf(id)).slice(-MAX_ABOVE);
        const text = idsText([parent, ...above].map((each) => ({ id: each })));
        return { id, aspect: ASPECT.siblingsAbove, content: { text, isBack: true }, kind: NOT_BY_USER };
      }),
  );
