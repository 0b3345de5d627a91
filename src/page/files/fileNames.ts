/** How the page names the files that it reads and writes. */

export const isNativeFile = (name: string): boolean => name.toLowerCase().endsWith('.ovmx');

/** How a map is called that comes from the file. */
export const mapNameOf = (fileName: string): string =>
  isNativeFile(fileName) ? fileName.replace('.ovmx', '') : fileName.replace(/(?<name>.)\.[^.]*$/, '$<name>');

export const jsonFileName = (wanted: string): string => `${wanted.replace('.json', '')}.json`;

/** The titles of pages whose map nobody has named. */
const UNNAMED: readonly string[] = ['Tessaly', 'MyMap'];

/** Such a page takes the name that the core suggests. */
export const nativeFileName = (title: string, suggested: string | null): string =>
  `${UNNAMED.includes(title) ? (suggested ?? 'MindMap') : title}.ovmx`;
