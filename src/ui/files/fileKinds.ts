/** What a chosen file is, by its name and its first letters. */
import { hasEnding, IMPORTED } from '../../importExport/formatTable.ts';
import { isNativeFile } from './fileNames.ts';

/** Native files are zip files, which all begin like this, whatever their names. */
const ZIP = 'PK\x03\x04';

// biome-ignore lint/suspicious/noControlCharactersInRegex: no text has them, but every picture, archive and program
const NO_TEXT = /[\0-\x08\x0E-\x1A\x1C-\x1F]/;

/** Pages that the editor exports have this attribute in their first element. */
const EXPORTED = /^\s*<!doctype html>\s*<html [^>]*data-mode=/i;

/**
 * Returns "map" for a native file or the file of a stored map, "page" for an exported page, and otherwise the type of the
 * format; undefined if no map can be made of the file.
 */
export function kindOf(name: string, start: string): string | undefined {
  if (isNativeFile(name) || /\.jsonl$/i.test(name) || start.startsWith(ZIP)) return 'map';
  if (EXPORTED.test(start)) return 'page';
  if (NO_TEXT.test(start)) return undefined;
  const text = start.trimStart();
  const isXml = text.startsWith('<');
  // Comments and declarations may stand before the first element.
  const content = isXml ? text.replace(/<!--.*?-->/gs, '').replace(/^.*?(?=<\w)/s, '') : text;
  const format = IMPORTED.find((each) => each.begins?.test(content) ?? hasEnding(name, each));
  return format?.type ?? (isXml ? undefined : 'txt');
}
