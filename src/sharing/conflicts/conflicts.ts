/**
 * When two people have changed the same thing without knowing of each other, the engine lets one of the two values hold by
 * chance. All rules that want something else are applied here, to each value that arrives.
 */
import type { ValueDraft } from '../readStep.ts';
import type { Participants } from '../sharingPorts.ts';
import type { ArrivedValue, SharedValue, SharedValues } from '../values.ts';
import type { LineConflict } from './notes.ts';
import { preferredHere } from './preferred.ts';
import { isWordsOrList, mergeArrivedWords } from './words.ts';
import { broughtBack, mergedDeletion } from './workOnItems.ts';

export interface ConflictOutcome {
  /** Values that combine the work of both. */
  readonly joined?: readonly ValueDraft[];
  /** A value that was chosen here, and was replaced by one that nobody chose: it has to be sent again. */
  readonly preferred?: readonly ValueDraft[];
  /** Texts of this page that others have replaced. */
  readonly ownTextsReplaced?: readonly string[];
  readonly othersTextsReplaced?: readonly string[];
  readonly lineConflicts?: readonly LineConflict[];
}

/** `rivals` are the values that this one has replaced although neither writer had seen the other's. For `isArranged`, see `preferredHere`. */
export function resolveConflict(
  values: SharedValues,
  participants: Participants,
  valueKey: ArrivedValue,
  rivals: () => readonly (SharedValue | undefined)[],
  isArranged?: (place: SharedValue) => boolean,
): ConflictOutcome {
  const agreed =
    broughtBack(values, valueKey, rivals) ?? mergedDeletion(values, participants.page, valueKey, rivals);
  if (agreed) return { joined: [agreed] };
  const mine = preferredHere(values, participants.page, valueKey, rivals, isArranged);
  if (mine) return { preferred: [mine] };
  return isWordsOrList(valueKey) ? mergeArrivedWords(values, participants, valueKey, rivals()) : {};
}
