/** Cells of tables as spreadsheets copy and paste them. */
import { make } from '../../dom.ts';
import type { Editor } from './borrowedEditor.ts';

/** Cells that were marked one by one, or by drawing over them. */
const markedCells = (editor: Editor) => editor.getInstance('Table', editor.o).getAllSelectedCells();

/** Marked cells leave the text without a cursor. What is typed or pasted then goes into the first of them. */
export function writeInMarkedCells(editor: Editor): void {
  editor.editor.addEventListener('click', () => {
    const [first, ...others] = markedCells(editor);
    if (first && others.length > 0) editor.s.setCursorIn(first);
  });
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
  if (cell.textContent.trim() === '') cell.replaceChildren(...content);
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
