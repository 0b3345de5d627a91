import { MARK } from '../writing/joditEditor.ts';

/** A piece of a text node, and where it begins in the whole text. */
interface Piece {
  readonly node: Text;
  readonly offset: number;
  readonly start: number;
}

const BLOCKS = 'blockquote, br, div, h1, h2, h3, h4, h5, h6, li, p, pre, td, th';

/** The text that is seen, and the nodes that it comes from. Lines and cells end with a line break. */
function read(root: Element): { text: string; pieces: Piece[] } {
  const pieces: Piece[] = [];
  let text = '';
  const nodes = document.createTreeWalker(root, NodeFilter.SHOW_TEXT | NodeFilter.SHOW_ELEMENT);
  while (nodes.nextNode()) {
    const node = nodes.currentNode;
    if (!(node instanceof Text)) {
      if ((node as Element).matches(BLOCKS)) text += '\n';
      continue;
    }
    let offset = 0;
    for (const part of node.data.split(MARK)) {
      if (part) pieces.push({ node, offset, start: text.length });
      text += part;
      offset += part.length + 1;
    }
  }
  return { text, pieces };
}

const escaped = (words: string) => words.replace(/[.*+?^${}()|[\]\\/-]/g, '\\$&').replace(/\s+/g, '\\s+');

/** Finds these words in the visible text, whatever their format and letter case. */
export function findWords(root: Element, words: string): Range[] {
  if (!words.trim()) return [];
  const { text, pieces } = read(root);
  let at = 0;
  /** Matches come in order, so the search for a piece never goes back. */
  const pieceOf = (place: number) => {
    while ((pieces[at + 1]?.start ?? Number.POSITIVE_INFINITY) <= place) at++;
    return pieces[at] as Piece;
  };
  return [...text.matchAll(new RegExp(escaped(words), 'gi'))].map(({ 0: found, index }) => {
    const range = document.createRange();
    const first = pieceOf(index);
    range.setStart(first.node, first.offset + index - first.start);
    const end = index + found.length;
    const last = pieceOf(end - 1);
    range.setEnd(last.node, last.offset + end - last.start);
    return range;
  });
}
