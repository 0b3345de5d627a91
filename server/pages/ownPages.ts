/** Finds the pages of the running version: an update is built meanwhile, and the service could open no map on a newer page. */
import { join } from 'node:path';
import { statOf, versionOf } from '../store/files.ts';

/** Returns a function for the folder of these pages. The build moves them from `page` to `before`. */
export async function findOwnPages(page: string, before: string): Promise<() => Promise<string>> {
  const versionIn = async (folder: string) => {
    const stats = await statOf(join(folder, 'editor.html'));
    return stats && versionOf(stats);
  };
  const own = await versionIn(page);
  return async () => (own && (await versionIn(before)) === own ? before : page);
}
