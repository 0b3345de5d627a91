/** Files from the user's machine become the open map. */
import { backend } from '../backend.ts';
import { byId } from '../dom.ts';
import type { Page } from '../page.ts';
import { isNativeFile, mapNameOf, withoutEnding } from './fileNames.ts';
import { readBase64, readDataUrl, readText } from './localFiles.ts';
import { mayReplaceMap } from './replacing.ts';

export const NOT_READ = ['Sorry, but this file cannot be read.', 'Your map is unchanged.'];

export const chooseFile = (): void => byId('emOpenFile').click();

export const chooseImport =
  (type: string) =>
  (page: Page): void => {
    page.importing = { type, asText: true };
    byId('emImportFile').click();
  };

export async function openFile(page: Page, file: File | undefined): Promise<void> {
  if (!file || !isNativeFile(file.name) || !(await mayReplaceMap(page))) return;
  page.progress.begin('loading');
  try {
    const name = mapNameOf(file.name);
    const request = JSON.stringify({ base64: await readBase64(file), name });
    // The core ends the progress when the service has answered.
    backend.coreOpenAsMap(name, backend.getActiveMapKey() ?? '', request);
  } catch {
    page.progress.end();
    page.warn(NOT_READ);
  }
}

export async function importFile(page: Page, file: File | undefined): Promise<void> {
  if (!file || !(await mayReplaceMap(page))) return;
  page.progress.begin('loading');
  try {
    const { type, asText } = page.importing;
    const content = await (asText ? readText(file) : readDataUrl(file));
    // The core ends the progress when the map is there.
    backend.coreImport(type, backend.getActiveMapKey() ?? '', withoutEnding(file.name), content);
  } catch {
    page.progress.end();
    page.warn(NOT_READ);
  }
}
