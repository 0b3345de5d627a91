import type { Settings } from '../foundation/settings.ts';
import type { PictureUploads } from '../importExport/pictureUploads.ts';
import type { MindMap } from '../model/live/map.ts';
import type { Editor } from './editor.ts';
import type { ErrorHook } from './errorHook.ts';
import { NOT_LOADED } from './fileFormats.ts';
import type { ServiceClient } from './maps/service/client.ts';

/** Calls `work` with a part of the editor that loads on its first use. */
export type Lazy<T> = (work: (part: T) => Promise<void>) => Promise<void>;

/** Loads the part once, also for several callers at the same time. If that fails, the user is told, and the next use retries. */
export function lazy<T>(load: () => Promise<T>, tell: (paragraphs: readonly string[]) => void): Lazy<T> {
  let coming: Promise<T> | undefined;
  return async (work) => {
    coming ??= load();
    let part: T;
    try {
      part = await coming;
    } catch (error) {
      console.error(error);
      coming = undefined;
      tell([NOT_LOADED]);
      return;
    }
    await work(part);
  };
}

type LateParts = Pick<Editor, 'photoEditor' | 'pageExporter' | 'pictureEditing'>;

export function lateParts(
  { controller, ui, interaction, host, png, mapSaver, services }: Omit<Editor, keyof LateParts>,
  errors: ErrorHook,
  service: ServiceClient,
  uploads: PictureUploads,
): LateParts {
  const tell = (message: readonly string[]) => ui.showConstraintWarning({ message });
  const photoEditor = lazy(async () => {
    const { PhotoEditor } = await import('./photoEditor.ts');
    return new PhotoEditor({
      errors,
      services,
      tell,
      block: () => interaction.machine.block(),
      unblock: () => interaction.machine.unblock(),
    });
  }, tell);
  const pageExporter = lazy(async () => {
    const { PageExporter } = await import('./pageExporter.ts');
    return new PageExporter({
      ui,
      host,
      identity: controller.identity,
      service,
      services,
      tell,
      machine: () => interaction.machine,
      draw: (map) => png.getBase64(map),
      store: () => mapSaver.webSaveMap(false),
      beginSave: (map) => controller.beginSave(map),
    });
  }, tell);
  const pictureEditing = lazy(async () => {
    const { PictureEditing } = await import('../importExport/photoEditing.ts');
    return new PictureEditing({
      activeMap: () => controller.activeMap,
      uploads,
      beginProgress: (kind) => ui.onProgressStarting(kind, false),
      endProgress: () => ui.onProgressFinishing('uploading', false),
      tell,
      launch: (source, save) => void photoEditor((editor) => editor.open(source, save)),
    });
  }, tell);
  return { photoEditor, pageExporter, pictureEditing };
}

/**
 * The code that stores pictures in the map itself loads only on pages without a service, and in native apps. It loads there at
 * the start: whoever drops a picture later may be offline.
 */
export function lazyUploads(
  { isInWebView, standsAlone }: Settings,
  stored: PictureUploads,
  activeMap: () => MindMap | null,
): PictureUploads {
  if (!isInWebView && !standsAlone) return stored;
  const load = async () => {
    const { uploadsIntoMap, uploadsWithFallback } = await import('./maps/uploadsIntoMap.ts');
    const intoMap = uploadsIntoMap(activeMap);
    return standsAlone ? intoMap : uploadsWithFallback(stored, intoMap);
  };
  load().catch(console.error);
  return {
    postUrl: async (...picture) => (await load()).postUrl(...picture),
    postBlob: async (...picture) => (await load()).postBlob(...picture),
  };
}
