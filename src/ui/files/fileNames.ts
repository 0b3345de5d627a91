/** How the page names the files that it reads and writes. */

export const isNativeFile = (name: string): boolean => name.toLowerCase().endsWith('.ovmx');

/** The name of a map that is read from this file. */
export const mapNameOf = (fileName: string): string =>
  isNativeFile(fileName) ? fileName.replace('.ovmx', '') : fileName.replace(/(?<name>.)\.[^.]*$/, '$<name>');

export const jsonFileName = (wanted: string): string => `${wanted.replace('.json', '')}.json`;

/** The titles of pages whose map nobody has named. */
const UNNAMED: readonly string[] = ['Tessaly', 'MyMap'];

/** The file is named after the page's title, or as the core suggests where the map has no name. */
export const nativeFileName = (title: string, suggested: string | null): string =>
  `${UNNAMED.includes(title) ? (suggested ?? 'MindMap') : title}.ovmx`;

/** The style of a map is named after the map, or as the core suggests where the map has no name. */
export const styleFileName = (name: string | null, suggested: string | null): string =>
  `${name || suggested || 'MindMap'}.xml`;
