/**
 * Converts what text processors, spreadsheets, mails and web pages put on the clipboard. The note gets the same headings, lists,
 * tables, links and pictures, in its own style.
 */
import { make } from '../../dom.ts';
import { applyFormats, copyInline, type Formats, isPreformatted, nodesIn } from './inline.ts';
import { itemOf, WordLists } from './wordLists.ts';

/** Elements that only hold others, and begin a new line. */
const LINES =
  'address, article, aside, body, caption, center, dd, details, div, dl, dt, fieldset, figcaption, figure, footer, form, header, li, main, nav, section, summary, tbody, td, th, thead, tfoot, tr';
const BLOCKS = `${LINES}, blockquote, h1, h2, h3, h4, h5, h6, hr, ol, p, pre, table, ul`;

const isBlock = (node: Node): node is HTMLElement =>
  node instanceof Element && (node.matches(BLOCKS) || node.querySelector(BLOCKS) !== null);

const TEXT_BLOCKS = /^(H[1-6]|P)$/;

/** Whether an element has neither text nor a picture. */
const isEmpty = (element: Element) => element.textContent.trim() === '' && !element.querySelector('img');

/** Copies what is in `source`. Lines that follow each other stay as close as they were: in one paragraph. */
export function fill(target: HTMLElement, source: Node, keepsSpacesOutside = false): void {
  const lists = new WordLists(target);
  let paragraph: HTMLElement | undefined;
  let isLineOver = false;

  const endLine = () => {
    // After a break, the line is over already.
    isLineOver = paragraph !== undefined && paragraph.lastChild?.nodeName !== 'BR';
  };
  const add = (copy: Node) => {
    // Between blocks, blanks only make the source legible.
    if (copy instanceof Text && /^[ \t\r\n]*$/.test(copy.data) && (!paragraph || isLineOver)) return;
    if (!paragraph) {
      paragraph = make('p');
      target.append(paragraph);
    } else if (isLineOver) paragraph.append(make('br'));
    isLineOver = false;
    paragraph.append(copy);
  };
  const visit = (node: Node, keepsSpaces: boolean) => {
    if (!isBlock(node)) {
      copyInline(node, keepsSpaces).forEach(add);
      if (paragraph && node.parentElement) copyDirection(paragraph, node.parentElement);
      return;
    }
    // Tables of notes have no titles, so these are lines above them.
    if (node instanceof HTMLTableElement && node.caption) visit(node.caption, keepsSpaces);
    const item = itemOf(node);
    const copy = item ? undefined : copyBlock(node);
    if (item) lists.add(item);
    else lists.end();
    if (copy) target.append(copy);
    if (item || copy) {
      paragraph = undefined;
      return;
    }
    endLine();
    const keepsSpacesInside = isPreformatted(node, keepsSpaces);
    for (const child of nodesIn(node)) visit(child, keepsSpacesInside);
    endLine();
  };
  const keepsSpaces =
    source instanceof HTMLElement ? isPreformatted(source, keepsSpacesOutside) : keepsSpacesOutside;
  for (const node of nodesIn(source)) visit(node, keepsSpaces);
}

/** Undefined for an element that only holds others. */
function copyBlock(element: HTMLElement): HTMLElement | undefined {
  const { tagName } = element;
  if (TEXT_BLOCKS.test(tagName)) return copyDirection(copyText(element), element);
  if (element instanceof HTMLTableElement) return copyDirection(copyTable(element), element);
  if (tagName === 'UL' || tagName === 'OL') return copyDirection(copyList(element), element);
  if (tagName === 'HR') return make('hr');
  if (tagName === 'PRE') return copyCode(element);
  if (tagName !== 'BLOCKQUOTE') return undefined;
  const quote = make('blockquote');
  fill(quote, element);
  return quote;
}

/** Copies the direction of a text that is written from right to left. */
function copyDirection(copy: HTMLElement, element: HTMLElement): HTMLElement {
  const around = element.closest<HTMLElement>('[dir], [style*="direction"]');
  if ((around?.style.direction || around?.dir) === 'rtl') copy.dir = 'rtl';
  return copy;
}

function align(copy: HTMLElement, element: HTMLElement): void {
  const side = element.style.textAlign || element.getAttribute('align') || '';
  if (/^(center|right)$/.test(side)) copy.style.textAlign = side;
}

function copyText(element: HTMLElement): HTMLElement {
  const copy = document.createElement(element.tagName);
  const keepsSpaces = isPreformatted(element, false);
  // Headings are bold in any case.
  const formats: Formats = element.tagName === 'P' ? [] : ['strong'];
  copy.append(...nodesIn(element).flatMap((node) => copyInline(node, keepsSpaces, formats)));
  if (isEmpty(copy)) copy.replaceChildren(make('br'));
  align(copy, element);
  return copy;
}

function copyCode(element: HTMLElement): HTMLElement {
  const code = make('pre');
  for (const end of element.querySelectorAll('br')) end.replaceWith('\n');
  code.textContent = element.textContent.replace(/\n$/, '');
  return code;
}

/** A single paragraph in a cell or an item needs no element of its own. */
function copyItemOrCell(tag: 'li' | 'td' | 'th', element: HTMLElement): HTMLElement {
  const copy = make(tag);
  fill(copy, element);
  const paragraphs = [...copy.children].filter(({ tagName }) => tagName === 'P');
  const [only] = paragraphs;
  if (only instanceof HTMLElement && paragraphs.length === 1 && copy.firstElementChild === only) {
    if (only.style.textAlign) copy.style.textAlign = only.style.textAlign;
    only.replaceWith(...applyFormats([...only.childNodes], element));
  }
  return copy;
}

function copyList(element: HTMLElement): HTMLElement {
  const list = element.tagName === 'OL' ? make('ol') : make('ul');
  if (element instanceof HTMLOListElement && list instanceof HTMLOListElement && element.start !== 1) {
    list.start = element.start;
  }
  for (const child of nodesIn(element)) {
    // Some pages have words between the items, others only separators, such as a bar.
    if (!(child instanceof HTMLElement)) {
      const text = child.textContent?.trim() ?? '';
      if (/[\p{L}\p{N}]/u.test(text)) list.append(make('li', '', text));
      continue;
    }
    // Some programs put a list beside the item that it belongs to.
    if (child.matches('ul, ol')) (list.lastElementChild ?? list).append(copyList(child));
    else list.append(copyItemOrCell('li', child));
  }
  return list;
}

function copyTable(element: HTMLTableElement): HTMLElement {
  const body = make('tbody');
  for (const row of element.rows) {
    const copies = [...row.cells].map((cell) => {
      const copy = copyItemOrCell(cell.tagName === 'TH' ? 'th' : 'td', cell);
      for (const name of ['colspan', 'rowspan']) {
        const value = Number(cell.getAttribute(name));
        if (value > 1) copy.setAttribute(name, String(value));
      }
      align(copy, cell);
      if (!copy.hasChildNodes()) copy.append(make('br'));
      return copy;
    });
    body.append(make('tr', '', ...copies));
  }
  return make('table', '', body);
}
