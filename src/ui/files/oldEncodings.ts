/** Guesses the encoding of a text that is not UTF-8 and declares none: older programs used the encoding of their country. */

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

export function guessEncoding(bytes: Uint8Array): string {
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
