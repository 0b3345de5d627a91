/** The texts of an exported page that search engines and link previews read. */
import type { MindMap } from '../../model/live/map.ts';
import { rootsOf } from '../../model/live/walks.ts';

const CODES: Readonly<Record<string, string>> = {
  '&': '&amp;',
  '"': '&quot;',
  "'": '&#39;',
  '<': '&lt;',
  '>': '&gt;',
};

/** Escapes HTML, and removes half characters (lone surrogates), with which a shortened text may end. */
const encode = (text: string): string =>
  text.replace(/[&"'<>]|\p{Surrogate}/gu, (character) => CODES[character] ?? '');

/** The texts by the names of their placeholders in a template, escaped for HTML. */
export function metadataOf(map: MindMap, now = new Date()): Record<string, string> {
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
