import { make } from '../../dom.ts';
import { type Editor, LOOKS, withoutMarks } from './borrowedEditor.ts';
import { type CursorPlace, rangeAt } from './rangeAt.ts';

/** What is selected, from where one began to where one got. */
export type Selected = readonly [CursorPlace, CursorPlace];

/** Nothing is left of it in a copy. */
export function isNothing(node: Node): boolean {
  const isLook = node instanceof Element && node.matches(LOOKS) && !node.querySelector('br, img');
  return (isLook || node instanceof Text) && withoutMarks(node.textContent ?? '') === '';
}

/** What stands before a child: the nodes that a copy has there, and then letters, which are one text with those that follow. */
function before(parent: Node, child: Node | null | undefined): { nodes: number; letters: number } {
  let [nodes, letters] = [0, 0];
  for (const node of parent.childNodes) {
    if (node === child) break;
    if (isNothing(node)) continue;
    if (node instanceof Text) letters += withoutMarks(node.data).length;
    else {
      nodes += letters > 0 ? 2 : 1;
      letters = 0;
    }
  }
  return { nodes, letters };
}

/** None where the cursor is elsewhere. */
export function placeIn(text: Node, container: Node, offset: number): CursorPlace | undefined {
  if (!text.contains(container)) return undefined;
  const isInWords = container instanceof Text;
  let node = isInWords ? (container.parentNode as Node) : container;
  const place = before(node, isInWords ? container : container.childNodes[offset]);
  if (isInWords) place.letters += withoutMarks(container.data.slice(0, offset)).length;
  let way = place.letters > 0 ? [place.nodes, place.letters] : [place.nodes];
  while (node !== text) {
    const parent = node.parentNode as Node;
    const { nodes, letters } = before(parent, node);
    if (isNothing(node)) way = letters > 0 ? [nodes, letters] : [nodes];
    else way.unshift(letters > 0 ? nodes + 1 : nodes);
    node = parent;
  }
  return way;
}

/** The words of each line, as places count lines. */
export const linesIn = (text: Node): string[] =>
  [...text.childNodes].filter((node) => !isNothing(node)).map((node) => withoutMarks(node.textContent ?? ''));

/**
 * Where the cursor stands once others have changed the lines: still in its own one, also where there are more or fewer above it.
 * None at the end of the last line, which may have grown.
 */
export function placeAmong(
  [line = 0, ...inside]: CursorPlace,
  before: readonly string[],
  now: readonly string[],
): CursorPlace | undefined {
  const isAtEnd = line >= before.length - 1 && (inside.at(-1) ?? 0) >= (before[line]?.length ?? 0);
  if (isAtEnd) return undefined;
  const isSameAbove = before.slice(0, line).every((words, index) => words === now[index]);
  return [isSameAbove ? line : Math.max(line + now.length - before.length, 0), ...inside];
}

export function selectedIn(text: Node): Selected | undefined {
  const { anchorNode, anchorOffset, focusNode, focusOffset } = getSelection() ?? {};
  const from = anchorNode && placeIn(text, anchorNode, anchorOffset ?? 0);
  const to = focusNode && placeIn(text, focusNode, focusOffset ?? 0);
  return from && to ? [from, to] : undefined;
}

/** Arrows with Shift also select the marks of the borrowed editor, and keys that delete would take away only these. */
export function leaveMarks(text: Node): void {
  const selection = getSelection();
  if (!selection?.focusNode || selection.isCollapsed || !text.contains(selection.focusNode)) return;
  const range = selection.getRangeAt(0);
  if (withoutMarks(String(range)) || ![...range.cloneContents().childNodes].every(isNothing)) return;
  selection.collapse(selection.focusNode, selection.focusOffset);
}

/** Browsers scroll only to what can be seen. */
function show(text: Node, place: CursorPlace): void {
  const mark = make('span', '', '|');
  rangeAt(text, place).insertNode(mark);
  mark.scrollIntoView({ block: 'nearest' });
  mark.remove();
  text.normalize();
}

/** Also scrolls there. */
export function select(text: Node, [from, to]: Selected): void {
  show(text, to);
  const [start, end] = [rangeAt(text, from), rangeAt(text, to)];
  getSelection()?.setBaseAndExtent(
    start.startContainer,
    start.startOffset,
    end.startContainer,
    end.startOffset,
  );
}

/** Marks the ends of what is selected. */
export const END = 'selection_end';

/** Changes elements around what is selected, which stays selected. */
export function aroundSelection({ editor: text, s }: Editor, change: () => void): void {
  const { range } = s;
  if (!text.contains(range.commonAncestorContainer)) {
    change();
    return;
  }
  const [start, end] = [make('span', END), make('span', END)];
  const isCursor = range.collapsed;
  const last = range.cloneRange();
  last.collapse(false);
  last.insertNode(end);
  range.insertNode(start);
  change();
  range.setStartAfter(start);
  range.setEndBefore(end);
  if (isCursor) range.collapse(true);
  start.remove();
  end.remove();
  s.selectRange(range);
}
