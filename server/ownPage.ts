// The frame of the pages that the service writes itself.
import { look } from '../src/foundation/look.ts';
import { LIST_STYLE } from './listStyle.ts';

const ESCAPES: Record<string, string> = {
  '&': '&amp;',
  '<': '&lt;',
  '>': '&gt;',
  '"': '&quot;',
  "'": '&#39;',
};
export const escapeHtml = (text: string): string =>
  text.replace(/[&<>"']/g, (letter) => ESCAPES[letter] ?? letter);

/** A small map: the product's sign, and the picture of a map that has none yet. */
const BRANCHES: readonly [string, number][] = [
  ['#e66665', 10],
  ['#f47e43', 24],
  ['#076bb6', 38],
];
const branches = BRANCHES.map(
  ([color, y]) =>
    `<path fill="none" stroke="${color}" stroke-width="3" d="M17 24C29 24 22 ${y} 34 ${y}"/><rect x="31" y="${y - 5}" width="15" height="10" rx="4" fill="${color}"/>`,
).join('');
export const SIGN = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 48 48" aria-hidden="true">${branches}<rect x="2" y="17" width="19" height="14" rx="5.5" fill="${look.ink}"/></svg>`;
const ICON = `data:image/svg+xml,${encodeURIComponent(SIGN)}`;

export const ownPage = (content: string): string => `<!doctype html>
<html lang="en">
<head>
<meta charset="utf-8">
<title>Tessaly</title>
<meta name="viewport" content="width=device-width, initial-scale=1">
<meta name="theme-color" content="${look.canvas}">
<link rel="icon" href="${escapeHtml(ICON)}">
<style>${LIST_STYLE}</style>
</head>
<body>
${content.trim()}
</body>
</html>
`;

/** For people who have followed an address that leads to nothing. */
export const refusalPage = (message: string): string =>
  ownPage(
    `<main class="none">${SIGN}<h2>${escapeHtml(message)}</h2><p><a href="/UserSpace/Index">To the maps</a></p></main>`,
  );
