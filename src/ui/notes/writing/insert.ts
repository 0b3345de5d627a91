/** Inserts content as text processors do: its first line joins the text before the cursor, its last one the text after it. */
import { make } from '../../dom.ts';
import { typeText } from '../../keys/fieldUndo.ts';
import { dropLastBreaks } from '../noteText.ts';
import { fillCells } from './cells.ts';
import { elementAt, type NoteEditor, withoutMarks } from './joditEditor.ts';
import { splitLines } from './splitLines.ts';

const BLOCKS = /^(BLOCKQUOTE|DIV|H[1-6R]|OL|P|PRE|TABLE|UL)$/;
/** Blocks of words, which can be split and joined. */
export const LINES = 'h1, h2, h3, h4, h5, h6, li, p';

/** The blocks in some content. Words between blocks get a paragraph of their own. */
function blocksIn(content: ParentNode): HTMLElement[] {
  const blocks: HTMLElement[] = [];
  let paragraph: HTMLElement | undefined;
  for (const node of [...content.childNodes]) {
    if (BLOCKS.test(node.nodeName)) {
      blocks.push(node as HTMLElement);
      paragraph = undefined;
    } else {
      if (!paragraph) {
        paragraph = make('p');
        blocks.push(paragraph);
      }
      paragraph.append(node);
    }
  }
  return blocks;
}

/** Makes items of a block that is inserted into a list. */
function itemsOf(block: HTMLElement): HTMLElement[] {
  if (block.matches('h1, h2, h3, h4, h5, h6, p')) return splitLines(block, 'li');
  if (block.tagName === 'BLOCKQUOTE') return blocksIn(block).flatMap(itemsOf);
  return /^[OU]L$/.test(block.tagName) ? ([...block.children] as HTMLElement[]) : [make('li', '', block)];
}

/** Whether there is neither text nor a picture, item, table or ruler. Line breaks don't count. */
export const isEmpty = (element: Element | DocumentFragment) =>
  !withoutMarks(element.textContent) &&
  !element.querySelector('img, li, table, hr') &&
  !/^(HR|TABLE)$/.test(element.nodeName);

/** Joins two neighbours if one of them is empty or both hold words. Returns the last one that is left. */
function join(first: Element, second: Element): Element {
  if (isEmpty(second)) {
    second.remove();
    return first;
  }
  if (isEmpty(first)) {
    // The mark of the cursor may be among them.
    if (second.matches(LINES))
      second.prepend(...[...first.childNodes].filter(({ nodeName }) => nodeName !== 'BR'));
    first.remove();
    return second;
  }
  if (!first.matches(LINES) || !second.matches(LINES)) return second;
  first.append(...second.childNodes);
  second.remove();
  return first;
}

/** Puts the cursor in the place of this mark, and scrolls there. */
function goTo({ s, editor: text }: NoteEditor, cursor: Element): void {
  const { range } = s;
  // Browsers scroll only to what can be seen.
  cursor.textContent = '|';
  cursor.scrollIntoView({ block: 'nearest' });
  range.setStartBefore(cursor);
  range.collapse(true);
  cursor.remove();
  s.selectRange(range);
  text.normalize();
}

/** Puts the mark where people go on writing: into the last item of a list, and before the break of an empty line. */
function addCursor(block: Element, cursor: Element): void {
  const last = block.lastElementChild;
  if (last?.matches('li, ol, p, ul')) addCursor(last, cursor);
  else if (block.lastChild?.nodeName === 'BR') block.lastChild.before(cursor);
  else block.append(cursor);
}

/** Splits the line that the cursor is in, and puts the blocks between its halves. */
function insertBetween(editor: NoteEditor, line: HTMLElement, blocks: readonly HTMLElement[]): void {
  const { range } = editor.s;
  range.setEnd(line, line.childNodes.length);
  const behind = line.cloneNode() as Element;
  behind.append(range.extractContents());
  const inserted = line.tagName === 'LI' ? blocks.flatMap(itemsOf) : blocks;
  const [first = line] = inserted;
  const last = inserted.at(-1) ?? line;
  const cursor = make('span');
  line.after(...inserted, behind);
  const joined = join(line, first);
  if (/^(HR|TABLE)$/.test(last.nodeName)) {
    // No text can follow in a ruler or a table, so the cursor goes to the second half of the line.
    if (isEmpty(behind)) behind.replaceChildren(make('br'));
    behind.prepend(cursor);
  } else {
    // The words of a single block may have joined the line.
    const end = last === first ? joined : last;
    addCursor(end, cursor);
    join(end, behind);
  }
  goTo(editor, cursor);
  editor.synchronizeValues();
}

/** Inserts HTML in place of what is selected. */
export function insert(editor: NoteEditor, html: string): void {
  const { s } = editor;
  if (!s.range.collapsed) editor.execCommand('delete');
  const template = make('template');
  template.innerHTML = html;
  dropLastBreaks(template.content);
  const blocks = blocksIn(template.content);
  const [first] = blocks;
  const place = elementAt(editor, `${LINES}, td, th, pre`);
  const isOneParagraph = blocks.length === 1 && first?.tagName === 'P';
  const isOneLine = isOneParagraph && !first.querySelector('br');
  // A table is pasted into the cells of another one only if nothing else comes after it.
  const isAlone = blocks.slice(1).every(isEmpty);
  if (place instanceof HTMLTableCellElement && first instanceof HTMLTableElement && isAlone) {
    fillCells(place, first);
    s.setCursorIn(place);
    editor.synchronizeValues();
  } else if (place?.matches(LINES) && !(place.tagName === 'LI' ? isOneLine : isOneParagraph)) {
    insertBetween(editor, place, blocks);
  } else {
    // Cells have lines, rather than paragraphs.
    const areLines = blocks.every(({ tagName }) => tagName === 'P');
    s.insertHTML(areLines ? blocks.map(({ innerHTML }) => innerHTML).join('<br>') : html);
    const cursor = make('span');
    s.range.insertNode(cursor);
    goTo(editor, cursor);
  }
}

/**
 * Call this when the note was changed during a `beforeinput` event. Some browsers would insert a typed letter where the cursor
 * was before the event, and so lose it if that place is gone.
 */
export function typeAtCursor(event: Event): void {
  if (!(event instanceof InputEvent) || event.inputType !== 'insertText') return;
  event.preventDefault();
  typeText(event.data ?? '');
}
