/** The cursor gets to places that hold no words: beside a table, in it beside its cells, and in empty lines. */
import { make } from '../../dom.ts';
import { type Editor, elementAt } from './borrowedEditor.ts';
import { isNothing } from './cursorPlace.ts';
import { LINES } from './insert.ts';
import { BLOCKS } from './nesting.ts';
import { holdOpen } from './takeAway.ts';

/** What is written beside cells goes into the one before. */
function enterCell(editor: Editor): void {
  const { range } = editor.s;
  const around = range.collapsed && elementAt(editor, 'table, td, th');
  if (!(around instanceof HTMLTableElement)) return;
  const cells = [...around.querySelectorAll('td, th')];
  const before = cells.findLast((cell) => range.comparePoint(cell, 0) < 0);
  const cell = before ?? cells[0];
  if (cell) editor.s.setCursorIn(cell, !before);
}

/** Enter leaves some lines without a place for the cursor. */
function holdLine(editor: Editor): void {
  const line = elementAt(editor, `pre, td, th, ${LINES}`);
  if (line) holdOpen(line);
}

/** A new line above an inner list or a table: its break would count as the end of the one before. */
function holdLastLine({ s: { range } }: Editor): void {
  const { startContainer: line, startOffset: at } = range;
  let [before, next] = [line.childNodes[at - 1], line.childNodes[at]] as (Node | null | undefined)[];
  while (before && isNothing(before)) before = before.previousSibling;
  while (next && isNothing(next)) next = next.nextSibling;
  if (before?.nodeName === 'BR' && next instanceof Element && next.matches(BLOCKS)) next.before(make('br'));
}

/** At an edge of the note words get a paragraph. An input method would write them elsewhere, or twice. */
function enterParagraph({ editor: text, s }: Editor): void {
  const { range } = s;
  const { startContainer, startOffset: at } = range;
  const beside = [text.childNodes[at - 1], text.childNodes[at]].filter((node) => node !== undefined);
  const isApart = beside.length > 0 && beside.every(({ nodeName }) => /^(HR|TABLE)$/.test(nodeName));
  if (!range.collapsed || startContainer !== text || !isApart) return;
  const line = make('p', '', make('br'));
  range.insertNode(line);
  s.setCursorIn(line);
}

export function givePlaceToWords(editor: Editor): void {
  const { e, editor: text } = editor;
  const enter = () => enterCell(editor);
  e.on('afterCommand', enter);
  e.on('afterEnter', () => holdLine(editor));
  // What undo brings back stays as it was: a change would be a step, and the next undo would take back only that.
  e.on('afterCommand', (command: string) => /^(un|re)do$/.test(command) || holdLine(editor));
  e.on('afterEnter', () => holdLastLine(editor));
  for (const type of ['keydown', 'beforeinput', 'paste']) text.addEventListener(type, enter, true);
  for (const type of ['compositionstart', 'beforeinput', 'paste']) {
    const isDeleting = (event: Event) => event instanceof InputEvent && event.inputType.startsWith('delete');
    text.addEventListener(type, (event) => isDeleting(event) || enterParagraph(editor), true);
  }
}
