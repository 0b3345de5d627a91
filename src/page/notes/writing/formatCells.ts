/** The tools that format a text reach all marked cells. */
import { type Editor, LOOKS } from './borrowedEditor.ts';
import { markCells, markedCells } from './cells.ts';

const FORMATS =
  /^(background|bold|forecolor|formatblock|indent|insert(un)?orderedlist|italic|justify\w+|outdent|removeformat|strikethrough|underline)$/;

/** Browsers select one piece of text, while the borrowed editor can format several: these stand for what is selected. */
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

function clearLooks(cell: HTMLElement): void {
  for (const part of cell.querySelectorAll('[style]')) part.removeAttribute('style');
  for (const part of cell.querySelectorAll(LOOKS)) part.replaceWith(...part.childNodes);
}

export function formatCells(editor: Editor): void {
  const { e, s } = editor;
  let cells: HTMLTableCellElement[] = [];
  // The borrowed editor forgets them with a press on a tool, before its list has opened.
  e.on(
    'outsideClick',
    () => {
      cells = markedCells(editor);
    },
    { top: true },
  );
  e.on('outsideClick', () => cells.length > 1 && markCells(editor, cells));
  // In a group of its own this comes after the borrowed editor's listeners, which select something themselves.
  e.on('beforeCommand.formatCells', (command: string) => {
    cells = markedCells(editor);
    if (cells.length < 2 || !FORMATS.test(command)) return;
    if (command === 'removeformat') cells.forEach(clearLooks);
    Object.defineProperty(s, 'sel', { value: selectionOf(cells), configurable: true });
  });
  e.on('afterCommand', () => {
    if (!Object.hasOwn(s, 'sel')) return;
    Reflect.deleteProperty(s, 'sel');
    const [first] = cells;
    if (first) s.setCursorIn(first);
    // The next tool means the same cells. With a change the borrowed editor forgets them.
    e.fire('synchro');
    markCells(editor, cells);
  });
}
