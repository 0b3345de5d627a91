/** Reads JSON that somebody else has written: what is no record, no list or no text counts as absent. */

export type JsonRecord = Readonly<Record<string, unknown>>;

export const asRecord = (value: unknown): JsonRecord | undefined =>
  typeof value === 'object' && value !== null && !Array.isArray(value) ? { ...value } : undefined;

export const asList = (value: unknown): readonly unknown[] => (Array.isArray(value) ? value : []);

/** Numbers and truth values are read as they are written. */
export const asText = (value: unknown): string | undefined =>
  typeof value === 'string' || typeof value === 'number' || typeof value === 'boolean'
    ? String(value)
    : undefined;

export const asNumber = (value: unknown): number | undefined =>
  typeof value === 'number' && Number.isFinite(value) ? value : undefined;

export function parseRecord(json: string | undefined): JsonRecord | undefined {
  try {
    return asRecord(JSON.parse(json ?? ''));
  } catch {
    return undefined;
  }
}

/** JSON that a service has wrapped in the call of a function, for pages that would run it as a script. */
export function parseJsonp(text: string): JsonRecord | undefined {
  return parseRecord(text) ?? parseRecord(text.slice(text.indexOf('(') + 1, text.lastIndexOf(')')));
}
