/** What joins a line looks like that line, whatever key or text has brought them together. */
import { make } from '../../dom.ts';
import type { Editor } from './borrowedEditor.ts';
import { isEmpty, join, LINES } from './insert.ts';

const REPLACING = /^(delete(Content|Word)\w+|insert(CompositionText|LineBreak|Paragraph|Text))$/;

/** Items and cells may hold several lines. */
const OTHERS = 'h1, h2, h3, h4, h5, h6, hr, p, pre, table';

/** Takes away what is selected in several lines. Browsers would leave the rest of the last one in the size that it had. */
function clearLines(editor: Editor): boolean {
  const { range } = editor.s;
  const { commonAncestorContainer: common } = range;
  const around = common instanceof Element ? common : common.parentElement;
  const line = around?.closest(`${LINES}, pre, td, th`);
  const isInLine = line && (line !== common || !line.querySelector(OTHERS));
  if (range.collapsed || isInLine) return false;
  editor.execCommand('delete');
  return true;
}

/** What follows in a code block stays code. */
function takeFirstLine(code: Element): Element {
  const line = make('p');
  for (const node of [...code.childNodes]) {
    const end = node instanceof Text ? node.data.indexOf('\n') : -1;
    if (end >= 0) {
      (node as Text).splitText(end + 1);
      (node as Text).deleteData(end, 1);
    }
    if (node.nodeName === 'BR') node.remove();
    else line.append(node);
    if (end >= 0 || node.nodeName === 'BR') break;
  }
  if (isEmpty(code)) code.remove();
  return line;
}

/** Delete at the end of a line: the borrowed editor would make it a part of the next one. */
function takeNextLine(cursor: Text): true | undefined {
  const line = cursor.parentElement?.closest(LINES);
  const next = line?.nextElementSibling;
  if (!line || line.tagName === 'LI' || !next?.matches(isEmpty(line) ? LINES : `${LINES}, pre`))
    return undefined;
  const rest = document.createRange();
  rest.setStartAfter(cursor);
  rest.setEnd(line, line.childNodes.length);
  if (!isEmpty(rest.cloneContents())) return undefined;
  rest.deleteContents();
  join(line, next.tagName === 'PRE' ? takeFirstLine(next) : next);
  return true;
}

/** Backspace at the beginning of code. */
function joinLineBefore({ s }: Editor, cursor: Text): true | undefined {
  const code = cursor.parentElement?.closest('pre');
  const line = code?.previousElementSibling;
  if (!code || !line?.matches(LINES) || isEmpty(line)) return undefined;
  const start = document.createRange();
  start.setStart(code, 0);
  start.setEndBefore(cursor);
  const before = start.cloneContents();
  if (!isEmpty(before) || before.querySelector('br')) return undefined;
  join(line, takeFirstLine(code));
  start.setStartBefore(cursor);
  start.collapse(true);
  s.selectRange(start);
  return true;
}

/** Where nothing is left to select or to go to, the borrowed editor would give up half-way with an error. */
function goOn({ editor: text, s }: Editor): void {
  const { expandSelection, setCursorIn } = s;
  s.expandSelection = () => {
    try {
      return expandSelection.call(s);
    } catch {
      return s;
    }
  };
  s.setCursorIn = (node, inStart) => (text.contains(node) ? setCursorIn.call(s, node, inStart) : node);
}

export function joinLines(editor: Editor): void {
  const { e, editor: text } = editor;
  goOn(editor);
  e.on('backSpaceBeforeCases', (isBack: boolean, cursor: Text) =>
    isBack ? joinLineBefore(editor, cursor) : takeNextLine(cursor),
  );
  text.addEventListener('compositionstart', () => clearLines(editor), true);
  text.addEventListener('beforeinput', (event) => {
    const { inputType } = event;
    if (!REPLACING.test(inputType) || !clearLines(editor)) return;
    // Keyboards of phones delete without a key.
    if (inputType.startsWith('delete')) event.preventDefault();
  });
}
