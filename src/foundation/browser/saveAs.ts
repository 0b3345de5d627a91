/** Most bytes of a file's name. File systems take 255, and browsers may add a number. */
const MAX_BYTES = 200;

/**
 * Shortens the name of a file, since browsers save nothing under a name that is too long. The ending stays, also one like
 * " (editable).html".
 */
export function shortName(name: string): string {
  const ending = /( \(\w+\))?\.\w+$/.exec(name)?.[0] ?? '';
  const letters = [...name.slice(0, name.length - ending.length)].slice(0, MAX_BYTES);
  while (new TextEncoder().encode(letters.join('')).length > MAX_BYTES) letters.pop();
  return letters.join('').trimEnd() + ending;
}

/** Lets the browser save a text or bytes as a file. */
export function saveAs(name: string, mediaType: string, content: BlobPart): void {
  const address = URL.createObjectURL(new Blob([content], { type: mediaType }));
  const link = document.createElement('a');
  link.href = address;
  link.download = shortName(name);
  link.click();
  // The browser has taken the address over once this turn is done.
  setTimeout(() => URL.revokeObjectURL(address));
}

/** Maps that came from a file may still carry its ending. */
export const fileName = (map: string, ending: string): string => (map.endsWith(ending) ? map : map + ending);
