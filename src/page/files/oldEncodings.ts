/** The encoding of a text that is not UTF-8 and doesn't say what it is: older programs wrote as their country did. */

/** Japanese has these syllables between its signs, whatever it is about. */
const KANA = /[ぁ-んァ-ヴ]/g;
const SMALL_CYRILLIC = /[а-яёіїєґ]/g;
const SMALL_GREEK = /[α-ωάέήίόύώ]/g;
/** Whole words of such letters; Western ones have them one by one. */
const WORDS = /[\x80-\xFF]{3,}/g;
const RUNS = /[\x80-\xFF]+/g;

const JAPANESE = ['shift_jis', 'euc-jp'];
/** In the wrong one of these, small letters are large ones or signs. */
const ALPHABETS = [
  ['windows-1251', SMALL_CYRILLIC],
  ['koi8-u', SMALL_CYRILLIC],
  ['ibm866', SMALL_CYRILLIC],
  // Greek letters stand where this one has the Ukrainian ones.
  ['iso-8859-5', /[а-яё]/g],
  ['windows-1253', SMALL_GREEK],
] as const;

/** What languages with Latin letters have besides the plain ones. In the wrong encoding, these are those of several languages. */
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
/** Where one encoding has letters, another one has signs such as "³", but not in the middle of a word. */
const SIGNS = /(?<![a-z\xc0-\xff])[\xa0-\xbf]|[\xa0-\xbf](?![a-z\xc0-\xff])/gi;

/** For texts with single letters of that kind in their words. */
function latinEncoding(raw: string): string {
  const bytes = Uint8Array.from(raw.replace(SIGNS, ''), (char) => char.charCodeAt(0));
  const counts = LATIN.map(([encoding, letters]) => {
    const text = new TextDecoder(encoding).decode(bytes).toLowerCase();
    return Array.from(text).filter((char) => letters.includes(char)).length;
  });
  return LATIN[counts.indexOf(Math.max(...counts))]?.[0] ?? 'windows-1252';
}

/** So many bytes are enough to tell. */
const LOOKED_AT = 20_000;

export function guessEncoding(bytes: Uint8Array): string {
  const start = bytes.subarray(0, LOOKED_AT);
  const most = start.filter((byte) => byte > 0x7f).length;
  const count = (encoding: string, letters: RegExp) => {
    try {
      // More may follow, so that the last letter need not be whole.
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
  // Chinese signs are pairs of such bytes. In the encoding of Taiwan, the second one is often that of a Latin letter.
  const runs = raw.match(RUNS) ?? [];
  return runs.filter(({ length }) => length % 2 === 1).length > runs.length / 10 ? 'big5' : 'gb18030';
}
