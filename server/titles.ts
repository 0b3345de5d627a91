import { base64urlsafe } from '../src/foundation/texts/codecs.ts';
import { readId } from './ids.ts';

/** The name that a new map carries until its title, which stands in the page's address, replaces it. */
export const DEFAULT_NAME = 'MyMap';

const TITLED = /^\/Editor\/(?:Create|CreateFromTemplate\/[^/]*)\/([^/]+)/;

/** What the address of the page that creates a map tells of it: its title, and the key that it is to have. */
export function readPageAddress(address = ''): { title?: string; key?: string } {
  if (!URL.canParse(address)) return {};
  const { pathname, searchParams } = new URL(address);
  const title = cleanName(base64urlsafe.decode(TITLED.exec(pathname)?.[1] ?? '') ?? '');
  const key = readId(searchParams.get('map') ?? '');
  return { ...(title && { title }), ...(key && { key }) };
}

/** Puts a name on one line, limits its length, and removes halves of characters, which no address can hold. */
export function cleanName(name: string, most = 200): string {
  const line = name.replace(/[\p{Cc}\p{Cs}\u2028\u2029]+/gu, ' ').trim();
  return [...line].slice(0, most).join('').trim();
}
