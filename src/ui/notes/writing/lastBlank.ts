import { isInvisible } from './cursorPlace.ts';
import { elementAt, type NoteEditor } from './joditEditor.ts';

/**
 * When the last words of a line are deleted, a plain blank is left before them. Browsers neither show it nor keep it when
 * somebody types on, so that two words would become one. This replaces it by a non-breaking one.
 */
export function keepLastBlank(editor: NoteEditor): void {
  const { e, s } = editor;
  e.on('afterCommand', (command: string) => {
    const { range } = s;
    if (!/^(backspace|delete)/i.test(command) || !range.collapsed || elementAt(editor, 'pre')) return;
    const { startContainer: place, startOffset: at } = range;
    const text = place instanceof Text ? place : place.childNodes[at - 1];
    if (!(text instanceof Text) || (text === place && at < text.length) || !text.data.endsWith(' ')) return;
    let next = text.nextSibling;
    while (next && isInvisible(next)) next = next.nextSibling;
    if (next && next.nodeName !== 'BR') return;
    text.data = text.data.replace(/ $/, '\u00a0');
    range.setStart(text, text.length);
    range.collapse(true);
    s.selectRange(range);
  });
}
