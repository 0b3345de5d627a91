/**
 * Deletes a part of a note. Text that joins a line gets the format of that line, and all other lines keep theirs. Jodit itself
 * would put words into rulers and tables, or into another order.
 */
import { make } from '../../dom.ts';
import { isInvisible, SELECTION_MARK } from './cursorPlace.ts';
import { isEmpty } from './insert.ts';
import { type NoteEditor, withoutMarks } from './joditEditor.ts';
import { BLOCKS } from './nesting.ts';

const CELL = 'td, th';
const LISTS = 'ol, ul';
/** Elements that hold blocks, but no words. */
const FRAMES = `hr, ${LISTS}, table, tbody, tfoot, thead, tr`;

const isBlock = (node: Node) => node instanceof Element && node.matches(BLOCKS);
export const cellAround = (node: Node): HTMLTableCellElement | null =>
  (node instanceof Element ? node : node.parentElement)?.closest<HTMLTableCellElement>(CELL) ?? null;

export const isInLine = ({ parentElement: around }: Node): boolean =>
  around?.matches(`blockquote, div, ${FRAMES}`) === false;

/** The words of a line after a place in it, or before it if `isBack`, up to the next block inside the line. */
export function wordsBeside(line: Element, mark: Node, isBack: boolean): Range {
  let part = mark;
  while (part.parentNode && part.parentNode !== line) part = part.parentNode;
  const beside = isBack ? 'previousSibling' : 'nextSibling';
  let edge = part[beside];
  while (edge && !isBlock(edge)) edge = edge[beside];
  const words = document.createRange();
  words.selectNodeContents(line);
  if (isBack) {
    if (edge) words.setStartAfter(edge);
    words.setEndBefore(mark);
  } else {
    words.setStartAfter(mark);
    if (edge) words.setEndBefore(edge);
  }
  return words;
}

const showsNothing = (words: Range) => [...words.cloneContents().childNodes].every(isInvisible);

/** The block that holds the words around a place; undefined between two blocks. */
export function lineAround(text: Element, mark: Node): Element | undefined {
  const line = mark.parentElement?.closest(`${BLOCKS}, ${CELL}, ${FRAMES}`);
  if (!line || line === text || line.matches(FRAMES)) return undefined;
  const [before, behind] = [wordsBeside(line, mark, true), wordsBeside(line, mark, false)];
  if (!showsNothing(before) || !showsNothing(behind)) return line;
  // An item without words may hold a list.
  const next = [...line.children].find(isBlock);
  const isFirst = line.tagName === 'LI' && before.startOffset === 0 && next?.matches(`${LISTS}, table`);
  return !next || isFirst ? line : undefined;
}

/** Whether a part has neither text nor a line break, ruler or picture. */
const hasNoContent = (part: ParentNode & Node) =>
  !withoutMarks(part.textContent ?? '') && !part.querySelector('br, hr, img');

/** Whether nothing is lost with an element: neither content nor a table, nor an end of the selection. */
const isRemovable = (element: Element) =>
  hasNoContent(element) && !element.querySelector(`table, .${SELECTION_MARK}`);

/** Adds a break to a line without words, also above an inner list. Otherwise typed letters would go into the next line. */
export function holdOpen(line: Element): void {
  const words = document.createRange();
  words.selectNodeContents(line);
  const next = [...line.children].find(isBlock);
  if (next) words.setEndBefore(next);
  if (showsNothing(words)) line.insertBefore(make('br'), next ?? null);
}

/** Two lists that have come to follow each other become one. */
function joinLists(above: Element | null | undefined, below: Element | null | undefined): void {
  if (!above?.matches(LISTS) || above.tagName !== below?.tagName) return;
  above.append(...below.childNodes);
  below.remove();
}

/** Removes an element that is empty by now, and the list or quotation around it that held nothing else. */
export function removeEmpty(element: Element): void {
  if (!isRemovable(element)) return;
  const { parentElement: around, previousElementSibling: above, nextElementSibling: below } = element;
  element.remove();
  if (around?.matches(`blockquote, li, ${LISTS}`) && isRemovable(around)) removeEmpty(around);
  else joinLists(above, below);
}

/** Takes the first line out of a code block. The rest stays code. */
function takeFirstLine(code: ParentNode): Node[] {
  const line: Node[] = [];
  for (const node of [...code.childNodes]) {
    const end = node instanceof Text ? node.data.indexOf('\n') : -1;
    if (end >= 0) {
      (node as Text).splitText(end + 1);
      (node as Text).deleteData(end, 1);
    }
    if (node.nodeName === 'BR') node.remove();
    else line.push(node);
    if (end >= 0 || node.nodeName === 'BR') break;
  }
  return line;
}

/** The list items around a line, the outermost first. */
function itemsAround(line: Element | null | undefined): Element[] {
  const item = line?.closest('li');
  return item ? [...itemsAround(item.parentElement), item] : [];
}

