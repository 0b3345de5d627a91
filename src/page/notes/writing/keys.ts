/** Keys that the borrowed editor leaves to the browser or the page, where they would lead out of the note. */
import { type Editor, elementAt } from './borrowedEditor.ts';
import { leaveMarks } from './cursorPlace.ts';

/** Tab leaves empty texts beside the cursor of a list: there an input method would write its first letter twice. */
const dropEmptyTexts = ({ editor: text }: Editor) => text.normalize();

/** Lists and tables have seen to it before, where they have a use for it. */
function pressTab(editor: Editor, isBack: boolean): void {
  if (!elementAt(editor, 'pre')) editor.execCommand(isBack ? 'outdent' : 'indent');
  // It would take the place of what is selected.
  else if (!isBack && editor.s.range.collapsed) editor.s.insertHTML('\t');
  dropEmptyTexts(editor);
}

/** Together with Ctrl or Command. */
const TOOLS: Readonly<Record<string, string>> = { k: 'link', f: 'find', h: 'find' };

/** Together with Shift as well. What letter these keys give then differs by keyboard. */
const LISTS: Readonly<Record<string, string>> = {
  Digit7: 'insertorderedlist',
  Digit8: 'insertunorderedlist',
};

const toolOf = ({ container }: Editor, name: string) =>
  container.querySelector<HTMLElement>(`.jodit-toolbar-button_${name} button`);

/** Beyond the letters of European languages, several characters may be one letter, such as a family. */
const MAY_BE_PART = /[^\u0020-\u024f\ufeff]/;

function isBesidePart({ s: { range } }: Editor, key: string): boolean {
  const { startContainer: node, startOffset: at } = range;
  if (!range.collapsed || !(node instanceof Text)) return false;
  const beside = key === 'Backspace' ? at - 1 : key === 'Delete' ? at : -1;
  return MAY_BE_PART.test(node.data.charAt(beside));
}

/** In a table that stands in a list, the borrowed editor would take keys for those of the item around it. */
function keepKeysInCells(editor: Editor): void {
  const isInCell = () => elementAt(editor, 'li, td, th')?.matches('td, th') === true;
  Object.defineProperty(editor.o.tab, 'tabInsideLiInsertNewList', { get: () => !isInCell() });
  editor.e.on('beforeEnter', ({ shiftKey }: KeyboardEvent) => {
    if (shiftKey || !isInCell()) return undefined;
    editor.execCommand('enter', false, { shiftKey: true });
    return false;
  });
}

export function bindKeys(editor: Editor): void {
  keepKeysInCells(editor);
  // The borrowed editor would take such a letter to pieces; the browser knows better.
  const leaveToBrowser = (event: KeyboardEvent) => {
    leaveMarks(editor.editor);
    if (!event.ctrlKey && !event.metaKey && !event.altKey && isBesidePart(editor, event.key)) {
      event.stopImmediatePropagation();
    }
  };
  editor.editor.addEventListener('keydown', leaveToBrowser, true);
  editor.e.on('afterTab', () => dropEmptyTexts(editor));
  // Added after the borrowed editor's own, this listener gets what that has no use for.
  editor.editor.addEventListener('keydown', (event) => {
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
