import { make } from '../dom.ts';

/** Lets the browser save a text or bytes as a file. */
export function saveAs(name: string, type: string, content: BlobPart): void {
  const address = URL.createObjectURL(new Blob([content], { type }));
  const link = make('a');
  link.href = address;
  link.download = name;
  link.click();
  // The browser has taken the address over once this turn is done.
  setTimeout(() => URL.revokeObjectURL(address));
}

export function readDataUrl(file: File): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve(String(reader.result));
    reader.onerror = () => reject(reader.error);
    reader.readAsDataURL(file);
  });
}

/** The Base64 text of a file; the header before it differs from browser to browser. */
export async function readBase64(file: File): Promise<string> {
  const address = await readDataUrl(file);
  return address.slice(address.indexOf(',') + 1);
}
