/** Browsers copy nested lists as plain text without their levels. These functions restore the levels from the copied HTML. */
import { isElement, nodesIn, type XmlElement } from '../../model/records/xml.ts';

const LIST = /^(ul|ol)$/i;
const SILENT = /^(style|script)$/i;

const lettersOf = (text: string | null) => (text ?? '').replace(/\s+/g, '');

/**
 * Indents each line of the text by a tab for each level of its list item in the HTML. Returns the text unchanged if it is
 * indented already, or if its words differ from those in the HTML.
 */
export function withListLevels(text: string, html: string): string {
  if (!/<li\b/i.test(html) || /^[ \t]+\S/m.test(text)) return text;
  const levels: number[] = [];
  const letters = readLetters(new DOMParser().parseFromString(html, 'text/html').body, 0, levels);
  if (letters !== lettersOf(text)) return text;
  let at = 0;
  // The smallest level so far counts as none, since the copied text may begin deep in a list.
  let highest = Number.POSITIVE_INFINITY;
  const lines = text.split(/\r\n|[\r\n]/).map((line) => {
    const { length } = lettersOf(line);
    if (length === 0) return line;
    const level = levels[at] ?? 0;
    at += length;
    highest = Math.min(highest, level);
    return '\t'.repeat(level - highest) + line;
  });
  return lines.join('\n');
}

/** Returns all characters except blanks, which browsers change, and adds the list level of each character to `levels`. */
function readLetters(parent: XmlElement, lists: number, levels: number[]): string {
  let letters = '';
  for (const node of nodesIn(parent)) {
    if (!isElement(node)) {
      const own = node.nodeType === Node.TEXT_NODE ? lettersOf(node.nodeValue) : '';
      for (const _ of own.split('')) levels.push(Math.max(0, lists - 1));
      letters += own;
    } else if (!SILENT.test(node.nodeName)) {
      letters += readLetters(node, LIST.test(node.nodeName) ? lists + 1 : lists, levels);
    }
  }
  return letters;
}
