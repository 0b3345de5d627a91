/** How the page names the files that it reads and writes. */

export const isNativeFile = (name: string): boolean => name.toLowerCase().endsWith('.ovmx');

/** How a map is called that comes from the file. */
export const mapNameOf = (fileName: string): string =>
  isNativeFile(fileName) ? fileName.replace('.ovmx', '') : fileName.replace(/(?<name>.)\.[^.]*$/, '$<name>');

export const jsonFileName = (wanted: string): string => `${wanted.replace('.json', '')}.json`;

/** A page that still has the product's title takes the name that the core suggests. */
export const nativeFileName = (title: string, suggested: string | null): string =>
  `${title === 'Tessaly' ? (suggested ?? 'MindMap') : title}.ovmx`;
