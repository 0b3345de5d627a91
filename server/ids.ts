import { Guid } from '../src/foundation/guid.ts';

/** Reads an identifier, in any letter case. Undefined for any other text, so that only identifiers become file names. */
export function readId(text: string): Guid | undefined {
  const spelled = text.toLowerCase();
  const id = Guid.from(spelled);
  return id === spelled && !Guid.isEmpty(id) ? id : undefined;
}
