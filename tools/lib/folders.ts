/** The main folders of `src`, from the ground up: each may import only those that stand before it. */
export const FOLDERS = [
  'foundation',
  'shapes',
  'model/properties',
  'model/records',
  'animation',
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

/** The main folder that a file is in. */
export const folderOf = (path: string): Folder | undefined =>
  FOLDERS.find((folder) => path.startsWith(`${folder}/`));
