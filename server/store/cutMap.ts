/** What can still be had from the file of a map that was cut, or has zeros in it. */
import { Refusal } from '../refusal.ts';
import { readOrNothing } from './files.ts';
import { headIn } from './mapLines.ts';
import { type MapText, readMapText } from './mapText.ts';

/** How deep the items of the record's lists are nested, such as the topics. Whatever is deeper is a part of one item. */
const LISTS = 2;

/** Returns the JSON up to the last complete item, with all brackets closed. */
export function closeTruncated(text: string): string {
  const open: string[] = [];
  let whole = { end: 0, open: '' };
  let isText = false;
  for (let at = 0; at < text.length; at++) {
    const sign = text.charAt(at);
    if (sign < ' ') break;
    if (isText) {
      if (sign === '\\') at++;
      else isText = sign !== '"';
      continue;
    }
    if (sign === '"') isText = true;
    else if (sign === '{') open.push('}');
    else if (sign === '[') open.push(']');
    else if (sign === '}' || sign === ']') open.pop();
    else if (sign !== ',') continue;
    if (isText || open.length > LISTS) continue;
    whole = { end: sign === ',' ? at : at + 1, open: open.toReversed().join('') };
  }
  return text.slice(0, whole.end) + whole.open;
}

export async function readTruncatedMap(path: string): Promise<MapText | undefined> {
  const text = (await readOrNothing(path))?.toString() ?? '';
  const end = text.indexOf('\n');
  try {
    const map = readMapText(closeTruncated(text.slice(end + 1)));
    return { ...map, key: headIn(text.slice(0, end))?.key, isCut: true };
  } catch (error) {
    if (error instanceof Refusal) return undefined;
    throw error;
  }
}
