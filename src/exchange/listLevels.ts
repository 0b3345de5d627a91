/** Browsers copy the lines of a nested list as if it had one level. The HTML beside them still tells which they have. */
import { isElement, nodesIn, type XmlElement } from '../model/records/xml.ts';

const LIST = /^(ul|ol)$/i;
const SILENT = /^(style|script)$/i;

const lettersOf = (text: string | null) => (text ?? '').replace(/\s+/g, '');

/**
 * Puts a tab before a line for every list around its own one. A text that has levels, or other words than the HTML, stays as
 * it is.
 */
export function withListLevels(text: string, html: string): string {
  if (!/<li\b/i.test(html) || /^[ \t]+\S/m.test(text)) return text;
  const levels: number[] = [];
  const letters = readLetters(new DOMParser().parseFromString(html, 'text/html').body, 0, levels);
  if (letters !== lettersOf(text)) return text;
  let at = 0;
  // Whoever copies from the middle of a list begins deep in it.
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

/** Gives all letters without blanks, which browsers set as they like, and notes for each the lists around its own one. */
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
