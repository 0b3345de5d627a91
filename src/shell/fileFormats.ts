/** Finds the importer or exporter of a file type. All but plain text load when the page is idle, or earlier when needed. */
import { FORMATS, IMPORTED, type Importer, type TextExporter } from '../importExport/formatTable.ts';
import { textFiles } from '../importExport/outlines/textFiles.ts';
import type { GlobalLibrary } from '../model/live/pictures/pictureLibrary.ts';

/** Tells the user that a part of the editor, such as a file format, cannot be loaded. */
export const NOT_LOADED =
  'What is needed for this could not be loaded. Please try again, or reload the page.';

type Loaded = { readonly ending: string } & (Importer | (Importer & TextExporter));

const TEXT = { ...FORMATS.txt, ...textFiles };

export class FileFormats {
  readonly #formats = new Map<string, Loaded>([['txt', TEXT]]);
  #isLoaded = false;

  constructor(private readonly library: Pick<GlobalLibrary, 'complete'>) {}

  /** Rejects when the formats cannot be loaded. */
  async load(): Promise<void> {
    if (this.#isLoaded) return;
    const loading = IMPORTED.map(async ({ type, ending, load }) => {
      this.#formats.set(type, { ending, ...(await load()) });
    });
    // The formats look icons up by name, in the complete library.
    await Promise.all([...loading, this.library.complete()]);
    this.#isLoaded = true;
  }

  isLoaded(type: string): boolean {
    return this.#isLoaded || type === 'txt';
  }

  /** Returns undefined for an unknown type. */
  importer(type: string): Importer | undefined {
    return this.#formats.get(type);
  }

  /** Maps are exported as a plain-text outline when the type is unknown. */
  exporter(type: string): TextExporter & { readonly ending: string } {
    const format = this.#formats.get(type);
    return format && 'write' in format ? format : TEXT;
  }
}
