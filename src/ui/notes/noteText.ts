/** Turns what an editor shows into a note as topics store it: a whole HTML document in one line. */
import { DOWNLOAD } from '../../foundation/browser/uploadAddress.ts';
import { PERSON } from '../links/linkRows.ts';
import { restorePictures } from './pictureLinks.ts';

export const BLOCKS =
  'address, article, blockquote, div, dl, dt, dd, h1, h2, h3, h4, h5, h6, hr, li, ol, p, pre, table, tbody, thead, tfoot, tr, td, th, ul';

const isEdge = (node: Node | null): boolean =>
  node === null || (node instanceof Element && node.matches(BLOCKS));

/** Line breaks mean something in preformatted text only; elsewhere they are blanks, and nothing between two blocks. */
function collapseLineBreaks(body: HTMLElement): void {
  const texts = document.createTreeWalker(body, NodeFilter.SHOW_TEXT);
  const found: Text[] = [];
  while (texts.nextNode()) found.push(texts.currentNode as Text);
  for (const text of found) {
    if (!/[\r\n]/.test(text.data)) continue;
    if (text.parentElement?.closest('pre')) {
      const lines = text.data.split(/\r\n|[\r\n]/);
      text.replaceWith(
        ...lines.flatMap((line, at) => (at > 0 ? [document.createElement('br'), line] : [line])),
      );
    } else if (!text.data.trim() && (isEdge(text.previousSibling) || isEdge(text.nextSibling))) text.remove();
    else text.data = text.data.replace(/[ \t]*[\r\n][ \t\r\n]*/g, ' ');
  }
}

/** Whether there is anything to see: an editor that was emptied still holds a paragraph. */
const hasContent = (body: HTMLElement): boolean =>
  body.textContent.trim() !== '' || body.querySelector('img, hr, table') !== null;

/** Removes the breaks that browsers leave at the end of blocks while people type. They show nothing there. */
export function dropLastBreaks(body: ParentNode): void {
  for (const last of body.querySelectorAll('br:last-child')) {
    const { nextSibling, previousSibling: before, parentNode } = last;
    if (before && !nextSibling && before.nodeName !== 'BR' && isEdge(parentNode)) last.remove();
  }
}

/** A colon doesn't always follow a scheme: `HOST` matches a host with its port. */
const COMPLETE = /^([a-z][\w+.-]*:|[/#])/i;
const HOST = /^(localhost|[\w-]+\.[\w.-]+):\d/i;

/** Adds a scheme to a typed address, which would otherwise be relative to the editor's page. */
export function completeLink(typed: string): string {
  const address = typed.trim();
  if (COMPLETE.test(address) && !HOST.test(address)) return address;
  return PERSON.test(address) ? `mailto:${address}` : `http://${address}`;
}

function completeLinks(body: HTMLElement): void {
  for (const link of body.querySelectorAll('a[href]')) {
    link.setAttribute('href', completeLink(link.getAttribute('href') ?? ''));
  }
}

/** Stores pictures without the origin, as the service may get another name. Browsers add it to a picture that is dragged. */
function shortenPictures(body: HTMLElement): void {
  const { origin } = location;
  for (const picture of body.querySelectorAll(`img[src^="${origin}${DOWNLOAD}"]`)) {
    picture.setAttribute('src', (picture.getAttribute('src') ?? '').slice(origin.length));
  }
}

/** The note as a topic keeps it; empty when there is nothing to keep. */
export function toStored(html: string): string {
  const { body } = new DOMParser().parseFromString(html, 'text/html');
  if (!hasContent(body)) return '';
  restorePictures(body);
  dropLastBreaks(body);
  collapseLineBreaks(body);
  completeLinks(body);
  shortenPictures(body);
  return `<html><body>${body.innerHTML.replace(/[\r\n]+/g, ' ')}</body></html>`;
}
