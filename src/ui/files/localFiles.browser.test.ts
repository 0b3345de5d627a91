/*
 * Checks that readText finds the encoding of a file from its bytes, its byte order mark or its XML
 * declaration, and returns the text without the mark. Small helpers build the bytes, and one table
 * pairs them with the expected text.
 */
import { expect, test } from 'vitest';
import { readText } from './localFiles.ts';

/**
 * Gives one byte for each character, so it suits characters up to \xff only: a typed "€" (U+20AC)
 * would be cut to the byte AC.
 */
const latin = (text: string) => Uint8Array.from(text, (char) => char.charCodeAt(0));
const utf8 = (text: string) => new TextEncoder().encode(text);
/** Two bytes for each letter, the low one first. */
const wide = (text: string) => new Uint8Array(Uint16Array.from(text, (char) => char.charCodeAt(0)).buffer);

/** Two digits for each byte. */
const hex = (digits: string) =>
  Uint8Array.from(digits.match(/../g) ?? [], (byte) => Number.parseInt(byte, 16));

/**
 * The é shows which encoding was used, as it is the byte E9 in ISO-8859-1 but C3 A9 in UTF-8.
 */
const declared = (encoding: string) => `<?xml version="1.0" encoding="${encoding}"?><a>é</a>`;

// Where nothing is declared, the bytes must decide: a lone E9 before a space is not valid UTF-8,
// so "Caf\xe9 \x80" is read as Windows text, where 80 is "€". One broken letter beside a valid é
// does not change the encoding, and becomes U+FFFD. A mark outweighs the declaration: read as
// ISO-8859-1, the bytes C3 A9 would give "Ã©". An unknown or impossible declaration is passed
// over, since a declaration legible in single bytes cannot be in UTF-16.
test.each<[string, Uint8Array<ArrayBuffer>, string]>([
  ['without a word about it', utf8('é'), 'é'],
  ['of an older program, without a word about it', latin('Caf\xe9 \x80'), 'Café €'],
  [
    'of an old program for Windows in Polish',
    latin('Plan podr\xf3\xbfy:\nko\x9cci\xf3\xb3, mas\xb3o'),
    'Plan podróży:\nkościół, masło',
  ],
  [
    'of one in Czech',
    latin('N\xe1kup: ml\xe9ko, ho\xf8\xe8ice, sklen\xecn\xfd d\x9eb\xe1n'),
    'Nákup: mléko, hořčice, skleněný džbán',
  ],
  [
    'of one in Danish',
    latin('K\xf8b br\xf8d, \xe6bler og 2 m\xb3 sand til \xa35'),
    'Køb brød, æbler og 2 m³ sand til £5',
  ],
  ['of one in Spanish', latin('\xbfQu\xe9 ma\xf1ana? 1\xaa cita'), '¿Qué mañana? 1ª cita'],
  [
    'of an old program for Windows in Russian',
    hex('caf3efe8f2fc20b8ebeaf32c20eceeebeeeaee20e820f5ebe5e1'),
    'Купить ёлку, молоко и хлеб',
  ],
  [
    'of an old program for Unix in Russian',
    hex('ebd5d0c9d4d820a3cccbd52c20cdcfcccfcbcf20c920c8ccc5c2'),
    'Купить ёлку, молоко и хлеб',
  ],
  [
    'of an old program for DOS in Russian',
    hex('8ae3afa8e2ec20f1abaae32c20acaeabaeaaae20a820e5aba5a1'),
    'Купить ёлку, молоко и хлеб',
  ],
  [
    'of an old program for Windows in Japanese',
    hex('948382a295a8838a835883670a82e882f182b282c683708393'),
    '買い物リスト\nりんごとパン',
  ],
  [
    'of an old program for Windows in Greek',
    latin(
      '\xd4\xe1\xee\xdf\xe4\xe9 \xf3\xf4\xe7\xed \xc1\xe8\xde\xed\xe1\n\xee\xe5\xed\xef\xe4\xef\xf7\xe5\xdf\xef',
    ),
    'Ταξίδι στην Αθήνα\nξενοδοχείο',
  ],
  [
    'of an old program in Chinese',
    latin('\xce\xd2\xc3\xc7\xb5\xc4\xbb\xa8\xd4\xb0\n\xb4\xba\xcc\xec\xa3\xac\xcf\xc4\xcc\xec'),
    '我们的花园\n春天，夏天',
  ],
  [
    'of an old program in the Chinese of Taiwan',
    latin('\xbe\xc7\xb2\xdf\xadp\xb5e\xa1G\xbc\xc6\xbe\xc7\xa1B\xaa\xab\xb2z\n\xae\xc8\xa6\xe6'),
    '學習計畫：數學、物理\n旅行',
  ],
  [
    'of an old program for Unix in Japanese',
    hex('c7e3a4a4caaaa5eaa5b9a5c80aa4eaa4f3a4b4a4c8a5d1a5f3'),
    '買い物リスト\nりんごとパン',
  ],
  [
    'of an old program for Unix in Ukrainian',
    hex('b7d6c12c20d7cfc4c120d4c120cbd7c9d4cbc920c4cf20ebc9a4d7c1'),
    'Їжа, вода та квитки до Києва',
  ],
  [
    'in the Russian encoding of the standard',
    hex('bae3dfd8e2ec20f1dbdae32c20dcdedbdedade20d820e5dbd5d1'),
    'Купить ёлку, молоко и хлеб',
  ],
  [
    'of an old mail program in Japanese',
    hex('1b2442476324244a2a256a253925481b28420a1b2442246a247324342448255125731b2842'),
    '買い物リスト\nりんごとパン',
  ],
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
  // All rows use the same file name, even those with plain text, so the name cannot explain a
  // difference between them.
  expect(await readText(new File([bytes], 'a.xml'))).toBe(text);
});
