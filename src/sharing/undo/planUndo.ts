/**
 * An undo or redo takes back only the user's own work. What others have changed since is left to them, which is decided twice:
 * before the history applies an action, it asks `keptByUndo` whether this map leaves that out. When all is applied, `planUndo` says
 * what is sent of it.
 */
import { isAlive } from '../../model/live/item.ts';
import type { MindMap } from '../../model/live/map.ts';
import type { OwnStep } from '../outgoing/ownSteps.ts';
import type { TopicPlaces } from '../places/topicPlaces.ts';
import type { ValueDraft } from '../readStep.ts';
import type { SharedValues } from '../values.ts';
import { othersValuesIn } from './othersValues.ts';
import type { PlaceHistory } from './placeHistory.ts';
import { placesAfterUndo } from './placesAfterUndo.ts';

export interface UndoParts {
  readonly map: MindMap;
  readonly values: SharedValues;
  readonly page: string;
  readonly places: TopicPlaces;
  readonly placeHistory: PlaceHistory;
}

type Planned = 'toSend' | 'leftToOthers' | 'formerPlaces' | 'settle';
/** The undo or redo, before it is decided what of it is sent. */
export type UndoneStep = Omit<OwnStep, Planned>;

interface UndoPlan extends Omit<Pick<OwnStep, Planned>, 'toSend'> {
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

function planPlaces(step: UndoneStep, parts: UndoParts): Pick<OwnStep, Planned> | undefined {
  const { records, isUndo, moved } = step;
  const { places, placeHistory, values } = parts;
  const toRestore = placeHistory.placesToRestore(records, isUndo);
  if (!toRestore) return undefined;
  const plan = placesAfterUndo(toRestore, placeHistory.ordersToRestore(records, isUndo), step, parts);
  // A topic that floated only because its parent was deleted may come back floating, at a place that others don't know.
  const unknown = [...moved].filter((topic) => isAlive(topic) && !places.isKnownToOthers(topic));
  return {
    ...plan,
    toSend: [...plan.toSend, ...places.readShown(unknown)],
    formerPlaces: toRestore.map(({ to, isByHand }) => ({ place: to, text: values.get(to)?.text, isByHand })),
  };
}
