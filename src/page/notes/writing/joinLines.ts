/** What joins a line looks like that line, whatever key or text has brought them together. */
import type { Editor } from './borrowedEditor.ts';
import { isEmpty, join, LINES } from './insert.ts';

const REPLACING = /^(delete(Content|Word)\w+|insert(CompositionText|LineBreak|Paragraph|Text))$/;

/** Takes away what is selected in several lines. Browsers would leave the rest of the last one in the size that it had. */
function clearLines(editor: Editor): boolean {
  const { range } = editor.s;
  const { commonAncestorContainer: common } = range;
  const around = common instanceof Element ? common : common.parentElement;
  if (range.collapsed || around?.closest(`${LINES}, pre, td, th`)) return false;
  editor.execCommand('delete');
  return true;
}

/** Delete at the end of a line: the borrowed editor would make it a part of the next one. */
function takeNextLine(cursor: Text): true | undefined {
  const line = cursor.parentElement?.closest(LINES);
  const next = line?.nextElementSibling;
  if (!line || line.tagName === 'LI' || !next?.matches(LINES)) return undefined;
  const rest = document.createRange();
  rest.setStartAfter(cursor);
  rest.setEnd(line, line.childNodes.length);
  if (!isEmpty(rest.cloneContents())) return undefined;
  rest.deleteContents();
  join(line, next);
  return true;
}

export function joinLines(editor: Editor): void {
  const { e, editor: text } = editor;
  e.on('backSpaceBeforeCases', (isBack: boolean, cursor: Text) =>
    isBack ? undefined : takeNextLine(cursor),
  );
  text.addEventListener('compositionstart', () => clearLines(editor), true);
  text.addEventListener('beforeinput', (event) => {
    const { inputType } = event;
    if (!REPLACING.test(inputType) || !clearLines(editor)) return;
    // Keyboards of phones delete without a key.
    if (inputType.startsWith('delete')) event.preventDefault();
  });
}
