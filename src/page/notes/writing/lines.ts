import { make } from '../../dom.ts';
import type { Editor } from './borrowedEditor.ts';

/** Makes an element of its own of each line of a paragraph: lists have an item for each. The nodes stay the same ones. */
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

/** Changes elements around what is selected, which stays selected. */
function aroundSelection({ s }: Editor, change: () => void): void {
  const { range } = s;
  const [start, end] = [make('span'), make('span')];
  const last = range.cloneRange();
  last.collapse(false);
  last.insertNode(end);
  range.insertNode(start);
  change();
  range.setStartAfter(start);
  range.setEndBefore(end);
  start.remove();
  end.remove();
  s.selectRange(range);
}

const NO_TEXT = 'blockquote, h1, h2, h3, h4, h5, h6, hr, ol, p, pre, table, ul';

/**
 * The tools for lists make one item of a paragraph, where people see several lines. They and other keys leave paragraphs that
 * hold lists or tables, which no browser reads as such.
 */
export function mendLists(editor: Editor): void {
  const { e, editor: text, s } = editor;
  const isList = (command: string) => /^insert(un)?orderedlist$/.test(command);
  e.on('beforeCommand', (command: string) => {
    const { range } = s;
    if (range.collapsed || !isList(command)) return;
    const paragraphs = [...text.querySelectorAll<HTMLElement>(':scope > p:has(br)')];
    const selected = paragraphs.filter((paragraph) => range.intersectsNode(paragraph));
    if (selected.length === 0) return;
    aroundSelection(editor, () => {
      for (const paragraph of selected) paragraph.replaceWith(...splitLines(paragraph, 'p'));
    });
  });
  e.on('afterCommand', () => {
    const wrong = [...text.querySelectorAll(`p:has(${NO_TEXT})`)];
    if (wrong.length === 0) return;
    aroundSelection(editor, () => {
      for (const paragraph of wrong) paragraph.replaceWith(...paragraph.childNodes);
    });
  });
}
