/** Finds the items that this page has to bring back, since somebody has deleted them without knowing the last work on them. */
import type { Guid } from '../../foundation/guid.ts';
import type { MindMap } from '../../model/live/map.ts';
import { ItemType } from '../../model/properties/editEnums.ts';
import { LayoutType } from '../../model/properties/enums.ts';
import { unknownWorkOn } from '../conflicts/workOnItems.ts';
import type { ValueDraft } from '../readStep.ts';
import type { Participants } from '../sharingPorts.ts';
import { ASPECT, type SharedValues, type ValueKey } from '../values.ts';
import { endsCutOff, isDeletedByUndo, linesCutOff } from './needed.ts';

/** Whether this page brings an item back: the page of the last work does, or all others when both people have left. */
function isMissed(values: SharedValues, participants: Participants, id: Guid): boolean {
  const value = values.get({ id, aspect: ASPECT.record });
  const [work] = value ? unknownWorkOn(values, id, value) : [];
  const isHere = [work, value].some((each) => each && participants.whoIs(each.page));
  return work !== undefined && (work.page === participants.page || !isHere);
}

const concernedBy = (values: SharedValues, changed: readonly ValueKey[]): Guid[] => [
  ...new Set(changed.flatMap((valueKey) => values.concernedBy(valueKey))),
];

/** The deleted items that this page has to bring back, and still has on its map. */
export function itemsToBringBack(
  map: MindMap,
  values: SharedValues,
  participants: Participants,
  changed: readonly ValueKey[],
): Guid[] {
  const missed = concernedBy(values, changed).filter((id) => isMissed(values, participants, id));
  const lines = linesCutOff(map, values, participants).map(({ id }) => id);
  return [...missed, ...lines, ...endsCutOff(values, participants, changed)];
}

const NEW_TOPIC = JSON.stringify({ layout: LayoutType.freeLayoutType });

/** What this page knows of the items that are gone. */
export interface Memory {
  isKnown(item: Guid): boolean;
  /** What a topic belongs on. */
  hostOf(topic: Guid): Guid;
  /** The record of an item as it was when it was deleted. */
  recordOf(item: Guid): string | undefined;
}

/** Records for deleted topics that have to come back, but that no page has any more. Their shared values come back with them. */
export function recordsForLostTopics(
  values: SharedValues,
  participants: Participants,
  changed: readonly ValueKey[],
  memory: Memory,
): ValueDraft[] {
  const itemType = ItemType.topic;
  const isGone = (id: Guid) =>
    !memory.isKnown(id) && values.get({ id, aspect: ASPECT.record })?.itemType === itemType;
  const missed = new Set(
    concernedBy(values, changed).filter((id) => isMissed(values, participants, id) && isGone(id)),
  );
  // The loop also visits what is added to the set meanwhile.
  for (const id of missed) {
    const host = memory.hostOf(id);
    if (isDeletedByUndo(values, host) && isGone(host)) missed.add(host);
  }
  return Array.from(missed, (id) => ({
    id,
    aspect: ASPECT.record,
    content: { itemType, text: memory.recordOf(id) ?? NEW_TOPIC },
  }));
}
