/** Deleting with phone keyboards, which send no key event that Jodit knows. */

import { isEmpty, LINES } from './insert.ts';
import { elementAt, MARK, type NoteEditor } from './joditEditor.ts';

/** Removes Jodit's invisible marks before the cursor: deleting one of them would seem to do nothing. */
function dropMarks({ editor: text, s }: NoteEditor): void {
  text.normalize();
  const { startContainer: place, startOffset } = s.range;
  const node = place instanceof Text ? place : place.childNodes[startOffset - 1];
  if (!(node instanceof Text)) return;
  const cursor = node === place ? startOffset : node.length;
  for (let at = cursor; node.data[at - 1] === MARK; at--) node.deleteData(at - 1, 1);
}

function isAtStart(editor: NoteEditor): boolean {
  const line = elementAt(editor, `${LINES}, pre, td, th`);
  if (!line) return false;
  const before = editor.s.range.cloneRange();
  before.setStart(line, 0);
  const content = before.cloneContents();
  return isEmpty(content) && !content.querySelector('br');
}

export function bindPhoneBackspace(editor: NoteEditor): void {
  editor.editor.addEventListener('beforeinput', (event) => {
    const { inputType, isComposing } = event;
    // What was selected may just have been taken away.
    if (event.defaultPrevented || isComposing || !editor.s.range.collapsed) return;
    if (inputType !== 'deleteContentBackward') return;
    dropMarks(editor);
    if (!isAtStart(editor)) return;
    // Browsers would join two lines, and leave the letters of the second one as small as they were.
    event.preventDefault();
    editor.execCommand('backspaceButton');
  });
}
