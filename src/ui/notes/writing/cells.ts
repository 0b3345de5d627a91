/** Cells of tables that are selected, copied and pasted as in spreadsheets. */
import { make } from '../../dom.ts';
import type { NoteEditor } from './joditEditor.ts';

/** Cells that were selected one by one, or by dragging over them. */
export const selectedCells = (editor: NoteEditor) =>
  editor.getInstance('Table', editor.o).getAllSelectedCells();

export function selectCells(editor: NoteEditor, cells: readonly HTMLTableCellElement[]): void {
  const table = editor.getInstance('Table', editor.o);
  for (const cell of cells) if (cell.isConnected) table.addSelection(cell);
}

/** Jodit puts this element for a moment into a cell over which the pointer moves. */
const HELPER = 'div[style^="color:rgba(0,0,0,0.01)"]';

/** Ends the drag when the mouse button is released beside the table: Jodit listens only in it, and would go on selecting. */
function endCellSelection(editor: NoteEditor, { target }: MouseEvent): void {
  const cells = selectedCells(editor);
  const last = cells.at(-1);
  const table = last?.closest('table');
  if (!last || !table || table.contains(target as Node)) return;
  const { x, y } = last.getBoundingClientRect();
  table.dispatchEvent(new MouseEvent('mouseup', { clientX: x + 1, clientY: y + 1 }));
  // The click event that follows at once would unselect the cells.
  if (cells.length > 1) setTimeout(() => putCursorInFirst(editor, cells));
}

/** Selecting cells leaves the text without a cursor. This puts it into the first one, where typed or pasted text goes. */
function putCursorInFirst(editor: NoteEditor, cells: readonly HTMLTableCellElement[]): void {
  const [first] = cells;
  if (!first?.isConnected || cells.length < 2) return;
  editor.s.setCursorIn(first);
  selectCells(editor, cells);
}

export function writeInSelectedCells(editor: NoteEditor): void {
  const { editor: text } = editor;
  const onMouseUp = (event: MouseEvent) => {
    // If Jodit removes its element later, that counts as a change: the cells would be unselected, and undo would bring it back.
    for (const helper of text.querySelectorAll(HELPER)) helper.remove();
    endCellSelection(editor, event);
  };
  text.addEventListener('mousedown', ({ target }) => {
    const isInCell = target instanceof Element && target.closest('td, th');
    if (isInCell) addEventListener('mouseup', onMouseUp, { capture: true, once: true });
  });
  text.addEventListener('click', () => putCursorInFirst(editor, selectedCells(editor)));
}

/** So many pixels from where it has touched the text, one can tell where a finger is going. */
const SLOP = 8;

/**
 * Lets a finger scroll the note by its tables. It selects cells only if it sets off sideways: Jodit would begin with the touch. A
 * tap comes as a click later, too.
 */
export function scrollByTables({ e, editor: text }: NoteEditor): void {
  e.off('touchstartTd.select-cells touchstartTh.select-cells');
  let start: Touch | undefined;
  text.addEventListener('touchstart', ({ touches }) => {
    start = touches.length === 1 ? touches[0] : undefined;
  });
  text.addEventListener('touchmove', (event) => {
    const [touch] = event.touches;
    if (!start || !touch) return;
    const [x, y] = [Math.abs(touch.clientX - start.clientX), Math.abs(touch.clientY - start.clientY)];
    if (Math.max(x, y) < SLOP) return;
    const cell = (start.target as Element).closest('td, th');
    start = undefined;
    if (cell && x > y) e.fire('mousedownTd', cell, event);
  });
}

/**
 * Adds a row. Cells that span the place of the new row grow. Jodit would end them there, and so move the cells beside them to
 * other columns.
 */
function addRow(
  grid: readonly HTMLTableCellElement[][],
  neighbour: HTMLTableRowElement,
  isBelow: boolean,
): void {
  const at = neighbour.rowIndex + Number(isBelow);
  const row = make('tr');
  for (const cell of new Set(grid[neighbour.rowIndex])) {
    if (grid[at - 1]?.includes(cell) && grid[at]?.includes(cell)) cell.rowSpan++;
    else {
      const copy = cell.cloneNode() as HTMLTableCellElement;
      copy.removeAttribute('rowspan');
      copy.append(make('br'));
      row.append(copy);
    }
  }
  if (isBelow) neighbour.after(row);
  else neighbour.before(row);
}

/** Cells in a row that Tab adds are aligned as those above, such as numbers on the right. */
export function alignNewRows(editor: NoteEditor): void {
  const tables = editor.getInstance('Table', editor.o);
  const { appendRow } = tables;
  tables.appendRow = (table, neighbour, isBelow) => {
    if (neighbour) {
      addRow(tables.formalMatrix(table), neighbour, isBelow);
      return;
    }
    const above = table.rows[table.rows.length - 1];
    appendRow.call(tables, table, neighbour, isBelow);
    for (const { cellIndex, style } of table.rows[table.rows.length - 1]?.cells ?? []) {
      style.textAlign = above?.cells[cellIndex]?.style.textAlign ?? '';
    }
  };
}

/** The selected cells as HTML and as plain text. Undefined when there are fewer than two. */
export function copiedCells(editor: NoteEditor): { html: string; text: string } | undefined {
  const cells = selectedCells(editor);
  if (cells.length < 2) return undefined;
  const rows = [...new Set(cells.map((cell) => cell.parentElement))].map((row) =>
    cells.filter((cell) => cell.parentElement === row),
  );
  const copies = rows.map((row) => make('tr', '', ...row.map((cell) => cell.cloneNode(true))));
  const text = rows.map((row) => row.map(({ textContent }) => textContent.trim()).join('\t')).join('\n');
  return { html: make('table', '', make('tbody', '', ...copies)).outerHTML, text };
}

function addCells(row: HTMLTableRowElement, count: number): void {
  while (row.cells.length < count) row.insertCell().append(make('br'));
}

/** Adds content to a cell, after what it holds. */
function fillCell(cell: HTMLTableCellElement, content: readonly Node[]): void {
  if (!cell.textContent.trim() && !cell.querySelector('img')) cell.replaceChildren(...content);
  else cell.append(make('br'), ...content);
}

/** Pastes a table into another one, from this cell on. Adds rows and columns if there are too few. */
export function fillCells(first: HTMLTableCellElement, source: HTMLTableElement): void {
  const table = first.closest('table');
  const top = first.closest('tr')?.rowIndex ?? 0;
  if (!table) return;
  [...source.rows].forEach((row, down) => {
    const target = table.rows[top + down] ?? table.insertRow();
    addCells(target, first.cellIndex + row.cells.length);
    [...row.cells].forEach((cell, right) => {
      const place = target.cells[first.cellIndex + right];
      if (place) fillCell(place, [...cell.childNodes]);
    });
  });
  const width = Math.max(...[...table.rows].map(({ cells }) => cells.length));
  for (const row of table.rows) addCells(row, width);
}
