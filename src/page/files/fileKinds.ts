/** What a chosen file is, by its name and its first letters. */
import { isNativeFile } from './fileNames.ts';

/** With these letters every zip begins, and so does a native file, whatever it is called. */
const ZIP = 'PK\x03\x04';

// biome-ignore lint/suspicious/noControlCharactersInRegex: no text has them, but every picture, archive and program
const NO_TEXT = /[\0-\x08\x0E-\x1A\x1C-\x1F]/;

/** Every page that the editor exports says so in its first element. */
const EXPORTED = /^\s*<!doctype html>\s*<html [^>]*data-mode=/i;

/**
 * "map" is a native file, or that of a stored map; the others are known by the word of their importer, "page" for a map that
 * was exported as one. Nothing for what no map can be made of.
 */
export function kindOf(
  name: string,
  start: string,
): 'map' | 'page' | 'free' | 'opml' | 'mind' | 'txt' | undefined {
  if (isNativeFile(name) || /\.jsonl$/i.test(name) || start.startsWith(ZIP)) return 'map';
  if (EXPORTED.test(start)) return 'page';
  if (NO_TEXT.test(start)) return undefined;
  if (/\.txt$/i.test(name)) return 'txt';
  const text = start.trimStart();
  if (text.startsWith('{')) return 'mind';
  if (!text.startsWith('<')) return 'txt';
  // Web pages have maps, too.
  const [, element] = /<(map|opml|html)[\s/>]/i.exec(text) ?? [];
  if (element === 'map') return 'free';
  return element === 'opml' ? 'opml' : undefined;
}
