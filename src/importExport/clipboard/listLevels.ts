/**
 * Browsers copy nested lists as plain text without their levels, and links without their addresses. These functions restore both from
 * the copied HTML.
 */
import { isElement, nodesIn, type XmlElement } from '../../model/records/xml.ts';
import { withoutMark } from '../outlines/listMarks.ts';

const LIST = /^(ul|ol)$/i;
/** Elements that begin and end with a new line. */
const LINE = /^(br|dd|div|dt|h[1-6]|li|ol|p|table|tr|ul)$/i;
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

/** The words of the HTML, without blanks, which browsers change. */
class CopiedWords {
  #letters = '';
  /** One for each letter. */
  readonly #origins: Origin[] = [];
  /** Where lines and texts begin, by their letters; the first place comes last. */
  readonly #starts = new Map<string, number[]>();
  #line = '';

  constructor(html: string) {
    this.#read(new DOMParser().parseFromString(html, 'text/html').body, 0, undefined);
    this.#endLine();
    for (const starts of this.#starts.values()) starts.reverse();
  }

  #read(parent: XmlElement, lists: number, link: string | undefined): void {
    const origin = { level: Math.max(0, lists - 1), link };
    for (const node of nodesIn(parent)) {
      if (!isElement(node)) {
        if (node.nodeType === Node.TEXT_NODE) this.#add(node.nodeValue, origin);
      } else if (PICTURE.test(node.nodeName)) {
        // Some browsers copy its description as text.
        this.#add(node.getAttribute('alt'), origin);
      } else if (!SILENT.test(node.nodeName)) {
        const [address] = ADDRESS.exec(node.getAttribute('href') ?? '') ?? [];
        const isLine = LINE.test(node.nodeName);
        if (isLine) this.#endLine();
        this.#read(node, LIST.test(node.nodeName) ? lists + 1 : lists, address ?? link);
        if (isLine) this.#endLine();
      }
    }
  }

  #add(text: string | null, origin: Origin): void {
    const letters = lettersOf(text);
    this.#letters += letters;
    this.#line += letters;
    for (const _ of letters.split('')) this.#origins.push(origin);
    this.#noteStart(letters);
  }

  #endLine(): void {
    this.#noteStart(this.#line);
    this.#line = '';
  }

  /** Takes the letters that were read last. */
  #noteStart(letters: string): void {
    const start = this.#letters.length - letters.length;
    const starts = this.#starts.get(letters);
    if (!starts) this.#starts.set(letters, [start]);
    else if (starts.at(-1) !== start) starts.push(start);
  }

  /** For each line the origins of its letters; none if the HTML doesn't have this line, as when a program adds an address to a name. */
  originsOf(lines: readonly string[]): Origin[][] {
    let at = 0;
    return lines.map((line) => {
      // Many programs copy bullets and numbers only as text.
      for (const letters of [line, withoutMark(line)].map(lettersOf)) {
        const start = this.#find(letters, at);
        if (start === undefined) continue;
        at = start + letters.length;
        return this.#origins.slice(start, at);
      }
      return [];
    });
  }

  /** Where the letters are: `at` that place, or else at the next line or text that has them. */
  #find(letters: string, at: number): number | undefined {
    if (this.#letters.startsWith(letters, at)) return at;
    const starts = this.#starts.get(letters);
    // The last place stays, in case that an earlier line was found too far down.
    while (starts && starts.length > 1 && (starts.at(-1) ?? 0) < at) starts.pop();
    return starts?.at(-1);
  }
}

const linesOf = (text: string) => text.split(/\r\n|[\r\n]/);

/** Indents each line of the text by a tab for each level of its list item in the HTML, unless the text is indented already. */
export function withListLevels(text: string, html: string): string {
  if (!/<li\b/i.test(html) || /^[ \t]+\S/m.test(text)) return text;
  const lines = linesOf(text);
  const origins = new CopiedWords(html).originsOf(lines);
  // The smallest level so far counts as none, since the copied text may begin deep in a list.
  let highest = Number.POSITIVE_INFINITY;
  let depth = 0;
  const indented = lines.map((line, index) => {
    if (!line.trim()) return line;
    const level = origins[index]?.[0]?.level;
    // A line that isn't in the HTML stands beside the one before it.
    if (level !== undefined) {
      highest = Math.min(highest, level);
      depth = level - highest;
    }
    return '\t'.repeat(depth) + line;
  });
  return indented.join('\n');
}

/** For each line with words its link. Of several links, as in an article, none is taken. */
export function linksOfLines(text: string, html: string): (string | undefined)[] {
  if (!/<a\b/i.test(html)) return [];
  const lines = linesOf(text).filter((line) => withoutMark(line).trim());
  return new CopiedWords(html).originsOf(lines).map((origins) => {
    const links = new Set(origins.flatMap(({ link }) => link ?? []));
    return links.size === 1 ? [...links][0] : undefined;
  });
}
