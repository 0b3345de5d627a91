/** The frame of the pages that the service writes itself. */
import { look } from '../../src/foundation/colors/look.ts';
import { LIST_STYLE } from './listStyle.ts';
import { LOGO, LOGO_ADDRESS } from './logo.ts';

const ESCAPES: Record<string, string> = {
  '&': '&amp;',
  '<': '&lt;',
  '>': '&gt;',
  '"': '&quot;',
  "'": '&#39;',
};
export const escapeHtml = (text: string): string =>
  text.replace(/[&<>"']/g, (letter) => ESCAPES[letter] ?? letter);

export const htmlPage = (content: string): string => `<!doctype html>
<html lang="en">
<head>
<meta charset="utf-8">
<title>Tessaly</title>
<meta name="viewport" content="width=device-width, initial-scale=1">
<meta name="theme-color" content="${look.canvas}">
<link rel="icon" href="${escapeHtml(LOGO_ADDRESS)}">
<style>${LIST_STYLE}</style>
</head>
<body>
${content.trim()}
</body>
</html>
`;

/** For people who have followed an address that leads to nothing. */
export const refusalPage = (message: string): string =>
  htmlPage(
    `<main class="none">${LOGO}<h2>${escapeHtml(message)}</h2><p><a href="/UserSpace/Index">To the maps</a></p></main>`,
  );
