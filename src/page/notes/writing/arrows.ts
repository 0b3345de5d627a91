/** Arrows in tables. */
import { isComposing } from '../../../foundation/composing.ts';
import { type Editor, elementAt } from './borrowedEditor.ts';

type Way = 'backward' | 'forward';

const WAYS: Readonly<Record<string, Way>> = { ArrowUp: 'backward', ArrowDown: 'forward' };

const CELL = 'td, th';

const goLine = (way: Way) => getSelection()?.modify('move', way, 'line');

/** To the next line of the cell that the cursor is in. Answers whether there is one. */
function goInCell(editor: Editor, way: Way): boolean {
  const cell = elementAt(editor, CELL);
  if (!cell) return false;
  const { s } = editor;
  const place = s.range.cloneRange();
  goLine(way);
  if (elementAt(editor, CELL) === cell) return true;
  s.selectRange(place);
  return false;
}

/** From the first row or the last one. Answers whether the cursor was in a table. */
function leaveTable(editor: Editor, way: Way): boolean {
  const cells = elementAt(editor, 'table')?.querySelectorAll<HTMLElement>(CELL);
  const edge = cells?.[way === 'forward' ? cells.length - 1 : 0];
  if (!edge) return false;
  editor.s.setCursorIn(edge, way === 'backward');
  goLine(way);
  return true;
}

export function bindArrows(editor: Editor): void {
  const { editor: text } = editor;
  const wayOf = (event: KeyboardEvent) => {
    const { key, altKey, ctrlKey, metaKey, shiftKey } = event;
    return altKey || ctrlKey || metaKey || shiftKey || isComposing(event) ? undefined : WAYS[key];
  };
  // The borrowed editor would go to another row from any line of a cell, and with Shift as well, selecting nothing.
  const goFirst = (event: KeyboardEvent) => {
    const way = wayOf(event);
    const isDone = way !== undefined && goInCell(editor, way);
    if (isDone) event.preventDefault();
    const isSelecting = event.shiftKey && event.key.startsWith('Arrow') && elementAt(editor, CELL);
    if (isDone || isSelecting) event.stopImmediatePropagation();
  };
  text.addEventListener('keydown', goFirst, true);
  // Added after the borrowed editor's own, this listener gets the key where there is no other row. Browsers would go through the
  // other cells of this one.
  text.addEventListener('keydown', (event) => {
    const way = wayOf(event);
    if (way && leaveTable(editor, way)) event.preventDefault();
  });
}
