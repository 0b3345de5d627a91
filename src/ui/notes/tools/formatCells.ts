/** Lets the tools that format text work on all selected cells. */

import { selectCells, selectedCells } from '../writing/cells.ts';
import { INLINE_FORMATS, type NoteEditor } from '../writing/joditEditor.ts';

const FORMATS =
  /^(background|bold|forecolor|formatblock|indent|insert(un)?orderedlist|italic|justify\w+|outdent|removeformat|strikethrough|underline)$/;

/** Replaces the browser's selection, which is a single range, by one with a range for each cell. Jodit can format several. */
function selectionOf(cells: readonly HTMLElement[]): Partial<Selection> {
  const ranges = cells.map((cell) => {
    const range = document.createRange();
    range.selectNodeContents(cell);
    return range;
  });
  return {
    get rangeCount() {
      return ranges.length;
    },
    isCollapsed: false,
    getRangeAt: (at) => ranges[at] as Range,
    removeAllRanges: () => void ranges.splice(0),
    addRange: (range) => void ranges.push(range),
  };
}

function clearFormats(cell: HTMLElement): void {
  for (const part of cell.querySelectorAll('[style]')) part.removeAttribute('style');
  for (const part of cell.querySelectorAll(INLINE_FORMATS)) part.replaceWith(...part.childNodes);
}

export function formatCells(editor: NoteEditor): void {
  const { e, s } = editor;
  let cells: HTMLTableCellElement[] = [];
  // Jodit unselects the cells when a tool is pressed, before the tool's list has opened. So they are selected again.
  e.on(
    'outsideClick',
    () => {
      cells = selectedCells(editor);
    },
    { top: true },
  );
  e.on('outsideClick', () => cells.length > 1 && selectCells(editor, cells));
  // With a namespace of its own, this runs after Jodit's listeners, which change the selection themselves.
  e.on('beforeCommand.formatCells', (command: string) => {
    cells = selectedCells(editor);
    if (cells.length < 2 || !FORMATS.test(command)) return;
    if (command === 'removeformat') cells.forEach(clearFormats);
    Object.defineProperty(s, 'sel', { value: selectionOf(cells), configurable: true });
  });
  e.on('afterCommand', () => {
    if (!Object.hasOwn(s, 'sel')) return;
    Reflect.deleteProperty(s, 'sel');
    const [first] = cells;
    if (first) s.setCursorIn(first);
    // Jodit unselects the cells after a change, but the next tool is meant for them, too.
    e.fire('synchro');
    selectCells(editor, cells);
  });
}
