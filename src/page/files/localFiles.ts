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
