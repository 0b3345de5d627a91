import { make } from '../../dom.ts';
import { keepSelectionWhile } from './cursorPlace.ts';
import type { NoteEditor } from './joditEditor.ts';

/** Makes an element of each line of a paragraph, since lists have an item for each. The nodes are moved, not copied. */
export function splitLines(paragraph: HTMLElement, tag: 'li' | 'p'): HTMLElement[] {
  const lines = [make(tag)];
  for (const node of [...paragraph.childNodes]) {
    if (node.nodeName === 'BR') lines.push(make(tag));
    else lines.at(-1)?.append(node);
  }
  // The last break only ends its line.
  if (lines.length > 1 && !lines.at(-1)?.hasChildNodes()) lines.pop();
  for (const line of lines) if (!line.hasChildNodes()) line.append(make('br'));
  return lines;
}

/** Splits paragraphs into their lines before they become a list. Otherwise Jodit makes a single item of several lines. */
export function splitLinesForLists(editor: NoteEditor): void {
  const { e, editor: text, s } = editor;
  const isList = (command: string) => /^insert(un)?orderedlist$/.test(command);
  e.on('beforeCommand', (command: string) => {
    const { range } = s;
    if (range.collapsed || !isList(command)) return;
    const paragraphs = [...text.querySelectorAll<HTMLElement>(':scope > p:has(br)')];
    const selected = paragraphs.filter((paragraph) => range.intersectsNode(paragraph));
    if (selected.length === 0) return;
    keepSelectionWhile(editor, () => {
      for (const paragraph of selected) paragraph.replaceWith(...splitLines(paragraph, 'p'));
    });
  });
}
