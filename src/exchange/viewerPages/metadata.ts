/** What search engines and previews read of an exported page. */
import type { PMapDocument } from '../../model/live/map.ts';
import { rootsOf } from '../../model/live/walks.ts';

const CODES: Readonly<Record<string, string>> = {
  '&': '&amp;',
  '"': '&quot;',
  "'": '&#39;',
  '<': '&lt;',
  '>': '&gt;',
};

/** Half of a character, which a cut text may end on, has no place in a file. */
const encode = (text: string): string =>
  text.replace(/[&"'<>]|\p{Surrogate}/gu, (character) => CODES[character] ?? '');

/** By the names of their places in a template, ready for HTML. */
export function metadataOf(map: PMapDocument, now = new Date()): Record<string, string> {
  const roots = rootsOf(map);
  const [first] = roots;
  const title = first ? encode(first.text.getValue()) : 'Tessaly';
  const topics = [...roots, ...roots.flatMap(({ children }) => children)];
  return {
    title,
    type: 'CreativeWork',
    headline: title,
    alternativeHeadline: title,
    datePublished: now.toISOString(),
    description: title,
    articleBody: topics.map(({ text }) => `${encode(text.getValue()).replaceAll(',', ' ')},`).join(''),
  };
}
