import { GuidD } from '../src/foundation/guid.ts';

/** The identifier that a text spells properly; undefined for any other text. Only identifiers become file names. */
export function readId(text: string): GuidD | undefined {
  const spelled = text.toLowerCase();
  const id = GuidD.from(spelled);
  return id === spelled && !GuidD.isEmpty(id) ? id : undefined;
}