/** Removes a line whose words have joined the one above. Its inner items move to an item above, if there is one. */
function removeJoinedLine(line: Element, above: Element): void {
  removeEmpty(line);
  if (!line.isConnected || line.tagName !== 'LI') return;
  const items = itemsAround(above);
  const holder = items[itemsAround(line).length - 1] ?? items.at(-1);
  const inner = [...line.children];
  if (holder && !holder.contains(line)) {
    const last = holder.lastElementChild;
    holder.append(...line.childNodes);
    joinLists(last, inner[0]);
    removeEmpty(line);
  } else if (inner.every((child) => child.matches(LISTS))) {
    line.replaceWith(...inner.flatMap((list) => [...list.children]));
  }
}

/**
 * Joins two lines when everything between the marks `start` and `end` is deleted. If nothing is left of the first line, the other
 * one keeps its format.
 */
function join(first: Element, start: Element, last: Element, end: Element): void {
  const isInside = first.contains(last);
  if (!isInside && !isEmpty(last) && showsNothing(wordsBeside(first, start, true))) {
    end.before(start);
    removeEmpty(first);
    return;
  }
  const isCode = last.tagName === 'PRE' && first.tagName !== 'PRE';
  const rest = wordsBeside(last, end, false).extractContents();
  const words = isCode ? takeFirstLine(rest) : isEmpty(rest) ? [] : [rest];
  if (isCode) last.append(rest);
  const inner = isInside && [...first.children].find((child) => child.contains(last));
  if (inner) inner.before(...words);
  else first.append(...words);
  end.remove();
  removeJoinedLine(last, first);
}

/**
 * Deletes a range that has both ends in the same cell, or in none, and joins the lines at its ends. Returns the place for the
 * cursor.
 */
function deleteAndJoin(text: Element, range: Range): Range {
  const [start, end] = [make('span', SELECTION_MARK), make('span')];
  const behind = range.cloneRange();
  behind.collapse(false);
  behind.insertNode(end);
  range.insertNode(start);
  range.setStartAfter(start);
  range.setEndBefore(end);
  const [first, last] = [lineAround(text, start), lineAround(text, end)];
  range.deleteContents();
  if (first && last && first !== last) join(first, start, last, end);
  else if (!first && last) end.before(start);
  end.remove();
  for (const line of [first, last]) if (line?.isConnected) holdOpen(line);
  range.setStartBefore(start);
  range.collapse(true);
  start.remove();
  return range;
}

/** Empties the cells that are selected, but keeps them. */
function clearCells(table: HTMLTableElement | null | undefined, range: Range): void {
  for (const cell of table?.querySelectorAll<HTMLElement>(CELL) ?? []) {
    if (!range.intersectsNode(cell)) continue;
    const part = range.cloneRange();
    if (!cell.contains(range.startContainer)) part.setStart(cell, 0);
    if (!cell.contains(range.endContainer)) part.setEnd(cell, cell.childNodes.length);
    part.deleteContents();
    if (isEmpty(cell)) cell.replaceChildren(make('br'));
  }
}

/** Moves the ends of a range out of rulers, which can hold nothing. */
function leaveRulers(range: Range): void {
  const { startContainer: start, endContainer: end } = range;
  if (start.nodeName === 'HR') range.setStartAfter(start);
  if (end.nodeName === 'HR') range.setEndBefore(end);
}

/** Whether the whole note is selected. Then not even the format of its first line is kept. */
function isWhole(text: HTMLElement, range: Range): boolean {
  const { commonAncestorContainer: common } = range;
  if (common !== text && !(common instanceof Element && common.matches(LISTS))) return false;
  const [before, behind] = [document.createRange(), document.createRange()];
  before.selectNodeContents(text);
  behind.selectNodeContents(text);
  before.setEnd(range.startContainer, range.startOffset);
  behind.setStart(range.endContainer, range.endOffset);
  return hasNoContent(before.cloneContents()) && hasNoContent(behind.cloneContents());
}

export function deleteRange({ editor: text, s }: NoteEditor, range: Range): void {
  if (isWhole(text, range)) {
    const line = make('p', '', make('br'));
    text.replaceChildren(line);
    s.setCursorIn(line);
    return;
  }
  leaveRulers(range);
  const [cell, other] = [cellAround(range.startContainer), cellAround(range.endContainer)];
  let cursor = range.cloneRange();
  cursor.collapse(true);
  if (cell === other) cursor = deleteAndJoin(text, range);
  else {
    const [table, below] = [cell?.closest('table'), other?.closest('table')];
    clearCells(table, range);
    if (below !== table) {
      clearCells(below, range);
      if (table) range.setStartAfter(table);
      if (below) range.setEndBefore(below);
      const place = range.collapsed ? cursor : deleteAndJoin(text, range);
      if (!cell) cursor = place;
    }
  }
  text.normalize();
  s.selectRange(cursor);
}
