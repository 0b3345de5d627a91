/**
 * How wide a topic was where its map was stored: on other computers letters are wider. Records have no member for it, so it
 * stands where programs leave notes for each other. They keep it also when they change the topic, so it says for what it was
 * measured.
 */
import type { DTopic } from './topicRecord.ts';

const NOTE = /^drawnWidth = (\d+)(?: for (\S+))?$/;

/** Nothing for a topic that has been changed elsewhere. Earlier notes don't say what they were measured for: nobody knows. */
export function storedWidth(message: string | undefined, content: string): number | undefined {
  const [, width, measured] = NOTE.exec(message ?? '') ?? [];
  return measured === content ? Number(width) : undefined;
}

/** What other programs have noted. */
export const noteOfOthers = (message: string | undefined): string | undefined =>
  NOTE.test(message ?? '') ? undefined : message;

/** Notes of other programs stay. */
export function withStoredWidth(record: DTopic, width: number | undefined, content: string): DTopic {
  const note = width === undefined ? undefined : `drawnWidth = ${Math.round(width)} for ${content}`;
  return { ...record, message: noteOfOthers(record.message) ?? note };
}
