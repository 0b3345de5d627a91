/** The parts of an address; undefined if the text is none. The browser's own `URL.canParse` is missing in Safari 16. */
export function parseAddress(text: string, base?: string): URL | undefined {
  try {
    return new URL(text, base);
  } catch {
    return undefined;
  }
}
