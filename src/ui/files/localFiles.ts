import { byId } from '../dom.ts';

/** Calls `take` with each file that is chosen in a file field of the page, and returns the field. */
export function fileChooser(id: string, take: (file: File | undefined) => void): HTMLInputElement {
  const input = byId(id) as HTMLInputElement;
  input.addEventListener('change', () => {
    take(input.files?.[0]);
    // Otherwise, choosing the same file again would fire no `change`.
    input.value = '';
  });
  return input;
}

function read(start: (reader: FileReader) => void): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve(String(reader.result));
    reader.onerror = () => reject(reader.error);
    start(reader);
  });
}

/** In bytes: long enough for an XML declaration. */
const START = 200;

/** Encodings by the first two bytes, for XML files in UTF-16 without a byte order mark. */
const WIDE = new Map([
  ['<\0', 'utf-16le'],
  ['\0<', 'utf-16be'],
]);

/** The encoding that an XML file declares; undefined for others, which are then read as UTF-8. */
async function declaredEncoding(file: Blob): Promise<string | undefined> {
  const start = String.fromCharCode(...new Uint8Array(await file.slice(0, START).arrayBuffer()));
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

/** Reads a text file in its own encoding. A byte order mark, which spreadsheets write, counts more than any declaration. */
export async function readText(file: Blob): Promise<string> {
  const readAs = (encoding?: string) => read((reader) => reader.readAsText(file, encoding));
  const declared = await declaredEncoding(file);
  const text = await readAs(declared);
  if (isJapaneseMail(text)) return readAs('iso-2022-jp');
  if (declared || isUtf8(text)) return text;
  const { guessEncoding } = await import('./oldEncodings.ts');
  return readAs(guessEncoding(new Uint8Array(await file.arrayBuffer())));
}

export const readDataUrl = (file: Blob): Promise<string> => read((reader) => reader.readAsDataURL(file));

/** The Base64 text of a file; the header before it differs from browser to browser. */
export async function readBase64(file: Blob): Promise<string> {
  const address = await readDataUrl(file);
  return address.slice(address.indexOf(',') + 1);
}
