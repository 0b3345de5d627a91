/** Makes room for text where the cursor can go but no text can be: beside a table, between its cells, and in empty lines. */
import { make } from '../../dom.ts';
import { isInvisible } from './cursorPlace.ts';
import { holdOpen } from './deleteRange.ts';
import { LINES, typeAtCursor } from './insert.ts';
import { elementAt, type NoteEditor } from './joditEditor.ts';
import { BLOCKS } from './nesting.ts';

/** Moves the cursor from between the cells of a table into the cell before it. */
function enterCell(editor: NoteEditor): void {
  const { range } = editor.s;
  const around = range.collapsed && elementAt(editor, 'table, td, th');
  if (!(around instanceof HTMLTableElement)) return;
  const cells = [...around.querySelectorAll('td, th')];
  const before = cells.findLast((cell) => range.comparePoint(cell, 0) < 0);
  const cell = before ?? cells[0];
  if (cell) editor.s.setCursorIn(cell, !before);
}

/** Enter leaves some empty lines in which the cursor has no place. A break gives it one. */
function holdCursorLineOpen(editor: NoteEditor): void {
  const line = elementAt(editor, `pre, td, th, ${LINES}`);
  if (line) holdOpen(line);
}

/** For a new line above an inner list or a table, adds a second break: the first one only ends the line before. */
function holdNewLineOpen({ s: { range } }: NoteEditor): void {
  const { startContainer: line, startOffset: at } = range;
  let [before, next] = [line.childNodes[at - 1], line.childNodes[at]] as (Node | null | undefined)[];
  while (before && isInvisible(before)) before = before.previousSibling;
  while (next && isInvisible(next)) next = next.nextSibling;
  if (before?.nodeName === 'BR' && next instanceof Element && next.matches(BLOCKS)) next.before(make('br'));
}

/** Beside a ruler or a table, words need a new paragraph. Otherwise input methods would write them elsewhere, or twice. */
function enterParagraph({ editor: text, s }: NoteEditor, event: Event): void {
  const { range } = s;
  const { startContainer, startOffset: at } = range;
  const beside = [text.childNodes[at - 1], text.childNodes[at]].filter((node) => node !== undefined);
  const isApart = beside.length > 0 && beside.every(({ nodeName }) => /^(HR|TABLE)$/.test(nodeName));
  if (!range.collapsed || startContainer !== text || !isApart) return;
  const line = make('p', '', make('br'));
  range.insertNode(line);
  s.setCursorIn(line);
  typeAtCursor(event);
}

export function givePlaceToWords(editor: NoteEditor): void {
  const { e, editor: text } = editor;
  const enter = () => enterCell(editor);
  e.on('afterCommand', enter);
  e.on('afterEnter', () => holdCursorLineOpen(editor));
  // What undo brings back stays as it was: a change would be a step, and the next undo would take back only that.
  e.on('afterCommand', (command: string) => /^(un|re)do$/.test(command) || holdCursorLineOpen(editor));
  e.on('afterEnter', () => holdNewLineOpen(editor));
  for (const type of ['keydown', 'beforeinput', 'paste']) text.addEventListener(type, enter, true);
  for (const type of ['compositionstart', 'beforeinput', 'paste']) {
    const isDeleting = (event: Event) => event instanceof InputEvent && event.inputType.startsWith('delete');
    text.addEventListener(type, (event) => isDeleting(event) || enterParagraph(editor, event), true);
  }
}
