import { fromJsonText, RecordError, type Schema } from '../model/records/schema.ts';

/** Reads a stored record from the text of another record. Returns undefined when the text is none. */
export function readStored<T>(schema: Schema<T>, text: string | undefined): T | undefined {
  if (!text) return undefined;
  try {
    return fromJsonText(schema, text);
  } catch (error) {
    if (error instanceof RecordError || error instanceof SyntaxError) return undefined;
    throw error;
  }
}
