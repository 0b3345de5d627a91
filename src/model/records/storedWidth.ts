/**
 * Stores how wide a topic was drawn, since letters are wider on other computers. Records have no member for this, so it is
 * written into `message`, where programs leave notes. Other programs keep the note even when they change the topic, so it
 * also holds a hash of the content that was measured.
 */
import type { TopicRecord } from './topicRecord.ts';

const NOTE = /^drawnWidth = (\d+)(?: for (\S+))?$/;

/** Undefined if another program has changed the topic since. Also for old notes without a hash, as nobody can tell. */
export function storedWidth(message: string | undefined, content: string): number | undefined {
  const [, width, measured] = NOTE.exec(message ?? '') ?? [];
  return measured === content ? Number(width) : undefined;
}

/** The message, unless it is a stored width. */
export const messageOfOthers = (message: string | undefined): string | undefined =>
  NOTE.test(message ?? '') ? undefined : message;

/** Does not replace the message of another program. */
export function withStoredWidth(
  record: TopicRecord,
  width: number | undefined,
  content: string,
): TopicRecord {
  const note = width === undefined ? undefined : `drawnWidth = ${Math.round(width)} for ${content}`;
  return { ...record, message: messageOfOthers(record.message) ?? note };
}
