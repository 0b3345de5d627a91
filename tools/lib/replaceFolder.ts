import { mkdir, rename, rm } from 'node:fs/promises';

/**
 * Makes a folder anew beside the present one, and then puts it in its place: the service may be running, and browsers keep
 * for good what it sends of a file that is only half written.
 */
export async function replaceFolder(folder: string, make: (made: string) => Promise<void>): Promise<void> {
  const made = `${folder}.new`;
  await rm(made, { recursive: true, force: true });
  await mkdir(made, { recursive: true });
  await make(made);
  await rm(folder, { recursive: true, force: true });
  await rename(made, folder);
}
