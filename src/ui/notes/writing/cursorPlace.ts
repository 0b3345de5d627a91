import { make } from '../../dom.ts';
import { INLINE_FORMATS, type NoteEditor, withoutMarks } from './joditEditor.ts';
import { type CursorPlace, rangeAt } from './rangeAt.ts';

/** Where the selection began, and where it has got to. */
export type SelectedRange = readonly [CursorPlace, CursorPlace];

/** Whether a node shows nothing, so that a copy of the text doesn't have it. */
export function isInvisible(node: Node): boolean {
  const isFormat = node instanceof Element && node.matches(INLINE_FORMATS) && !node.querySelector('br, img');
  return (isFormat || node instanceof Text) && withoutMarks(node.textContent ?? '') === '';
}

/**
 * Counts what a copy of the parent has before a child: the nodes, and the letters after the last of them. These letters and the
 * child's own text are a single node in the copy.
 */
function countBefore(parent: Node, child: Node | null | undefined): { nodes: number; letters: number } {
  let [nodes, letters] = [0, 0];
  for (const node of parent.childNodes) {
    if (node === child) break;
    if (isInvisible(node)) continue;
    if (node instanceof Text) letters += withoutMarks(node.data).length;
    else {
      nodes += letters > 0 ? 2 : 1;
      letters = 0;
    }
  }
  return { nodes, letters };
}

/** Converts a place in the DOM, as ranges have it, into one that is also valid in a copy. Undefined if it is outside the text. */
export function placeIn(text: Node, container: Node, offset: number): CursorPlace | undefined {
  if (!text.contains(container)) return undefined;
  const isInWords = container instanceof Text;
  let node = isInWords ? (container.parentNode as Node) : container;
  const place = countBefore(node, isInWords ? container : container.childNodes[offset]);
  if (isInWords) place.letters += withoutMarks(container.data.slice(0, offset)).length;
  let path = place.letters > 0 ? [place.nodes, place.letters] : [place.nodes];
  while (node !== text) {
    const parent = node.parentNode as Node;
    const { nodes, letters } = countBefore(parent, node);
    if (isInvisible(node)) path = letters > 0 ? [nodes, letters] : [nodes];
    else path.unshift(letters > 0 ? nodes + 1 : nodes);
    node = parent;
  }
  return path;
}

/** The words of each line, by the index that a `CursorPlace` uses. */
export const linesIn = (text: Node): string[] =>
  [...text.childNodes]
    .filter((node) => !isInvisible(node))
    .map((node) => withoutMarks(node.textContent ?? ''));

/**
 * Where the cursor belongs after others have changed the text: still in its own line, also if there are more or fewer above it.
 * Undefined at the end of the last line, which may have grown.
 */
export function placeAfterChange(
  [line = 0, ...inside]: CursorPlace,
  before: readonly string[],
  now: readonly string[],
): CursorPlace | undefined {
  const isAtEnd = line >= before.length - 1 && (inside.at(-1) ?? 0) >= (before[line]?.length ?? 0);
  if (isAtEnd) return undefined;
  const isSameAbove = before.slice(0, line).every((words, index) => words === now[index]);
  return [isSameAbove ? line : Math.max(line + now.length - before.length, 0), ...inside];
}

export function selectedIn(text: Node): SelectedRange | undefined {
  const { anchorNode, anchorOffset, focusNode, focusOffset } = getSelection() ?? {};
  const from = anchorNode && placeIn(text, anchorNode, anchorOffset ?? 0);
  const to = focusNode && placeIn(text, focusNode, focusOffset ?? 0);
  return from && to ? [from, to] : undefined;
}

/** Shift and arrows may select only Jodit's invisible marks. A key would then delete nothing else, so this unselects them. */
export function unselectMarks(text: Node): void {
  const selection = getSelection();
  if (!selection?.focusNode || selection.isCollapsed || !text.contains(selection.focusNode)) return;
  const range = selection.getRangeAt(0);
  if (withoutMarks(String(range)) || ![...range.cloneContents().childNodes].every(isInvisible)) return;
  selection.collapse(selection.focusNode, selection.focusOffset);
}

/** Scrolls to a place. Needs a letter there for a moment, since browsers scroll only to what can be seen. */
function scrollToPlace(text: Node, place: CursorPlace): void {
  const mark = make('span', '', '|');
  rangeAt(text, place).insertNode(mark);
  mark.scrollIntoView({ block: 'nearest' });
  mark.remove();
  text.normalize();
}

/** Selects a part of the text, and scrolls there. */
export function select(text: Node, [from, to]: SelectedRange): void {
  scrollToPlace(text, to);
  const [start, end] = [rangeAt(text, from), rangeAt(text, to)];
  getSelection()?.setBaseAndExtent(
    start.startContainer,
    start.startOffset,
    end.startContainer,
    end.startOffset,
  );
}

/** The class of elements that mark the ends of the selection for a moment. */
export const SELECTION_MARK = 'selection_end';

/** Changes elements around the selection, and then selects the same text again. */
export function keepSelectionWhile({ editor: text, s }: NoteEditor, change: () => void): void {
  const { range } = s;
  if (!text.contains(range.commonAncestorContainer)) {
    change();
    return;
  }
  const [start, end] = [make('span', SELECTION_MARK), make('span', SELECTION_MARK)];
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
