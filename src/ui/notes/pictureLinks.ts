import { cleanHtml } from '../../foundation/texts/cleanHtml.ts';
import { make } from '../dom.ts';

const wordsFor = ({ alt }: HTMLImageElement) => alt.trim() || 'Picture';

const parse = (html: string) => new DOMParser().parseFromString(html, 'text/html').body;

/**
 * Puts links with their descriptions in the place of pictures that other websites keep. Exported pages may not load these, so that
 * whoever made one doesn't learn who reads it.
 */
export function withPictureLinks(note: string): string {
  const body = parse(note);
  for (const picture of body.querySelectorAll<HTMLImageElement>('img[src^="http" i]')) {
    const link = picture.closest('a[href]') ? make('span') : Object.assign(make('a'), { href: picture.src });
    link.dataset.picture = picture.outerHTML;
    link.append(wordsFor(picture));
    picture.replaceWith(link);
  }
  return body.innerHTML;
}

/** Puts the pictures back for storing, since other pages can show them. A link stays where somebody has changed its words. */
export function restorePictures(body: HTMLElement): void {
  for (const link of body.querySelectorAll<HTMLElement>('[data-picture]')) {
    const picture = parse(cleanHtml(link.dataset.picture ?? '')).querySelector('img');
    if (picture && link.textContent === wordsFor(picture)) link.replaceWith(picture);
    else delete link.dataset.picture;
  }
}
