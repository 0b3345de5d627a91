import { BLOCKS } from '../noteText.ts';
import { MARK } from '../writing/joditEditor.ts';

/** A piece of a text node, and where it begins in the whole text. */
interface Piece {
  readonly node: Text;
  readonly offset: number;
  readonly start: number;
}

/** Stands for the end of a line or cell and for a picture. Nobody can type it, and it is no blank: what is found never spans it. */
const GAP = '\0';

/** The text that is seen, and the nodes that it comes from. */
function read(root: Element): { text: string; pieces: Piece[] } {
  const pieces: Piece[] = [];
  let text = '';
  let block: Element | null | undefined;
  const nodes = document.createTreeWalker(root, NodeFilter.SHOW_TEXT | NodeFilter.SHOW_ELEMENT);
  while (nodes.nextNode()) {
    const node = nodes.currentNode;
    if (!(node instanceof Text)) {
      if ((node as Element).matches(`${BLOCKS}, br, img`)) text += GAP;
      continue;
    }
    const around = node.parentElement?.closest(BLOCKS);
    // Words may follow a block without one of their own.
    if (around !== block) text += GAP;
    block = around;
    let offset = 0;
    for (const part of node.data.split(MARK)) {
      if (part) pieces.push({ node, offset, start: text.length });
      text += around?.matches('pre') ? part.replaceAll('\n', GAP) : part;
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
