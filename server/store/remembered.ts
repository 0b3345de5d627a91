/** A file as it is now: another version tells that somebody has written it. */
export interface FileVersion {
  readonly key: string;
  readonly version: string;
}

/** What was made of many files. Each is read again only when it has changed. */
export class Remembered<T> {
  readonly #known = new Map<string, { readonly version: string; readonly result: Promise<T> }>();

  constructor(private readonly read: (key: string) => Promise<T>) {}

  of({ key, version }: FileVersion): Promise<T> {
    const known = this.#known.get(key);
    if (known?.version === version) return known.result;
    const result = this.read(key);
    this.#known.set(key, { version, result });
    // It may go well the next time.
    result.catch(() => this.#known.delete(key));
    return result;
  }

  forgetAllBut(files: readonly FileVersion[]): void {
    const keys = new Set(files.map(({ key }) => key));
    for (const key of this.#known.keys()) if (!keys.has(key)) this.#known.delete(key);
  }
}
