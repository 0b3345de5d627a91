/** Lets the browser save a text or bytes as a file. */
export function saveAs(name: string, mediaType: string, content: BlobPart): void {
  const address = URL.createObjectURL(new Blob([content], { type: mediaType }));
  const link = document.createElement('a');
  link.href = address;
  link.download = name;
  link.click();
  // The browser has taken the address over once this turn is done.
  setTimeout(() => URL.revokeObjectURL(address));
}

/** Maps that came from a file may still carry its ending. */
export const fileName = (map: string, ending: string): string => (map.endsWith(ending) ? map : map + ending);
