/** Joins lines when people delete between them, or type over a selection. What joins a line gets the format of that line. */
import { make } from '../../dom.ts';
import {
  cellAround,
  deleteRange,
  holdOpen,
  isInLine,
  lineAround,
  removeEmpty,
  wordsBeside,
} from './deleteRange.ts';
import { isEmpty, LINES, typeAtCursor } from './insert.ts';
import { type NoteEditor, withoutMarks } from './joditEditor.ts';
import { BLOCKS } from './nesting.ts';

const REPLACING = /^(delete(Content|Word)\w+|insert(CompositionText|LineBreak|Paragraph|Text))$/;

/** With one of these inside, an item or a cell has several lines. */
const INNER_BLOCKS = 'h1, h2, h3, h4, h5, h6, hr, p, pre, table';

/** Deletes a selection of several lines. Browsers would leave the rest of the last line in its old size. */
function clearLines(editor: NoteEditor): boolean {
  const { range } = editor.s;
  const { commonAncestorContainer: common } = range;
  const around = common instanceof Element ? common : common.parentElement;
  const line = around?.closest(`${LINES}, pre, td, th`);
  const isOneLine = line && (line !== common || !line.querySelector(INNER_BLOCKS));
  if (range.collapsed || isOneLine) return false;
  editor.execCommand('delete');
  return true;
}

/** For Backspace at the beginning of a list: the first item loses its bullet, and becomes a line before the list. */
function removeBullet({ s }: NoteEditor, item: Element): void {
  const blocks = [...item.children].filter((child) => child.matches(BLOCKS));
  const line = make('p', '', ...[...item.childNodes].filter((node) => !blocks.includes(node as Element)));
  holdOpen(line);
  item.parentElement?.before(line, ...blocks);
  removeEmpty(item);
  s.setCursorIn(line, true);
}

/** Whether a node shows something. Blanks between two blocks don't. */
const isLeaf = (node: Node) =>
  node instanceof Text
    ? withoutMarks(node.data) !== '' && (node.data.trim() !== '' || isInLine(node))
    : /^(BR|HR|IMG)$/.test(node.nodeName);

/** The next node that shows something after the cursor, or before it if `isBack`, and outside these words. */
function partBeside(text: HTMLElement, cursor: Node, isBack: boolean, words?: Range): ChildNode | null {
  const parts = document.createTreeWalker(text, NodeFilter.SHOW_ALL, (node) =>
    isLeaf(node) && !words?.intersectsNode(node) ? NodeFilter.FILTER_ACCEPT : NodeFilter.FILTER_SKIP,
  );
  parts.currentNode = cursor;
  return (isBack ? parts.previousNode() : parts.nextNode()) as ChildNode | null;
}

/** Whether there is nothing to delete in these words. A break at the end only holds the line open. */
function hasNothingToDelete(words: Range, isBack: boolean): boolean {
  const content = words.cloneContents();
  return isEmpty(content) && content.querySelectorAll('br').length <= (isBack ? 0 : 1);
}

/** Whether a part must not join the cursor's line: cells stay apart, and Delete brings no quotation into a list. */
function isApart(cursor: Node, part: Node, isBack: boolean): boolean {
  if (cellAround(part) !== cellAround(cursor)) return true;
  const quotation = part.parentElement?.closest('blockquote');
  return !isBack && !!quotation && !quotation.contains(cursor) && !!cursor.parentElement?.closest('li');
}

/**
 * No line can join a cell. But an empty line beside a table is removed, and the cursor moves to the nearest cell: in the
 * direction of the key, or in the other one if the note ends there.
 */
function goIntoTable({ editor: text, s }: NoteEditor, line: Element, isBack: boolean): void {
  const place = document.createRange();
  place.selectNode(line);
  const part = partBeside(text, line, isBack, place) ?? partBeside(text, line, !isBack, place);
  const cell = part && cellAround(part);
  if (!cell || !isEmpty(line) || cell.closest('table')?.contains(line)) return;
  const isBelow = place.comparePoint(cell, 0) > 0;
  // Removes only one break: each further one is an empty line, too.
  line.querySelector('br')?.remove();
  removeEmpty(line);
  if (!line.isConnected) s.setCursorIn(cell, isBelow);
}

/** At the edge of a line, deletes a break or a ruler, or joins the next line. Elsewhere Jodit deletes a letter. */
function deleteAtLineEdge(editor: NoteEditor, isBack: boolean, cursor: Text): true | undefined {
  const { editor: text, s } = editor;
  const line = lineAround(text, cursor);
  const words = line && wordsBeside(line, cursor, isBack);
  const isEdge = !words || hasNothingToDelete(words, isBack);
  const part = partBeside(text, cursor, isBack, isEdge ? words : undefined);
  // In a line that holds only breaks, Jodit would delete all of them.
  if (!isEdge && part?.nodeName !== 'BR') return undefined;
  const isEnd = !part || isApart(cursor, part, isBack);
  const { range } = s;
  range.setStartBefore(cursor);
  range.collapse(true);
  // Jodit would remove its mark later, maybe with words that have joined it.
  cursor.remove();
  s.selectRange(range);
  if (!isEdge) part?.remove();
  else if (isBack && line?.matches('li:first-child')) removeBullet(editor, line);
  else if (isEnd) {
    if (line) goIntoTable(editor, line, isBack);
  } else if (part instanceof HTMLHRElement) part.remove();
  else {
    if (!isBack) range.setEndBefore(part);
    else if (part.nodeName === 'BR') range.setStartBefore(part);
    else range.setStartAfter(part);
    deleteRange(editor, range);
  }
  return true;
}

export function bindLineJoining(editor: NoteEditor): void {
  const { e, editor: text } = editor;
  e.on('backSpaceBeforeCases', (isBack: boolean, cursor: Text) => deleteAtLineEdge(editor, isBack, cursor));
  e.on('beforeCommand', (command: string) => {
    if (command !== 'delete') return undefined;
    if (!editor.s.range.collapsed) deleteRange(editor, editor.s.range);
    return false;
  });
  text.addEventListener('compositionstart', () => clearLines(editor), true);
  text.addEventListener('beforeinput', (event) => {
    const { inputType } = event;
    if (!REPLACING.test(inputType) || !clearLines(editor)) return;
    // Phone keyboards delete without a key event, and the browser would delete one more letter.
    if (inputType.startsWith('delete')) event.preventDefault();
    typeAtCursor(event);
  });
}
