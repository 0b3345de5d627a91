/**
 * Browsers copy nested lists as plain text without their levels, and links without their addresses. These functions restore both from
 * the copied HTML.
 */
import { isElement, nodesIn, type XmlElement } from '../../model/records/xml.ts';

const LIST = /^(ul|ol)$/i;
const SILENT = /^(style|script)$/i;
const PICTURE = /^img$/i;
/** Browsers copy addresses whole. */
const ADDRESS = /^(https?|ftp|mailto|tel):.+/i;

const lettersOf = (text: string | null) => (text ?? '').replace(/\s+/g, '');

/** Where a letter comes from. */
interface Origin {
  /** The level of its list item. */
  readonly level: number;
  /** The address of the link that it belongs to. */
  readonly link: string | undefined;
}

/** The origin of each character of the text except blanks; undefined if the HTML has other words. */
function originsOf(text: string, html: string): Origin[] | undefined {
  const origins: Origin[] = [];
  const letters = readLetters(new DOMParser().parseFromString(html, 'text/html').body, 0, undefined, origins);
  return letters === lettersOf(text) ? origins : undefined;
}

const linesOf = (text: string) => text.split(/\r\n|[\r\n]/);

/**
 * Indents each line of the text by a tab for each level of its list item in the HTML. Returns the text unchanged if it is
 * indented already, or if its words differ from those in the HTML.
 */
export function withListLevels(text: string, html: string): string {
  if (!/<li\b/i.test(html) || /^[ \t]+\S/m.test(text)) return text;
  const origins = originsOf(text, html);
  if (!origins) return text;
  let at = 0;
  // The smallest level so far counts as none, since the copied text may begin deep in a list.
  let highest = Number.POSITIVE_INFINITY;
  const lines = linesOf(text).map((line) => {
    const { length } = lettersOf(line);
    if (length === 0) return line;
    const level = origins[at]?.level ?? 0;
    at += length;
    highest = Math.min(highest, level);
    return '\t'.repeat(level - highest) + line;
  });
  return lines.join('\n');
}

/** For each line with words its link. Of several links, as in an article, none is taken. */
export function linksOfLines(text: string, html: string): (string | undefined)[] {
  const origins = /<a\b/i.test(html) && originsOf(text, html);
  if (!origins) return [];
  let at = 0;
  return linesOf(text).flatMap((line) => {
    const { length } = lettersOf(line);
    const links = new Set(origins.slice(at, at + length).flatMap(({ link }) => link ?? []));
    at += length;
    return length > 0 ? [links.size === 1 ? [...links][0] : undefined] : [];
  });
}

/** Returns all characters except blanks, which browsers change, and adds the origin of each to `origins`. */
function readLetters(parent: XmlElement, lists: number, link: string | undefined, origins: Origin[]): string {
  let letters = '';
  const add = (text: string | null) => {
    const own = lettersOf(text);
    const origin = { level: Math.max(0, lists - 1), link };
    for (const _ of own.split('')) origins.push(origin);
    letters += own;
  };
  for (const node of nodesIn(parent)) {
    if (!isElement(node)) {
      if (node.nodeType === Node.TEXT_NODE) add(node.nodeValue);
    } else if (PICTURE.test(node.nodeName)) {
      // Browsers copy its description as text.
      add(node.getAttribute('alt'));
    } else if (!SILENT.test(node.nodeName)) {
      const [address] = ADDRESS.exec(node.getAttribute('href') ?? '') ?? [];
      letters += readLetters(node, LIST.test(node.nodeName) ? lists + 1 : lists, address ?? link, origins);
    }
  }
  return letters;
}
