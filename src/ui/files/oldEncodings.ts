/** Finds the encoding of a text that may not be UTF-8. If it declares none, it is guessed: older programs used that of their country. */

/** Syllables that every Japanese text contains. */
const KANA = /[ぁ-んァ-ヴ]/g;
const SMALL_CYRILLIC = /[а-яёіїєґ]/g;
const SMALL_GREEK = /[α-ωάέήίόύώ]/g;
/** Several bytes beyond ASCII in a row, as in words of other scripts. Words in Latin letters have single ones. */
const WORDS = /[\x80-\xFF]{3,}/g;
const RUNS = /[\x80-\xFF]+/g;

const JAPANESE = ['shift_jis', 'euc-jp'];
/** Encodings and their small letters. Read in a wrong one of these, small letters turn into capitals or signs. */
const ALPHABETS = [
  ['windows-1251', SMALL_CYRILLIC],
  ['koi8-u', SMALL_CYRILLIC],
  ['ibm866', SMALL_CYRILLIC],
  // Without the Ukrainian letters, since Greek texts contain their bytes.
  ['iso-8859-5', /[а-яё]/g],
  ['windows-1253', SMALL_GREEK],
] as const;

/** The accented letters of single languages. Read in the wrong encoding, a text has letters of several languages. */
const LATIN = [
  ['windows-1252', 'äöüß'],
  ['windows-1252', 'àâæçéèêëîïôœùûüÿ'],
  ['windows-1252', 'áéíñóúü'],
  ['windows-1252', 'àáâãçéêíóôõú'],
  ['windows-1252', 'àéèìíòóù'],
  ['windows-1252', 'åäæéöø'],
  ['windows-1252', 'áæðéíóöúýþ'],
  ['windows-1250', 'ąćęłńóśźż'],
  ['windows-1250', 'áčďéěíňóřšťúůýž'],
  ['windows-1250', 'áäčďéíĺľňóôŕšťúýž'],
  ['windows-1250', 'áéíóöőúüű'],
  ['windows-1250', 'ćčđšž'],
  ['windows-1250', 'ăâîşţ'],
] as const;
/** Bytes that are letters in one encoding and signs such as "³" in another. Those in the middle of a word must be letters. */
const SIGNS = /(?<![a-z\xc0-\xff])[\xa0-\xbf]|[\xa0-\xbf](?![a-z\xc0-\xff])/gi;

/** For texts in Latin letters, whose words have only single bytes beyond ASCII. */
function latinEncoding(raw: string): string {
  const bytes = Uint8Array.from(raw.replace(SIGNS, ''), (char) => char.charCodeAt(0));
  const counts = LATIN.map(([encoding, letters]) => {
    const text = new TextDecoder(encoding).decode(bytes).toLowerCase();
    return Array.from(text).filter((char) => letters.includes(char)).length;
  });
  return LATIN[counts.indexOf(Math.max(...counts))]?.[0] ?? 'windows-1252';
}

/** How many bytes are looked at. */
const LOOKED_AT = 20_000;

function guessEncoding(bytes: Uint8Array): string {
  const start = bytes.subarray(0, LOOKED_AT);
  const most = start.filter((byte) => byte > 0x7f).length;
  const count = (encoding: string, letters: RegExp) => {
    try {
      // `stream` accepts a last letter that is cut off.
      const text = new TextDecoder(encoding, { fatal: true }).decode(start, { stream: true });
      return text.match(letters)?.length ?? 0;
    } catch {
      return 0;
    }
  };
  const japanese = JAPANESE.find((encoding) => count(encoding, KANA) > most / 10);
  if (japanese) return japanese;
  const raw = Array.from(start, (byte) => String.fromCharCode(byte)).join('');
  const inWords = (raw.match(WORDS) ?? []).join('').length;
  if (inWords < most / 2) return latinEncoding(raw);
  const counts = ALPHABETS.map(([encoding, letters]) => count(encoding, letters));
  const highest = Math.max(...counts);
  if (highest > 0.55 * most) return ALPHABETS[counts.indexOf(highest)]?.[0] ?? 'windows-1252';
  // Chinese signs are pairs of bytes beyond ASCII, but in Big5 the second one is often in ASCII, which leaves runs of odd length.
  const runs = raw.match(RUNS) ?? [];
  return runs.filter(({ length }) => length % 2 === 1).length > runs.length / 10 ? 'big5' : 'gb18030';
}

/** In bytes: long enough for an XML declaration. */
const START = 200;

/** Encodings by the first two bytes, for XML files in UTF-16 without a byte order mark. */
const WIDE = new Map([
  ['<\0', 'utf-16le'],
  ['\0<', 'utf-16be'],
]);

/** The encoding that an XML file declares; undefined for others, which are then read as UTF-8. */
function declaredEncoding(bytes: Uint8Array): string | undefined {
  const start = String.fromCharCode(...bytes.subarray(0, START));
  const declared = /^\s*<\?xml[^>]*\sencoding\s*=\s*["']([^"']+)/.exec(start)?.[1];
  // A declaration that can be read byte by byte is not in UTF-16, even if it says so.
  return declared?.toLowerCase().startsWith('utf-16') ? undefined : (declared ?? WIDE.get(start.slice(0, 2)));
}

/** By these escape sequences, old mail programs switch to Japanese, which they then write in ASCII letters. */
const isJapaneseMail = (text: string): boolean => text.includes('\x1B$B') || text.includes('\x1B$@');

/** Whether a text read as UTF-8 is right but for a few broken letters. Bytes of other encodings may be valid UTF-8 by chance. */
function isUtf8(text: string): boolean {
  const broken = text.match(/\uFFFD/g)?.length ?? 0;
  const whole = text.match(/[^\0-\x7F\uFFFD]/g)?.length ?? 0;
  return broken === 0 || (whole > 0 && (broken < 3 || broken < whole / 4));
}

/** Takes the file's bytes, and its text when it is read as UTF-8. Undefined if that is right. */
export function encodingOf(bytes: Uint8Array, text: string): string | undefined {
  if (isJapaneseMail(text)) return 'iso-2022-jp';
  return declaredEncoding(bytes) ?? (isUtf8(text) ? undefined : guessEncoding(bytes));
}
