import { GuidD } from '../src/foundation/guid.ts';

/** Reads an identifier, in any letter case. Undefined for any other text, so that only identifiers become file names. */
export function readId(text: string): GuidD | undefined {
  const spelled = text.toLowerCase();
  const id = GuidD.from(spelled);
  return id === spelled && !GuidD.isEmpty(id) ? id : undefined;
}
