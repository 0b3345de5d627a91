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

/** Found in texts that are not UTF-8 or declare another encoding: bytes without a letter, and the declaration. */
const OTHER_ENCODING = /[\0\uFFFD]|^\s*<\?xml[^>]*\sencoding\s*=\s*["'](?!utf-8)/i;
/** With this letter, old mail programs switch to another alphabet. */
const ESCAPE = '\x1B';

/** Reads a text file in its own encoding. A byte order mark, which spreadsheets write, counts more than any declaration. */
export async function readText(file: Blob): Promise<string> {
  const readAs = (encoding?: string) => read((reader) => reader.readAsText(file, encoding));
  const text = await readAs();
  if (!OTHER_ENCODING.test(text) && !text.includes(ESCAPE)) return text;
  const { encodingOf } = await import('./oldEncodings.ts');
  return readAs(encodingOf(new Uint8Array(await file.arrayBuffer()), text));
}

export const readDataUrl = (file: Blob): Promise<string> => read((reader) => reader.readAsDataURL(file));

/** The Base64 text of a file; the header before it differs from browser to browser. */
export async function readBase64(file: Blob): Promise<string> {
  const address = await readDataUrl(file);
  return address.slice(address.indexOf(',') + 1);
}
