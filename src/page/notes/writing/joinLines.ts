/** What joins a line looks like that line, whatever key or text has brought them together. */
import { make } from '../../dom.ts';
import { type Editor, withoutMarks } from './borrowedEditor.ts';
import { isEmpty, LINES } from './insert.ts';
import { BLOCKS } from './nesting.ts';
import { cellAround, drop, holdOpen, isInLine, lineAround, takeAway, wordsBeside } from './takeAway.ts';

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

/** Backspace at the beginning of the first item takes its sign away: the item is a line of what is around the list. */
function takeSign({ s }: Editor, item: Element): void {
  const blocks = [...item.children].filter((child) => child.matches(BLOCKS));
  const line = make('p', '', ...[...item.childNodes].filter((node) => !blocks.includes(node as Element)));
  holdOpen(line);
  item.parentElement?.before(line, ...blocks);
  drop(item);
  s.setCursorIn(line, true);
}

/** Blanks between two blocks are seen by nobody. */
const isLeaf = (node: Node) =>
  node instanceof Text
    ? withoutMarks(node.data) !== '' && (node.data.trim() !== '' || isInLine(node))
    : /^(BR|HR|IMG)$/.test(node.nodeName);

/** What follows the cursor or stands before it, beyond these words. */
function partBeside(text: HTMLElement, cursor: Node, isBack: boolean, words?: Range): ChildNode | null {
  const parts = document.createTreeWalker(text, NodeFilter.SHOW_ALL, (node) =>
    isLeaf(node) && !words?.intersectsNode(node) ? NodeFilter.FILTER_ACCEPT : NodeFilter.FILTER_SKIP,
  );
  parts.currentNode = cursor;
  return (isBack ? parts.previousNode() : parts.nextNode()) as ChildNode | null;
}

/** A break at the end only holds its line open. */
function isOver(words: Range, isBack: boolean): boolean {
  const content = words.cloneContents();
  return isEmpty(content) && content.querySelectorAll('br').length <= (isBack ? 0 : 1);
}

/** The cells of a table stay apart, and Delete brings no quotation into a list. */
function isApart(cursor: Node, part: Node, isBack: boolean): boolean {
  if (cellAround(part) !== cellAround(cursor)) return true;
  const quotation = part.parentElement?.closest('blockquote');
  return !isBack && !!quotation && !quotation.contains(cursor) && !!cursor.parentElement?.closest('li');
}

/**
 * Cells take no line in, but an empty one beside a table goes all the same, and one writes on in the nearest cell. Where the
 * note ends at that side, it may be a table at the other one.
 */
function goIntoTable({ editor: text, s }: Editor, line: Element, isBack: boolean): void {
  const place = document.createRange();
  place.selectNode(line);
  const part = partBeside(text, line, isBack, place) ?? partBeside(text, line, !isBack, place);
  const cell = part && cellAround(part);
  if (!cell || !isEmpty(line) || cell.closest('table')?.contains(line)) return;
  const isBelow = place.comparePoint(cell, 0) > 0;
  // Each further break is an empty line, too.
  line.querySelector('br')?.remove();
  drop(line);
  if (!line.isConnected) s.setCursorIn(cell, isBelow);
}

/** Where no letter is left beside the cursor, a break or a ruler goes, or the next line joins. */
function meetEdge(editor: Editor, isBack: boolean, cursor: Text): true | undefined {
  const { editor: text, s } = editor;
  const line = lineAround(text, cursor);
  const words = line && wordsBeside(line, cursor, isBack);
  const isEdge = !words || isOver(words, isBack);
  const part = partBeside(text, cursor, isBack, isEdge ? words : undefined);
  // Of a line that holds breaks alone, the borrowed editor would take all.
  if (!isEdge && part?.nodeName !== 'BR') return undefined;
  const isEnd = !part || isApart(cursor, part, isBack);
  const { range } = s;
  range.setStartBefore(cursor);
  range.collapse(true);
  // The borrowed editor would take it out later, maybe with words that have joined it.
  cursor.remove();
  s.selectRange(range);
  if (!isEdge) part?.remove();
  else if (isBack && line?.matches('li:first-child')) takeSign(editor, line);
  else if (isEnd) {
    if (line) goIntoTable(editor, line, isBack);
  } else if (part instanceof HTMLHRElement) part.remove();
  else {
    if (!isBack) range.setEndBefore(part);
    else if (part.nodeName === 'BR') range.setStartBefore(part);
    else range.setStartAfter(part);
    takeAway(editor, range);
  }
  return true;
}

export function joinLines(editor: Editor): void {
  const { e, editor: text } = editor;
  e.on('backSpaceBeforeCases', (isBack: boolean, cursor: Text) => meetEdge(editor, isBack, cursor));
  e.on('beforeCommand', (command: string) => {
    if (command !== 'delete') return undefined;
    if (!editor.s.range.collapsed) takeAway(editor, editor.s.range);
    return false;
  });
  text.addEventListener('compositionstart', () => clearLines(editor), true);
  text.addEventListener('beforeinput', (event) => {
    const { inputType } = event;
    if (!REPLACING.test(inputType) || !clearLines(editor)) return;
    // Keyboards of phones delete without a key.
    if (inputType.startsWith('delete')) event.preventDefault();
  });
}
