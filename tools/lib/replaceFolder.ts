import { mkdir, rename, rm } from 'node:fs/promises';

/**
 * Builds a folder beside the present one, and then replaces that. The service may be running, and browsers keep for good what it
 * sends, even if the file was only half written.
 */
export async function replaceFolder(folder: string, make: (made: string) => Promise<void>): Promise<void> {
  const made = `${folder}.new`;
  await rm(made, { recursive: true, force: true });
  await mkdir(made, { recursive: true });
  await make(made);
  await rm(folder, { recursive: true, force: true });
  await rename(made, folder);
}
