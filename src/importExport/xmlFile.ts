/** Reads and writes the XML files of outline and mind-map programs. */
import { type MapPoint, Point } from '../foundation/geometry/point.ts';
import { pushReversed } from '../model/live/walks.ts';
import { attributeText, escapeXml, parseXml, type XmlElement } from '../model/records/xml.ts';
import { validPlace } from './importedPlaces.ts';

export interface FileElement {
  readonly name: string;
  /** Undefined ones are left out. */
  readonly attributes?: Readonly<Record<string, string | undefined>>;
  readonly text?: string;
  /** XML, which is written without escaping. */
  readonly markup?: string;
  readonly children?: readonly FileElement[];
}

/** Characters that XML forbids. `\p{Cs}` are halves of surrogate pairs. */
const FORBIDDEN = /(?![\t\n\r\x7F-\x9F])\p{Cc}|\p{Cs}|[\uFFFE\uFFFF]/gu;

/**
 * Some programs write what no XML parser takes: a bare "&", a space by its name in HTML, control characters, and emoji
 * as references to their two halves.
 */
function mend(text: string): string {
  return text
    .replaceAll('&nbsp;', '&#160;')
    .replace(/&(?!(?:amp|lt|gt|quot|apos|#\d+|#x[\da-f]+);)/gi, '&amp;')
    .replace(/&#(?:x([\da-f]+)|(\d+));/gi, (reference, hexadecimal?: string, decimal?: string) => {
      const code = hexadecimal ? Number.parseInt(hexadecimal, 16) : Number(decimal);
      const staysEscaped = code >= 0x20 && code < 0x80;
      return staysEscaped || code > 0xffff || '\t\n\r'.includes(String.fromCharCode(code))
        ? reference
        : String.fromCharCode(code);
    })
    .replace(FORBIDDEN, '');
}

/** Returns the root element of a file. Throws when the file is no XML or has another root. */
export function readRoot(text: string, name: string): XmlElement {
  const root = parseXml(text) ?? parseXml(mend(text));
  if (root?.nodeName !== name) throw new Error(`The file is no XML document with the root "${name}"`);
  return root;
}

/** The place in the attribute `position`, if it is a valid one. */
export const positionOf = (element: XmlElement | undefined): MapPoint | undefined =>
  validPlace(Point.parseOptional(element?.getAttribute('position')));

export function serializeXml(root: FileElement): string {
  const lines: string[] = [];
  // Elements, and end tags to write after the children. A loop, since recursion could overflow the stack in deep maps.
  const waiting: (FileElement | string)[] = [root];
  for (let next = waiting.pop(); next !== undefined; next = waiting.pop()) {
    if (typeof next === 'string') {
      lines.push(next);
      continue;
    }
    const { name, text, markup, children = [] } = next;
    const [start, end] = [`<${name}${attributesOf(next)}>`, `</${name}>`];
    if (text) {
      lines.push(start + escapeXml(text) + end);
      continue;
    }
    lines.push(start);
    if (markup) lines.push(markup);
    waiting.push(end);
    pushReversed(waiting, singlesFirst(children));
  }
  return lines.map((line) => `${line}\r\n`).join('');
}

/** Each attribute has a blank before and after it. */
function attributesOf({ attributes = {} }: FileElement): string {
  const given = Object.entries(attributes).filter(([, value]) => value !== undefined);
  return given.map(([name, value = '']) => `${attributeText(name, value)} `).join('');
}

/** Elements that occur once stand before those that occur several times. */
function singlesFirst(children: readonly FileElement[]): FileElement[] {
  const groups = new Map<string, FileElement[]>();
  for (const child of children) {
    const group = groups.get(child.name);
    if (group) group.push(child);
    else groups.set(child.name, [child]);
  }
  return [...groups.values()].sort((a, b) => Number(a.length > 1) - Number(b.length > 1)).flat();
}
