/** The name that a new map carries until its title, which stands in the page's address, replaces it. */
export const DEFAULT_NAME = 'MyMap';

const TITLED = /\/Editor\/(?:Create|CreateFromTemplate\/[^/?#]*)\/([^/?#]+)/;

/** A title as the editor's page addresses carry it: Base64 without the letters that mean something in an address. */
export function titleToAddress(title: string): string {
  return Buffer.from(title, 'utf8')
    .toString('base64')
    .replace(/[+/=]/g, (letter) => (letter === '+' ? '-' : letter === '/' ? '!' : '_'));
}

export function titleFromAddress(text: string): string {
  const base64 = text.replace(/[-!_]/g, (letter) => (letter === '-' ? '+' : letter === '!' ? '/' : '='));
  return cleanName(Buffer.from(base64, 'base64').toString('utf8'));
}

/** The title in the address of the page that creates a map. */
export function titleOfPage(pageAddress: string): string | undefined {
  const title = TITLED.exec(pageAddress)?.[1];
  return (title && titleFromAddress(decodeURIComponent(title))) || undefined;
}

/** A name on one line and of a sensible length. */
export function cleanName(name: string): string {
  const line = name.replace(/[\p{Cc}\u2028\u2029]+/gu, ' ').trim();
  return [...line].slice(0, 200).join('');
}
