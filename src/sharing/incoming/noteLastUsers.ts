import type { Guid } from '../../foundation/guid.ts';
import type { MapObject } from '../../model/live/item.ts';
import { actionWord } from '../../model/properties/edits.ts';
import type { Participants } from '../sharingPorts.ts';
import { ASPECT, type SharedValue, type SharedValues, type ValueKey } from '../values.ts';

/** These tell of a topic's subtopics or siblings, not of the topic itself. */
const ABOUT_OTHERS: ReadonlySet<string> = new Set([ASPECT.subtopics, ASPECT.siblingsAbove]);

/** Lets each item show who has just changed it, and how. */
export function noteLastUsers(
  valueKeys: readonly ValueKey[],
  values: SharedValues,
  find: (id: Guid) => MapObject | null,
  participants: Participants,
): void {
  const last = new Map<Guid, SharedValue>();
  for (const valueKey of valueKeys) {
    const value = values.get(valueKey);
    if (!value || ABOUT_OTHERS.has(valueKey.aspect)) continue;
    if (value.time >= (last.get(valueKey.id)?.time ?? 0)) last.set(valueKey.id, value);
  }
  for (const [id, { page, kind }] of last) {
    const user = participants.whoIs(page);
    const item = find(id);
    if (!user || !item) continue;
    item.lastUser = user.name;
    item.lastUserColor = user.color;
    item.showNotice(actionWord(kind));
  }
}
