/**
 * Moves blocks out of elements in which HTML doesn't allow them. Tools, keys and browsers put them there, and the note would look
 * different when it is opened again.
 */
import { make } from '../../dom.ts';
import { isInvisible, keepSelectionWhile, SELECTION_MARK } from './cursorPlace.ts';
import { isEmpty } from './insert.ts';
import { INLINE_FORMATS, type NoteEditor, withoutMarks } from './joditEditor.ts';

export const BLOCKS = 'blockquote, div, h1, h2, h3, h4, h5, h6, hr, li, ol, p, pre, table, ul';
const WORDS_ONLY = `a, ${INLINE_FORMATS}, h1, h2, h3, h4, h5, h6, p, pre`;
const MISPLACED = `:is(${WORDS_ONLY}) > :is(${BLOCKS}), li > li`;

/** The parts of a block that hold words, or blocks again. */
function insides(block: Element): Iterable<Element> {
  if (block.matches('table')) return block.querySelectorAll('td, th');
  if (block.matches('ol, ul')) return block.children;
  return block.matches('hr') ? [] : [block];
}

/** Gives a block the format of the element that it was in. */
function applyFormat(block: Element, format: Element): void {
  for (const inside of insides(block)) {
    if (isEmpty(inside)) continue;
    const copy = format.cloneNode() as Element;
    copy.append(...inside.childNodes);
    inside.append(copy);
  }
}

/** Moves the blocks in an element out of it. The words between them stay in copies of the element. */
function liftBlocksOut(outer: Element): void {
  const blocks = outer.matches('li') ? 'li' : BLOCKS;
  const isFormat = outer.matches(`a, ${INLINE_FORMATS}`);
  const copies: Element[] = [];
  const addCopy = () => {
    const copy = outer.cloneNode() as Element;
    copies.push(copy);
    outer.before(copy);
    return copy;
  };
  let words = addCopy();
  for (const node of [...outer.childNodes]) {
    if (node instanceof Element && node.matches(blocks)) {
      if (isFormat) applyFormat(node, outer);
      outer.before(node);
      words = addCopy();
    } else words.append(node);
  }
  outer.remove();
  for (const copy of copies) {
    if (!isEmpty(copy)) continue;
    // An empty line stays below a ruler or table, so that people can write there.
    const isEnd = !copy.nextElementSibling && copy.previousElementSibling?.matches('hr, table');
    if (!copy.querySelector(`.${SELECTION_MARK}`) && (isFormat || !isEnd)) copy.remove();
    else if (!isFormat) copy.replaceChildren(...copy.childNodes, make('br'));
  }
}

const isItem = (node: Node | null) => node?.nodeName === 'LI';

/** Whether a list holds anything but items. */
const isMixed = ({ childNodes }: Element) =>
  [...childNodes].some(
    (node) => !isItem(node) && (node instanceof Element || withoutMarks(node.nodeValue ?? '').trim()),
  );

/** Makes an item of what is between two items. An inner list moves into the item before it. */
function wrapInItems(list: Element): void {
  let item: Element | undefined;
  for (const node of [...list.childNodes]) {
    if (isItem(node)) item = undefined;
    else {
      const before = node.previousSibling;
      const isList = node instanceof Element && node.matches('ol, ul');
      if (!item) {
        item = isList && before instanceof Element ? before : make('li');
        if (item !== before) node.before(item);
      }
      item.append(node);
    }
  }
}

/** Whether the first visible node is text, beginning with this one and going on in the direction `beside`. */
function leadsToText(node: Node | null, beside: 'nextSibling' | 'previousSibling'): boolean {
  let near = node;
  while (near && isInvisible(near)) near = near[beside];
  return near instanceof Text || (near instanceof Element && near.matches(`a, ${INLINE_FORMATS}`));
}

/** Whether a paragraph follows bare words in an item. It has to become a line, since keys would not join the two. */
const isSecondLine = ({ previousSibling }: Element) => leadsToText(previousSibling, 'previousSibling');

function makeLine(paragraph: Element): void {
  paragraph.before(make('br'));
  if (leadsToText(paragraph.nextSibling, 'nextSibling')) paragraph.after(make('br'));
  paragraph.replaceWith(...paragraph.childNodes);
}

/** HTML parsers drop a line break at the beginning of a code block. */
const losesFirstBreak = ({ firstChild }: Element) =>
  firstChild instanceof Text && firstChild.data.startsWith('\n');

/** Replaces the line break at the beginning of a code block by an element, which HTML parsers keep. */
function keepFirstBreak(code: Element): void {
  // The first child may be the mark of the cursor.
  const line = [...code.childNodes].find((node) => node instanceof Text && node.data !== '') as Text;
  line.deleteData(0, 1);
  line.before(make('br'));
}

/** Removes the line breaks between rows and cells, which would count as selected words. */
function dropGaps(text: HTMLElement): void {
  for (const { childNodes } of text.querySelectorAll('table, tbody, tfoot, thead, tr')) {
    for (const node of [...childNodes]) if (node instanceof Text && !node.data.trim()) node.remove();
  }
}

export function mendNesting(editor: NoteEditor): void {
  const { editor: text } = editor;
  dropGaps(text);
  const findOuter = () => text.querySelector(MISPLACED)?.parentElement;
  const mixed = [...text.querySelectorAll('ol, ul')].filter(isMixed);
  const lines = [...text.querySelectorAll('li > p')].filter(isSecondLine);
  const links = [...text.querySelectorAll('a a')];
  const codes = [...text.querySelectorAll('pre')].filter(losesFirstBreak);
  if (!findOuter() && [...mixed, ...lines, ...links, ...codes].length === 0) return;
  keepSelectionWhile(editor, () => {
    for (const link of links) link.replaceWith(...link.childNodes);
    codes.forEach(keepFirstBreak);
    mixed.forEach(wrapInItems);
    for (let outer = findOuter(); outer; outer = findOuter()) liftBlocksOut(outer);
    for (const line of text.querySelectorAll('li > p')) if (isSecondLine(line)) makeLine(line);
  });
}

export function bindNesting(editor: NoteEditor): void {
  editor.e.on('afterCommand beforePopupClose', () => mendNesting(editor));
}
