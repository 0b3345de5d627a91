/** Opens or imports a file from the user's machine in place of the open map. */
import { MAX_MAP_BYTES } from '../../foundation/browser/sizeLimits.ts';
import { backend } from '../backend.ts';
import { byId } from '../dom.ts';
import type { ImportSettings } from '../hooks.ts';
import type { PageActions } from '../pageActions.ts';
import { kindOf } from './fileKinds.ts';
import { mapNameOf } from './fileNames.ts';
import { readBase64, readDataUrl, readText } from './localFiles.ts';
import { mayReplaceMap } from './replacing.ts';

const NOT_READ = ['Sorry, but this file cannot be read.', 'Your map is unchanged.'];
const NO_MAP = [
  'Sorry, but no map can be made of this file.',
  'You can open maps (.ovmx), pages that were exported (.html) and all that "Import" in the menu names. Your map is unchanged.',
];

/** In bytes: enough to know what a file is. */
const START = 10_000;

export const chooseFile = (): void => byId('emOpenFile').click();

export function chooseImport(type: string, page: PageActions): void {
  Object.assign(page.ui, { importFileType: type, importFileReadAsText: true });
  byId('emImportFile').click();
}

export async function openFile(page: PageActions, file: File | undefined): Promise<void> {
  if (!file) return;
  // If this fails, reading the whole file fails too, and the user is told then.
  const start = await readText(file.slice(0, START)).catch(() => '');
  const kind = kindOf(file.name, start);
  if (!kind) page.warn(NO_MAP);
  else if (kind === 'map') await replaceMap(page, () => openMapFile(file));
  else await replaceMap(page, () => importAs({ importFileType: kind, importFileReadAsText: true }, file));
}

export async function importFile(page: PageActions, file: File | undefined): Promise<void> {
  if (file) await replaceMap(page, () => importAs(page.ui, file));
}

/** `read` hands the file to the core, which ends the progress when the map is there. */
async function replaceMap(page: PageActions, read: () => Promise<void>): Promise<void> {
  if (!(await mayReplaceMap(page))) return;
  page.ui.onProgressStarting('loading', true);
  try {
    await read();
  } catch {
    page.ui.onProgressFinishing('loading', true);
    page.warn(NOT_READ);
  }
}

async function openMapFile(file: File): Promise<void> {
  const name = mapNameOf(file.name);
  const isLarge = file.size > MAX_MAP_BYTES;
  const sent = isLarge ? await (await import('./largeMapFile.ts')).sendPicturesOf(file) : file;
  const request = JSON.stringify({ base64: await readBase64(sent), name });
  backend.coreOpenAsMap(name, backend.getActiveMapKey() ?? '', request);
}

async function importAs({ importFileType, importFileReadAsText }: ImportSettings, file: File): Promise<void> {
  const content = await (importFileReadAsText ? readText(file) : readDataUrl(file));
  backend.coreImport(importFileType, backend.getActiveMapKey() ?? '', mapNameOf(file.name), content);
}
