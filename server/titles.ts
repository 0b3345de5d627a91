import { base64urlsafe } from '../src/foundation/codecs.ts';

/** The name that a new map carries until its title, which stands in the page's address, replaces it. */
export const DEFAULT_NAME = 'MyMap';

const TITLED = /\/Editor\/(?:Create|CreateFromTemplate\/[^/?#]*)\/([^/?#]+)/;

/** The title in the address of the page that creates a map. */
export function titleOfPage(pageAddress: string): string | undefined {
  const title = TITLED.exec(pageAddress)?.[1] ?? '';
  return cleanName(base64urlsafe.decode(title) ?? '') || undefined;
}

/** A name on one line and of a sensible length. */
export function cleanName(name: string): string {
  const line = name.replace(/[\p{Cc}\u2028\u2029]+/gu, ' ').trim();
  return [...line].slice(0, 200).join('');
}
