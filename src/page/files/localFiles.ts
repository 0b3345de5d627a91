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

function read(file: File, how: 'readAsText' | 'readAsDataURL'): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve(String(reader.result));
    reader.onerror = () => reject(reader.error);
    reader[how](file);
  });
}

/** Spreadsheets write UTF-16, which `file.text()` may not know. */
export const readText = (file: File): Promise<string> => read(file, 'readAsText');

export const readDataUrl = (file: File): Promise<string> => read(file, 'readAsDataURL');

/** The Base64 text of a file; the header before it differs from browser to browser. */
export async function readBase64(file: File): Promise<string> {
  const address = await readDataUrl(file);
  return address.slice(address.indexOf(',') + 1);
}
