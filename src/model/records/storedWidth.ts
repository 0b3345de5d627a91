/**
 * How wide a topic was where its map was stored: on other computers letters are wider. Records have no member for it, so it
 * stands where programs leave notes for each other.
 */
import type { DTopic } from './topicRecord.ts';

const NOTE = /^drawnWidth = (\d+)$/;

export function storedWidth(message: string | undefined): number | undefined {
  const [, width] = NOTE.exec(message ?? '') ?? [];
  return width === undefined ? undefined : Number(width);
}

/** Notes of other programs stay. */
export const withStoredWidth = (record: DTopic, width: number | undefined): DTopic =>
  width === undefined || record.message !== undefined
    ? record
    : { ...record, message: `drawnWidth = ${Math.round(width)}` };
