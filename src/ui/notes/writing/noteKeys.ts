/** Keys that Jodit leaves to the browser or the page, where they would lead out of the note. */

import { isComposing } from '../../../foundation/browser/composing.ts';
import { unselectMarks } from './cursorPlace.ts';
import { elementAt, MARK, type NoteEditor, withoutMarks } from './joditEditor.ts';

/** Tab leaves empty text nodes beside the cursor in a list, where an input method would write its first letter twice. */
const dropEmptyTexts = ({ editor: text }: NoteEditor) => text.normalize();

/** Called for Tab when lists and tables have not used it. */
function pressTab(editor: NoteEditor, isBack: boolean): void {
  if (!elementAt(editor, 'pre')) editor.execCommand(isBack ? 'outdent' : 'indent');
  // Not with a selection, which the tab would replace.
  else if (!isBack && editor.s.range.collapsed) editor.s.insertHTML('\t');
  dropEmptyTexts(editor);
}

/** The tools that keys open together with Ctrl or Command. */
const TOOLS: Readonly<Record<string, string>> = { k: 'link', f: 'find', h: 'find' };

/** The commands of keys together with Shift and Ctrl or Command. By their code, since the character depends on the keyboard. */
const LISTS: Readonly<Record<string, string>> = {
  Digit7: 'insertorderedlist',
  Digit8: 'insertunorderedlist',
};

const toolOf = ({ container }: NoteEditor, name: string) =>
  container.querySelector<HTMLElement>(`.jodit-toolbar-button_${name} button`);

/** Characters that may be part of a longer one, such as the emoji of a family. Letters of European languages are not. */
const MAY_BE_PART = /[^\u0020-\u024f\ufeff]/;

function isBesidePart({ s: { range } }: NoteEditor, key: string): boolean {
  const { startContainer: node, startOffset: at } = range;
  if (!range.collapsed || !(node instanceof Text)) return false;
  const beside = key === 'Backspace' ? at - 1 : key === 'Delete' ? at : -1;
  return MAY_BE_PART.test(node.data.charAt(beside));
}

/** In a table inside a list, Jodit would use keys for the list's item. */
function keepKeysInCells(editor: NoteEditor): void {
  const isInCell = () => elementAt(editor, 'li, td, th')?.matches('td, th') === true;
  Object.defineProperty(editor.o.tab, 'tabInsideLiInsertNewList', { get: () => !isInCell() });
  editor.e.on('beforeEnter', ({ shiftKey }: KeyboardEvent) => {
    if (shiftKey || !isInCell()) return undefined;
    editor.execCommand('enter', false, { shiftKey: true });
    return false;
  });
}

/**
 * Removes Jodit's invisible marks beside the first letter that is typed there, which now holds the place of the cursor. Arrows and
 * Delete would stop at each mark, and seem to do nothing.
 */
function dropMarksOnceTyped({ editor: text, s }: NoteEditor): void {
  text.addEventListener('input', (event) => {
    const { startContainer: node } = s.range;
    if ((event as InputEvent).isComposing || !(node instanceof Text) || !withoutMarks(node.data)) return;
    for (let at = node.data.indexOf(MARK); at >= 0; at = node.data.indexOf(MARK)) node.deleteData(at, 1);
  });
}

const JODITS_KEYS = new Set(['Enter', 'Tab', 'Backspace', 'Delete']);

export function bindKeys(editor: NoteEditor): void {
  keepKeysInCells(editor);
  dropMarksOnceTyped(editor);
  const leaveToBrowser = (event: KeyboardEvent) => {
    unselectMarks(editor.editor);
    // Safari reports the key that ends the word of an input method only after it: Jodit would begin a new line with Enter.
    const isTaken = isComposing(event) && JODITS_KEYS.has(event.key);
    // Of a character with several parts, Jodit would delete only one. The browser deletes all of it.
    const isInPart = !event.ctrlKey && !event.metaKey && !event.altKey && isBesidePart(editor, event.key);
    if (isTaken || isInPart) event.stopImmediatePropagation();
  };
  editor.editor.addEventListener('keydown', leaveToBrowser, true);
  editor.e.on('afterTab', () => dropEmptyTexts(editor));
  // Added after Jodit's own listener, so it only gets keys that Jodit doesn't use.
  editor.editor.addEventListener('keydown', (event) => {
    // Macs name the keys that an input method has taken, such as Tab for its next suggestion.
    if (isComposing(event)) return;
    const { key, altKey, shiftKey } = event;
    const tool = TOOLS[key.toLowerCase()];
    const list = LISTS[event.code];
    const isCommand = event.ctrlKey || event.metaKey;
    if (key === 'Tab' && !isCommand && !altKey) pressTab(editor, shiftKey);
    else if (tool && isCommand && !altKey && !shiftKey) toolOf(editor, tool)?.click();
    else if (list && isCommand && !altKey && shiftKey) editor.execCommand(list);
    else if (key === 'F6' && !isCommand && !shiftKey) toolOf(editor, 'paragraph')?.focus();
    else return;
    event.preventDefault();
    event.stopPropagation();
  });
}
