/** The encoding of a text that is not UTF-8 and doesn't say what it is: older programs wrote as their country did. */

/** Japanese has these syllables between its signs, whatever it is about. */
const KANA = /[ぁ-んァ-ヴ]/g;
/** In the wrong one of its encodings, small letters are large ones or signs. */
const SMALL_CYRILLIC = /[а-яёіїєґ]/g;
/** Whole words of such letters; Western ones have them one by one. */
const WORDS = /[\x80-\xFF]{3,}/g;

const JAPANESE = ['shift_jis', 'euc-jp'];
const CYRILLIC = ['windows-1251', 'koi8-u', 'ibm866', 'iso-8859-5'];

/** Old mail programs switch to Japanese signs by this, and then write them in plain letters. */
export const isJapaneseMail = (text: string): boolean => text.includes('\x1B$B') || text.includes('\x1B$@');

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
  if (inWords < most / 2) return 'windows-1252';
  const counts = CYRILLIC.map((encoding) => count(encoding, SMALL_CYRILLIC));
  return CYRILLIC[counts.indexOf(Math.max(...counts))] ?? 'windows-1252';
}
