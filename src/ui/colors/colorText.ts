/** Any of "RRGGBB", "RRGGBBAA" and "RGB", with or without "#" or "0x", as eight lower-case hex digits, opacity last. */
export function readColor(text: string): string | undefined {
  const digits = text
    .trim()
    // A double click selects a code without its "#", and the one that is pasted there brings its own.
    .replace(/^#?(#|0x)/i, '')
    .toLowerCase();
  if (/^[0-9a-f]{8}$/.test(digits)) return digits;
  if (/^[0-9a-f]{6}$/.test(digits)) return `${digits}ff`;
  if (/^[0-9a-f]{3}$/.test(digits)) return `${digits.replace(/./g, '$&$&')}ff`;
  return undefined;
}
