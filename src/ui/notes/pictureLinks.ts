import { make } from '../dom.ts';

/**
 * Puts links with their descriptions in the place of pictures that other websites keep. Exported pages may not load these, so that
 * whoever made one doesn't learn who reads it.
 */
export function withPictureLinks(note: string): string {
  const { body } = new DOMParser().parseFromString(note, 'text/html');
  for (const picture of body.querySelectorAll<HTMLImageElement>('img[src^="http" i]')) {
    const { alt, src: href } = picture;
    const words = alt || 'Picture';
    picture.replaceWith(picture.closest('a') ? words : Object.assign(make('a', '', words), { href }));
  }
  return body.innerHTML;
}
