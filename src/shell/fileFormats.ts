/** Finds the importer or exporter of a file type. All but plain text load when the page is idle, or earlier when needed. */
import type { Importer, TextExporter } from '../importExport/foreignFormats.ts';
import { textFiles } from '../importExport/outlines/textFiles.ts';
import type { MindMap } from '../model/live/map.ts';
import type { GlobalLibrary } from '../model/live/pictures/pictureLibrary.ts';
import type { UiHooks } from '../ui/hooks.ts';

type Foreign = typeof import('../importExport/foreignFormats.ts');

/** Tells the user that a part of the editor, such as a file format, cannot be loaded. */
export const NOT_LOADED =
  'What is needed for this could not be loaded. Please try again, or reload the page.';

/** Tells the user what is missing in an exported file, since its format has no place for it. */
export async function tellLeftOut(
  frontEnd: Pick<UiHooks, 'onBackendEvent'>,
  map: MindMap,
  type: string,
): Promise<void> {
  const { leftOut } = await import('../importExport/leftOut.ts');
  const words = leftOut(map, type);
  if (words) frontEnd.onBackendEvent('onStepNews', words);
}

const rowOf = <T>(table: Readonly<Record<string, T>> | undefined, type: string): T | undefined =>
  table && Object.hasOwn(table, type) ? table[type] : undefined;

export class FileFormats {
  #foreign: Foreign | undefined;

  constructor(private readonly library: Pick<GlobalLibrary, 'complete'>) {}

  /** Rejects when the formats cannot be loaded. */
  async load(): Promise<void> {
    if (this.#foreign) return;
    // The formats look icons up by name, in the complete library.
    const [foreign] = await Promise.all([
      import('../importExport/foreignFormats.ts'),
      this.library.complete(),
    ]);
    this.#foreign = foreign;
  }

  isLoaded(type: string): boolean {
    return this.#foreign !== undefined || type === 'txt';
  }

  /** Returns undefined for an unknown type. */
  importer(type: string): Importer | undefined {
    return type === 'txt' ? textFiles : rowOf<Importer>(this.#foreign?.importers, type);
  }

  /** Maps are exported as a plain-text outline when the type is unknown. */
  exporter(type: string): TextExporter {
    return rowOf<TextExporter>(this.#foreign?.exporters, type) ?? textFiles;
  }
}
