/** The main folders of `src`, from the ground up: each may import only those that stand before it. */
export const FOLDERS = [
  'foundation',
  'shapes',
  'model/properties',
  'model/records',
  'presentation/liveliness',
  'model/live',
  'history',
  'sharing',
  'view2d',
  'interaction',
  'presentation',
  'importExport',
  'shell',
  'ui',
] as const;

export type Folder = (typeof FOLDERS)[number];

/** The main folder that a file is in. The longest one counts, since liveliness is a main folder within another. */
export function folderOf(path: string): Folder | undefined {
  let found: Folder | undefined;
  for (const folder of FOLDERS) {
    if (path.startsWith(`${folder}/`) && folder.length > (found?.length ?? 0)) found = folder;
  }
  return found;
}
