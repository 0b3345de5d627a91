import { byId } from '../dom.ts';

/** Tells which file was chosen in a file field of the page, and answers the field. */
export function fileChooser(id: string, take: (file: File | undefined) => void): HTMLInputElement {
  const input = byId(id) as HTMLInputElement;
  input.addEventListener('change', () => {
    take(input.files?.[0]);
    // The same file may be chosen again.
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

/** Long enough for an XML declaration. */
const START = 200;

/** By the first bytes, for files in UTF-16 without a byte order mark. */
const WIDE = new Map([
  ['<\0', 'utf-16le'],
  ['\0<', 'utf-16be'],
]);

/** The encoding in which an XML file says that it is written; none for others, which are then taken for UTF-8. */
async function declaredEncoding(file: Blob): Promise<string | undefined> {
  const start = String.fromCharCode(...new Uint8Array(await file.slice(0, START).arrayBuffer()));
  const declared = /^\s*<\?xml[^>]*\sencoding\s*=\s*["']([^"']+)/.exec(start)?.[1];
  // Whoever can read this one letter after the other does not have wide letters, whatever it says.
  return declared?.toLowerCase().startsWith('utf-16') ? undefined : (declared ?? WIDE.get(start.slice(0, 2)));
}

/** Old mail programs switch to Japanese signs by this, and then write them in plain letters. */
const isJapaneseMail = (text: string): boolean => text.includes('\x1B$B') || text.includes('\x1B$@');

/** Whether no more than a few letters are broken. Bytes that mean something else may look like letters by chance. */
function isUtf8(text: string): boolean {
  const broken = text.match(/\uFFFD/g)?.length ?? 0;
  const whole = text.match(/[^\0-\x7F\uFFFD]/g)?.length ?? 0;
  return broken === 0 || (whole > 0 && (broken < 3 || broken < whole / 4));
}

/** A byte order mark, which spreadsheets write, counts more than any declaration. */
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
