import { expect, test } from 'vitest';
import { cleanHtml } from './cleanHtml.ts';

test('formats, tables and pictures of a note stay', () => {
  const note =
    '<h2 style="color: red;">Soil</h2><ul><li>clay</li></ul><table><tbody><tr><td>1</td></tr></tbody></table>';
  expect(cleanHtml(note)).toBe(note);
  expect(cleanHtml('<img src="data:image/png;base64,AA==">')).toContain('src="data:image/png;base64,AA=="');
});

test.each([
  '<img src="x" onerror="hit()">',
  '<script>hit()</script>',
  '<a href="javascript:hit()">go</a>',
  '<svg><animate onbegin="hit()"></animate></svg>',
  '<iframe srcdoc="hit()"></iframe>',
  '<form action="hit()"><input name="hit()"></form>',
])('nothing that can act gets in: %s', (html) => {
  expect(cleanHtml(html)).not.toContain('hit()');
});

test('links open without a handle on the page', () => {
  expect(cleanHtml('<a href="https://a.example/">go</a>')).toBe(
    '<a href="https://a.example/" target="_blank" rel="noopener noreferrer">go</a>',
  );
});
