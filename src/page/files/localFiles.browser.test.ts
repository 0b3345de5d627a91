import { expect, test } from 'vitest';
import { readText } from './localFiles.ts';

const latin = (text: string) => Uint8Array.from(text, (char) => char.charCodeAt(0));
const utf8 = (text: string) => new TextEncoder().encode(text);
/** Two bytes for each letter, the low one first. */
const wide = (text: string) => new Uint8Array(Uint16Array.from(text, (char) => char.charCodeAt(0)).buffer);

const declared = (encoding: string) => `<?xml version="1.0" encoding="${encoding}"?><a>é</a>`;

test.each<[string, Uint8Array<ArrayBuffer>, string]>([
  ['without a word about it', utf8('é'), 'é'],
  ['of an older program, without a word about it', latin('Caf\xe9 \x80'), 'Café €'],
  ['with a broken letter among others', Uint8Array.of(...utf8('é'), 0xe9), 'é\uFFFD'],
  ['with a declared encoding', latin(declared('ISO-8859-1')), declared('ISO-8859-1')],
  [
    'with a mark that the declaration belies',
    utf8(`\uFEFF${declared('ISO-8859-1')}`),
    declared('ISO-8859-1'),
  ],
  ['with an encoding that nobody knows', utf8(declared('x-none')), declared('x-none')],
  ['with a declaration that cannot be true', utf8(declared('UTF-16')), declared('UTF-16')],
  ['with wide letters', wide(`\uFEFFé`), 'é'],
  ['with wide letters and no mark', wide(declared('UTF-16')), declared('UTF-16')],
])('a file %s', async (_, bytes, text) => {
  expect(await readText(new File([bytes], 'a.xml'))).toBe(text);
});
