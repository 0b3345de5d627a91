/** What a chosen file is, by its name and its first letters. */
import { isNativeFile } from './fileNames.ts';

/** With these letters every zip begins, and so does a native file, whatever it is called. */
const ZIP = 'PK\x03\x04';

// biome-ignore lint/suspicious/noControlCharactersInRegex: no text has them, but every picture, archive and program
const NO_TEXT = /[\0-\x08\x0E-\x1A\x1C-\x1F]/;

/** "map" is a native file; the others are known by the word of their importer. Nothing for what no map can be made of. */
export function kindOf(name: string, start: string): 'map' | 'free' | 'opml' | 'mind' | 'txt' | undefined {
  if (isNativeFile(name) || start.startsWith(ZIP)) return 'map';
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
