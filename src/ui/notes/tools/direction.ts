/** Text from right to left, as Arabic and Hebrew are written. */

import { selectedCells } from '../writing/cells.ts';
import { elementAt, isInRightToLeftText, type NoteEditor, RIGHT_TO_LEFT } from '../writing/joditEditor.ts';

/** The selected cells, or that of the cursor; otherwise whole lists, tables and paragraphs. */
function selectedBlocks(editor: NoteEditor): readonly HTMLElement[] {
  const cells = selectedCells(editor);
  const cell = elementAt(editor, 'td, th');
  if (cells.length > 0) return cells;
  if (cell) return [cell];
  const { editor: text, s } = editor;
  return ([...text.children] as HTMLElement[]).filter((block) => s.range.intersectsNode(block));
}

function toggleDirection(editor: NoteEditor): void {
  const isTurned = isInRightToLeftText(editor);
  for (const block of selectedBlocks(editor)) {
    for (const inner of block.querySelectorAll(RIGHT_TO_LEFT)) inner.removeAttribute('dir');
    if (!isTurned) block.dir = 'rtl';
    // Inside a right-to-left element, the block needs a direction of its own.
    else if (block.parentElement?.closest(RIGHT_TO_LEFT)) block.dir = 'ltr';
    else block.removeAttribute('dir');
  }
}

/** Blocks that are made from right-to-left text get its direction, for example a list, or the paragraph after it. */
function keepDirection(editor: NoteEditor): void {
  const { e, editor: text } = editor;
  let before: ReadonlySet<Element> | undefined;
  const begin = (command?: unknown) => {
    // Undo and redo bring back all blocks with their direction.
    const isHistory = command === 'undo' || command === 'redo';
    before = !isHistory && isInRightToLeftText(editor) ? new Set(text.children) : undefined;
  };
  const end = () => {
    if (!before) return;
    for (const block of text.children as HTMLCollectionOf<HTMLElement>) {
      if (!before.has(block)) block.dir = 'rtl';
    }
  };
  e.on('beforeCommand beforeEnter', begin);
  e.on('afterCommand afterEnter', end);
}

export function bindDirection(editor: NoteEditor): void {
  const { e, o } = editor;
  keepDirection(editor);
  e.on('beforeCommand', (command: string) => {
    // Lines are indented from the side on which they begin.
    if (/^(in|out)dent$/.test(command)) o.direction = isInRightToLeftText(editor) ? 'rtl' : '';
    if (command !== 'direction') return undefined;
    toggleDirection(editor);
    return false;
  });
  e.on('afterCommand', () => {
    o.direction = '';
  });
}
