/**
 * Words that a page has left behind when it closed, on topics or lines that others have deleted meanwhile. No page has anything
 * else of these items any more, so the words come back on new topics.
 */
import type { Guid } from '../../foundation/guid.ts';
import { changeText } from '../../model/live/commands/changeText.ts';
import { createFloatingInMiddle } from '../../model/live/commands/createTopics.ts';
import { changeLinks, writeNote } from '../../model/live/commands/notesAndLinks.ts';
import { group } from '../../model/live/edit.ts';
import type { Topic } from '../../model/live/items/topic.ts';
import type { MindMap } from '../../model/live/map.ts';
import { ItemType } from '../../model/properties/editEnums.ts';
import { NOTE } from '../conflicts/notes.ts';
import { LABEL, LINKS, TEXT, WORDS } from '../conflicts/words.ts';
import type { UnsentValue } from '../recovery/unsentInMemory.ts';
import {
  ASPECT,
  deletionKnew,
  endsOf,
  readKey,
  readValue,
  type SharedValue,
  type SharedValues,
  textOfKey,
  type ValueKey,
} from '../values.ts';

interface Words {
  /**
   * The topic on which they were written. The new one gets its identifier, so whoever has deleted it hears that it is back.
   * Undefined if somebody else had written the same there: they may have cut it, and paste it with their words.
   */
  readonly topic: Guid | undefined;
  readonly text: string;
  readonly note: string;
  readonly links: string;
}

/** Removes lost words from `written`, and returns them. */
export function takeLostWords(
  written: Map<string, UnsentValue>,
  values: SharedValues,
  isThere: (item: Guid) => boolean,
  lastOf: (valueKey: ValueKey) => string | undefined,
): Words[] {
  const lost: Words[] = [];
  const isComing = (end: Guid) => isThere(end) || written.has(textOfKey({ id: end, aspect: ASPECT.record }));
  for (const key of [...written.keys()]) {
    const id = readKey(key)?.id;
    const leftBehind = (aspect: string) => id && readValue(written.get(textOfKey({ id, aspect }))?.text);
    const [text, note, links] = [leftBehind(TEXT) ?? leftBehind(LABEL), leftBehind(NOTE), leftBehind(LINKS)];
    // An item that the page had made itself is sent again with its words, unless it is a line that has lost an end.
    const made = leftBehind(ASPECT.record);
    if (!id || !(text?.text || note?.text || links?.text) || (made && endsOf(made).every(isComing))) continue;
    const deletion: Partial<SharedValue> = values.get({ id, aspect: ASPECT.record }) ?? {};
    const wasUnknown = (aspect: string) => {
      const words = leftBehind(aspect);
      // Automatic names of topics were not written by anybody.
      return words?.text && !words.isAuto && !deletionKnew(deletion, words.time);
    };
    if (isThere(id) || ![...WORDS].some(wasUnknown)) continue;
    // Words that the map was stored with have no shared value, but `lastOf` remembers them.
    const lastOn = (aspect: string, left = leftBehind(aspect)) =>
      (left ?? values.get({ id, aspect }))?.text ?? lastOf({ id, aspect }) ?? '';
    const isTopic = (deletion.itemType ?? made?.itemType) === ItemType.topic;
    const hasOthersWords = [...WORDS].some((aspect) => {
      const present = values.get({ id, aspect }) ?? { text: lastOf({ id, aspect }) };
      return isUnseenBy(written.get(textOfKey({ id, aspect })), present);
    });
    lost.push({
      topic: isTopic && !hasOthersWords ? id : undefined,
      text: lastOn(TEXT, text),
      note: lastOn(NOTE),
      links: lastOn(LINKS),
    });
    for (const aspect of [ASPECT.record, ...WORDS]) written.delete(textOfKey({ id, aspect }));
  }
  return lost;
}

/** Whether somebody else has written the present words, and the page that left behind other ones had not seen them. */
const isUnseenBy = (left: UnsentValue | undefined, { text, isAuto, page }: Partial<SharedValue>): boolean =>
  left?.replaced !== undefined &&
  Boolean(text) &&
  !isAuto &&
  text !== left.replaced &&
  page !== readValue(left.text)?.page;

export function putOnNewTopics(map: MindMap, lost: readonly Words[]): Topic[] {
  return lost.map(({ topic: id, text, note, links }) =>
    group(map, () => {
      const topic = createFloatingInMiddle(map, id);
      changeText(topic, text);
      if (note) writeNote(map, note, topic);
      if (links) changeLinks(map, links, [topic]);
      return topic;
    }),
  );
}
