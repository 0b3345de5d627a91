/** The version of a file changes whenever somebody writes it. */
export interface FileVersion {
  readonly key: string;
  readonly version: string;
}

/** Caches what was read from many files. A file is read again only when its version has changed. */
export class FileCache<T> {
  readonly #known = new Map<string, { readonly version: string; readonly result: Promise<T> }>();

  constructor(private readonly read: (key: string) => Promise<T>) {}

  get({ key, version }: FileVersion): Promise<T> {
    const known = this.#known.get(key);
    if (known?.version === version) return known.result;
    const result = this.read(key);
    this.#known.set(key, { version, result });
    // A failed attempt is not kept, so the next call tries again.
    result.catch(() => this.#known.delete(key));
    return result;
  }

  forgetAllBut(files: readonly FileVersion[]): void {
    const keys = new Set(files.map(({ key }) => key));
    for (const key of this.#known.keys()) if (!keys.has(key)) this.#known.delete(key);
  }
}
