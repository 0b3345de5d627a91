/** Finds the items that this page has to bring back, since somebody has deleted them without knowing the last work on them. */
import type { Guid } from '../../foundation/guid.ts';
import type { MindMap } from '../../model/live/map.ts';
import { ItemType } from '../../model/properties/editEnums.ts';
import { LayoutType } from '../../model/properties/enums.ts';
import { unknownWorkOn } from '../conflicts/workOnItems.ts';
import type { ValueDraft } from '../readStep.ts';
import type { Participants } from '../sharingPorts.ts';
import { ASPECT, endsOf, type SharedValues, type ValueKey } from '../values.ts';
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
interface Memory {
  isKnown(item: Guid): boolean;
  /** What a topic belongs on. */
  parentOf(topic: Guid): Guid;
  /** The record of an item as it was when it was deleted. */
  recordOf(item: Guid): string | undefined;
}

/**
 * Records for deleted items that have to come back, but that no page has any more, and for what was deleted with them. Their
 * shared values come back with them. Relationships and boundaries can come back only where this map has shown them.
 */
export function recordsForLostItems(
  values: SharedValues,
  participants: Participants,
  changed: readonly ValueKey[],
  memory: Memory,
): ValueDraft[] {
  function recordOf(id: Guid): ValueDraft['content'] | undefined {
    const itemType = values.get({ id, aspect: ASPECT.record })?.itemType;
    const text = memory.recordOf(id) ?? (itemType === ItemType.topic ? NEW_TOPIC : undefined);
    return text ? { itemType, text } : undefined;
  }
  const isLost = (id: Guid) => !memory.isKnown(id) && isMissed(values, participants, id);
  const isGone = (id: Guid) => !memory.isKnown(id) && recordOf(id) !== undefined;
  // Somebody may have hung a topic on one that was deleted, and that comes back only now.
  const returned = changed.filter(({ id, aspect }) => aspect === ASPECT.record && !values.isDeleted(id));
  const hungThere = returned.flatMap(({ id }) => values.deletedOn(id));
  const missed = new Set([
    ...[...concernedBy(values, changed), ...hungThere].filter((id) => isLost(id) && isGone(id)),
    ...endsCutOff(values, participants, changed).filter(isGone),
  ]);
  // The loop also visits what is added to the set meanwhile.
  for (const id of missed) {
    const parent = memory.parentOf(id);
    if (isDeletedByUndo(values, parent) && isGone(parent)) missed.add(parent);
    for (const end of endsOf(recordOf(id) ?? {})) if (values.isDeleted(end) && isGone(end)) missed.add(end);
    for (const [below, { goneWith }] of values.all(ASPECT.record))
      if (goneWith === id && isLost(below)) missed.add(below);
  }
  return [...missed].flatMap((id) => {
    const content = recordOf(id);
    return content ? [{ id, aspect: ASPECT.record, content }] : [];
  });
}
