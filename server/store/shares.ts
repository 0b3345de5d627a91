import { randomBytes } from 'node:crypto';
import { join } from 'node:path';
import { moveFile, readOrNothing, replaceFile, statOf } from './files.ts';

/** Whoever knows such a name can see the file under it, so it is nothing that can be guessed. */
const newName = (): string => randomBytes(24).toString('base64url');
const NAME = /^[\w-]{32}$/;

/** Under which names a map's page and its picture are shared. */
export interface Share {
  readonly htmlKey: string;
  readonly pngKey: string;
}

/** Pages that people have shared. A map keeps its names, so sharing it again renews what its link shows. */
export class ShareStore {
  /** `mapFolder` tells where the other files of a map lie. */
  constructor(
    private readonly folder: string,
    private readonly mapFolder: (mapKey: string) => string,
  ) {}

  #noteOf(mapKey: string): string {
    return join(this.mapFolder(mapKey), 'share.json');
  }

  async find(mapKey: string): Promise<Share | undefined> {
    const note = await readOrNothing(this.#noteOf(mapKey));
    try {
      return note && (JSON.parse(note.toString()) as Share);
    } catch {
      // A damaged note must not keep the map from being shared again, or deleted.
      return undefined;
    }
  }

  async prepare(mapKey: string): Promise<Share> {
    const known = await this.find(mapKey);
    if (known) return known;
    const share = { htmlKey: newName(), pngKey: newName() };
    await replaceFile(this.#noteOf(mapKey), JSON.stringify(share));
    return share;
  }

  async keep({ htmlKey, pngKey }: Share, page: Uint8Array, picture: Uint8Array | undefined): Promise<void> {
    if (picture) await replaceFile(join(this.folder, pngKey), picture);
    await replaceFile(join(this.folder, htmlKey), page);
  }

  async isShared(mapKey: string): Promise<boolean> {
    const share = await this.find(mapKey);
    return share !== undefined && (await statOf(join(this.folder, share.htmlKey))) !== undefined;
  }

  /** The copies of a deleted map end: they go into its folder, from where `resume` brings them back. */
  async end(mapKey: string): Promise<void> {
    for (const [seen, hidden] of await this.#placesOf(mapKey)) await moveFile(seen, hidden);
  }

  async resume(mapKey: string): Promise<void> {
    for (const [seen, hidden] of await this.#placesOf(mapKey)) await moveFile(hidden, seen);
  }

  async #placesOf(mapKey: string): Promise<[seen: string, hidden: string][]> {
    const { htmlKey, pngKey } = (await this.find(mapKey)) ?? {};
    return [htmlKey, pngKey].flatMap((name) =>
      name ? [[join(this.folder, name), join(this.mapFolder(mapKey), `${name}.ended`)]] : [],
    );
  }

  async read(name: string): Promise<Buffer | undefined> {
    return NAME.test(name) ? readOrNothing(join(this.folder, name)) : undefined;
  }
}
