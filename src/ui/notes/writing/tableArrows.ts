/** Arrows and Tab in tables, and the way out of a table or code block. Scrolls to where they lead. */
import { isComposing } from '../../../foundation/browser/composing.ts';
import { make } from '../../dom.ts';
import { selectedCells } from './cells.ts';
import { elementAt, type NoteEditor, withoutMarks } from './joditEditor.ts';

const CELL = 'td, th';

/** Whether the cell has another line above or below that of the cursor, also if it is the same text that was wrapped. */
function hasLine({ s }: NoteEditor, cell: Element, isDown: boolean): boolean {
  const [cursor] = s.range.getClientRects();
  if (!cursor) return false;
  const content = document.createRange();
  content.selectNodeContents(cell);
  return [...content.getClientRects()].some(({ top, height }) => {
    const middle = top + height / 2;
    return isDown ? middle > cursor.bottom : middle < cursor.top;
  });
}

function addLine({ s }: NoteEditor, block: Element, isBelow: boolean): void {
  const line = make('p', '', make('br'));
  block[isBelow ? 'after' : 'before'](line);
  s.setCursorIn(line);
}

/**
 * Moves the cursor to the first or last cell, from where the arrow leads out of the table. Firefox has no place for the cursor
 * between a table and the edge of the note, so a line is added there.
 */
function leaveTable(editor: NoteEditor, isDown: boolean): void {
  const { editor: text, s } = editor;
  const table = elementAt(editor, 'table');
  const cells = table?.querySelectorAll<HTMLElement>(CELL);
  const edge = cells?.[isDown ? cells.length - 1 : 0];
  if (!table || !edge) return;
  s.setCursorIn(edge, !isDown);
  if (table !== (isDown ? text.lastElementChild : text.firstElementChild)) return;
  // By then, the browser has moved the cursor if it can.
  setTimeout(() => {
    if (elementAt(editor, 'table') === table) addLine(editor, table, isDown);
  });
}

/** Adds a line for a click below a table at the end of the note. Browsers would go to the last cell, or above the table. */
function leaveByClick(editor: NoteEditor, { target, clientY }: MouseEvent): void {
  const { editor: text, s } = editor;
  const table = text.lastElementChild;
  if (target !== text || !table?.matches('table')) return;
  // The mouse may have selected something, and be released here.
  if (!s.range.collapsed || selectedCells(editor).length > 0) return;
  if (clientY > table.getBoundingClientRect().bottom) addLine(editor, table, true);
}

/** Adds a line below a code block at the end of the note: there is nothing else to which the arrow could lead. */
function leaveCode(editor: NoteEditor): void {
  const { editor: text, s } = editor;
  const code = elementAt(editor, 'pre');
  if (!code || code !== text.lastElementChild || hasLine(editor, code, true)) return;
  const rest = s.range.cloneRange();
  rest.setEnd(code, code.childNodes.length);
  // A break at the very end only holds the last line open.
  const html = withoutMarks(make('div', '', rest.cloneContents()).innerHTML);
  if (/(<br>|\n)./s.test(html)) return;
  addLine(editor, code, true);
}

/** Scrolls to the next cell, since Jodit only moves the cursor there. */
function showNextCell(editor: NoteEditor): void {
  const cell = elementAt(editor, CELL);
  if (!cell) return;
  requestAnimationFrame(() => {
    const next = elementAt(editor, CELL);
    if (next !== cell) next?.scrollIntoView({ block: 'nearest' });
  });
}

export function bindArrows(editor: NoteEditor): void {
  const { editor: text } = editor;
  const isUpOrDown = (event: KeyboardEvent) => {
    const { key, altKey, ctrlKey, metaKey } = event;
    return /^Arrow(Up|Down)$/.test(key) && !altKey && !ctrlKey && !metaKey && !isComposing(event);
  };
  // Jodit would go to another row from any line of a cell. With Shift it would do so, too, and select nothing.
  const keepFromJodit = (event: KeyboardEvent) => {
    const { key, shiftKey } = event;
    const cell = elementAt(editor, CELL);
    if (!cell || !key.startsWith('Arrow')) return;
    const isInCell = isUpOrDown(event) && hasLine(editor, cell, key === 'ArrowDown');
    if (shiftKey || isInCell) event.stopImmediatePropagation();
  };
  text.addEventListener('keydown', keepFromJodit, true);
  text.addEventListener('keydown', ({ key }) => /^(Arrow|Tab)/.test(key) && showNextCell(editor), true);
  // Added after Jodit's own listener, so it gets the key only where there is no other row. Browsers would first go through the
  // other cells of the row.
  text.addEventListener('keydown', (event) => {
    if (!isUpOrDown(event)) return;
    leaveTable(editor, event.key === 'ArrowDown');
    if (event.key === 'ArrowDown' && !event.shiftKey) leaveCode(editor);
  });
  text.addEventListener('click', (event) => leaveByClick(editor, event));
}
