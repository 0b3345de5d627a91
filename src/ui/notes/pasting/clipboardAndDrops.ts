/** Copying, cutting, pasting and dropping in a note. */
import { make } from '../../dom.ts';
import { copiedCells } from '../writing/cells.ts';
import { insert } from '../writing/insert.ts';
import type { InsertedPictures } from '../writing/insertedPictures.ts';
import { elementAt, type NoteEditor, withoutMarks } from '../writing/joditEditor.ts';
import { mendNesting } from '../writing/nesting.ts';
import { copied } from './copied.ts';
import { OWN, readPasted } from './pasted.ts';
import { linesOf } from './plainText.ts';

/** Returns whether there was something to copy. */
function copy(editor: NoteEditor, { clipboardData }: ClipboardEvent): boolean {
  const { range } = editor.s;
  const cells = copiedCells(editor);
  if (!clipboardData || (!cells && range.collapsed)) return false;
  const { html, text } = cells ?? copied(range);
  clipboardData.setData('text/plain', withoutMarks(text));
  clipboardData.setData('text/html', withoutMarks(`<div ${OWN}>${html}</div>`));
  return true;
}

const asHtml = (text: string) => make('p', '', text).innerHTML;

export function bindClipboardAndDrops(editor: NoteEditor, pictures: InsertedPictures): void {
  const { editor: text, s } = editor;
  let isOwnDrag = false;

  const take = (event: Event, data: DataTransfer | null) => {
    if (!data) return;
    event.preventDefault();
    const { html, files } = readPasted(data);
    const isCode = elementAt(editor, 'pre') !== null;
    const content = isCode ? linesOf(data.getData('text/plain')).map(asHtml).join('<br>') : html;
    if (content) insert(editor, content);
    mendNesting(editor);
    if (files.length > 0) void pictures.insert(files);
    else void pictures.storeAll();
  };
  text.addEventListener('copy', (event) => {
    if (copy(editor, event)) event.preventDefault();
  });
  text.addEventListener('cut', (event) => {
    if (!copy(editor, event)) return;
    event.preventDefault();
    editor.execCommand('deleteButton');
  });
  text.addEventListener('paste', (event) => take(event, event.clipboardData));
  text.addEventListener('dragstart', () => {
    isOwnDrag = true;
  });
  text.addEventListener('dragend', () => {
    isOwnDrag = false;
  });
  text.addEventListener('drop', (event) => {
    // The browser moves what is dragged within the note.
    if (isOwnDrag) return;
    s.insertCursorAtPoint(event.clientX, event.clientY);
    take(event, event.dataTransfer);
  });
}
