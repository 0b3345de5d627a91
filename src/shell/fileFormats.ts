/** Finds what reads and writes a file. Plain text is always at hand; the formats of other programs come when the page rests, or when needed before. */
import type { Importer, TextExporter } from '../exchange/foreignFormats.ts';
import { textFiles } from '../exchange/textFiles.ts';
import type { PMapDocument } from '../model/live/map.ts';
import type { GlobalLibrary } from '../model/live/pictures/library.ts';
import type { PageHooks } from '../page/hooks.ts';

type Foreign = typeof import('../exchange/foreignFormats.ts');

/** For the user, when they cannot be loaded. */
export const NOT_LOADED =
  'What is needed for this could not be loaded. Please try again, or reload the page.';

/** Tells what an exported file has no place for. */
export async function tellLeftOut(
  frontEnd: Pick<PageHooks, 'onBackendEvent'>,
  map: PMapDocument,
  type: string,
): Promise<void> {
  const { leftOut } = await import('../exchange/leftOut.ts');
  const words = leftOut(map, type);
  if (words) frontEnd.onBackendEvent('onStepNews', words);
}

const rowOf = <T>(table: Readonly<Record<string, T>> | undefined, type: string): T | undefined =>
  table && Object.hasOwn(table, type) ? table[type] : undefined;

export class FileFormats {
  #foreign: Foreign | undefined;

  constructor(private readonly library: Pick<GlobalLibrary, 'complete'>) {}

  /** Fails when they cannot be loaded. Hosts get texts at once, so they wait for this before they begin. */
  async load(): Promise<void> {
    if (this.#foreign) return;
    // Their icons are found by name.
    const [foreign] = await Promise.all([import('../exchange/foreignFormats.ts'), this.library.complete()]);
    this.#foreign = foreign;
  }

  isAtHand(type: string): boolean {
    return this.#foreign !== undefined || type === 'txt';
  }

  /** Nothing for an unknown type. */
  importer(type: string): Importer | undefined {
    return type === 'txt' ? textFiles : rowOf<Importer>(this.#foreign?.importers, type);
  }

  /** Whatever is no other format is written as an outline. */
  exporter(type: string): TextExporter {
    return rowOf<TextExporter>(this.#foreign?.exportTable, type) ?? textFiles;
  }
}
