/** Cells of tables as spreadsheets copy and paste them. */
import { make } from '../../dom.ts';
import type { Editor } from './borrowedEditor.ts';

/** Cells that were marked one by one, or by drawing over them. */
export const markedCells = (editor: Editor) => editor.getInstance('Table', editor.o).getAllSelectedCells();

export function markCells(editor: Editor, cells: readonly HTMLTableCellElement[]): void {
  const table = editor.getInstance('Table', editor.o);
  for (const cell of cells) if (cell.isConnected) table.addSelection(cell);
}

/** The borrowed editor leaves it for a moment in a cell over which the pointer moves. */
const HELPER = 'div[style^="color:rgba(0,0,0,0.01)"]';

/** The mouse lets go beside the table: the borrowed editor, which listens only there, would go on marking. */
function endMarking(editor: Editor, { target }: MouseEvent): void {
  const cells = markedCells(editor);
  const last = cells.at(-1);
  const table = last?.closest('table');
  if (!last || !table || table.contains(target as Node)) return;
  const { x, y } = last.getBoundingClientRect();
  table.dispatchEvent(new MouseEvent('mouseup', { clientX: x + 1, clientY: y + 1 }));
  // The click that follows at once would take the marks away.
  if (cells.length > 1) setTimeout(() => goOnIn(editor, cells));
}

/** Marked cells leave the text without a cursor. What is typed or pasted then goes into the first of them. */
function goOnIn(editor: Editor, cells: readonly HTMLTableCellElement[]): void {
  const [first] = cells;
  if (!first?.isConnected || cells.length < 2) return;
  editor.s.setCursorIn(first);
  markCells(editor, cells);
}

export function writeInMarkedCells(editor: Editor): void {
  const { editor: text } = editor;
  const letGo = (event: MouseEvent) => {
    // Its end would count as a change, with which the marks go, and undo would bring it back.
    for (const helper of text.querySelectorAll(HELPER)) helper.remove();
    endMarking(editor, event);
  };
  text.addEventListener('mousedown', ({ target }) => {
    const isInCell = target instanceof Element && target.closest('td, th');
    if (isInCell) addEventListener('mouseup', letGo, { capture: true, once: true });
  });
  text.addEventListener('click', () => goOnIn(editor, markedCells(editor)));
}

/**
 * Cells that reach over the new row grow. The borrowed editor would end them there, and what stands beside them would get into
 * other columns.
 */
function addRow(grid: readonly HTMLTableCellElement[][], line: HTMLTableRowElement, isBelow: boolean): void {
  const at = line.rowIndex + Number(isBelow);
  const row = make('tr');
  for (const cell of new Set(grid[line.rowIndex])) {
    if (grid[at - 1]?.includes(cell) && grid[at]?.includes(cell)) cell.rowSpan++;
    else {
      const copy = cell.cloneNode() as HTMLTableCellElement;
      copy.removeAttribute('rowspan');
      copy.append(make('br'));
      row.append(copy);
    }
  }
  if (isBelow) line.after(row);
  else line.before(row);
}

/** Numbers that stand at the right go on there in a row that Tab adds. */
export function alignNewRows(editor: Editor): void {
  const tables = editor.getInstance('Table', editor.o);
  const { appendRow } = tables;
  tables.appendRow = (table, line, isBelow) => {
    if (line) {
      addRow(tables.formalMatrix(table), line, isBelow);
      return;
    }
    const above = table.rows[table.rows.length - 1];
    appendRow.call(tables, table, line, isBelow);
    for (const { cellIndex, style } of table.rows[table.rows.length - 1]?.cells ?? []) {
      style.textAlign = above?.cells[cellIndex]?.style.textAlign ?? '';
    }
  };
}

export function selectedCells(editor: Editor): { html: string; text: string } | undefined {
  const cells = markedCells(editor);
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

/** What stood in a cell stays before what comes. */
function fillCell(cell: HTMLTableCellElement, content: readonly Node[]): void {
  if (!cell.textContent.trim() && !cell.querySelector('img')) cell.replaceChildren(...content);
  else cell.append(make('br'), ...content);
}

/** A table that comes into another one goes to its cells from this one on. Where they don't suffice, there will be more. */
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
