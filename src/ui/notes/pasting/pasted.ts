import { cleanHtml } from '../../../foundation/texts/cleanHtml.ts';
import { make } from '../../dom.ts';
import { fill } from './fromHtml.ts';
import { fromPlainText } from './plainText.ts';
import { applyStyleSheets } from './styleSheets.ts';

/** Marks HTML that was copied from a note, and can be pasted as it is. */
export const OWN = 'data-from-note';

interface Pasted {
  readonly html: string;
  /** Pictures, in most cases. */
  readonly files: readonly File[];
}

/** What a clipboard or the mouse brings into a note. */
export function readPasted(data: DataTransfer): Pasted {
  const source = new DOMParser().parseFromString(data.getData('text/html'), 'text/html');
  const { body } = source;
  const own = body.querySelector(`[${OWN}]`);
  if (own) return { html: cleanHtml(own.innerHTML), files: [] };
  // Safari copies blanks beside a link or a format as non-breaking ones, which it marks. Editors of code on a Mac mark indents, too.
  for (const blank of body.querySelectorAll('.Apple-converted-space'))
    if (blank.textContent.length === 1) blank.replaceWith(' ');
  body.normalize();
  applyStyleSheets(source);
  const content = make('div');
  fill(content, body);
  // Office programs put a picture of a copied text beside it, which nobody wants.
  const hasWords = content.textContent.trim() !== '';
  if (!hasWords && data.files.length > 0) return { html: '', files: [...data.files] };
  if (!hasWords && !content.querySelector('img'))
    content.replaceChildren(...fromPlainText(data.getData('text/plain')));
  // A line below a table, so that people can write on there.
  if (content.lastElementChild?.tagName === 'TABLE') content.append(make('p', '', make('br')));
  return { html: cleanHtml(content.innerHTML), files: [] };
}
