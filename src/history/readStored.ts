import { fromJsonText, RecordError, type Schema } from '../model/records/schema.ts';

/** A stored record that travels inside a change record; nothing when the text tells none. */
export function readStored<T>(schema: Schema<T>, text: string | undefined): T | undefined {
  if (!text) return undefined;
  try {
    return fromJsonText(schema, text);
  } catch (error) {
    if (error instanceof RecordError || error instanceof SyntaxError) return undefined;
    throw error;
  }
}
