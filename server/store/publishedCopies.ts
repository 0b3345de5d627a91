import { createHash, randomBytes } from 'node:crypto';
import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import { readOrNothing, replaceFile, statOf } from './files.ts';

/** Everybody who knows such a name can see the file under it, so it can't be guessed. */
const newName = (): string => randomBytes(24).toString('base64url');
const NAME = /^[\w-]{32}$/;

/** Limits for people who only have a link: the changed copies of one map that they can store, and the bytes of all of these. */
const MAX_CHANGED = 1000;
const MAX_CHANGED_BYTES = 256 * 1024 * 1024;

/** The names under which a page and its picture are shared. */
export interface CopyNames {
  readonly htmlKey: string;
  readonly pngKey: string;
}

/** The map's own page, and those of people who have written on a published page and published that again. */
interface CopiesOfMap extends CopyNames {
  readonly changed?: readonly CopyNames[];
}

/** The file beside each page that holds the key of its map. */
const mapNote = (htmlKey: string): string => `${htmlKey}.map`;
const filesOf = ({ htmlKey, pngKey }: CopyNames): string[] => [htmlKey, pngKey, mapNote(htmlKey)];

/** Pages that people have published. A map keeps its names, so publishing it again renews what its link shows. */
export class PublishedCopies {
  /** `mapFolder` tells where the other files of a map lie. */
  constructor(
    private readonly folder: string,
    private readonly mapFolder: (mapKey: string) => string,
  ) {}

  #noteOf(mapKey: string): string {
    return join(this.mapFolder(mapKey), 'share.json');
  }

  async find(mapKey: string): Promise<CopiesOfMap | undefined> {
    const note = await readOrNothing(this.#noteOf(mapKey));
    try {
      return note && (JSON.parse(note.toString()) as CopiesOfMap);
    } catch {
      // A damaged note must not keep the map from being published again, or deleted.
      return undefined;
    }
  }

  async prepare(mapKey: string): Promise<CopyNames> {
    const known = await this.find(mapKey);
    if (known) return known;
    const share = { htmlKey: newName(), pngKey: newName() };
    await replaceFile(this.#noteOf(mapKey), JSON.stringify(share));
    return share;
  }

  /**
   * Names for a changed copy, always the same for the same secret. Undefined when the map has too many copies, or too large ones.
   */
  async prepareChanged(mapKey: string, secret: string, size: number): Promise<CopyNames | undefined> {
    const shares = await this.find(mapKey);
    if (!shares) return undefined;
    const { changed = [] } = shares;
    const htmlKey = createHash('sha256').update(`${mapKey} ${secret}`).digest('base64url').slice(0, 32);
    const known = changed.find((copy) => copy.htmlKey === htmlKey);
    const others = changed.filter((copy) => copy !== known);
    const files = await Promise.all(others.flatMap(filesOf).map((name) => statOf(join(this.folder, name))));
    const bytes = files.reduce((sum, file) => sum + (file?.size ?? 0), size);
    if (others.length >= MAX_CHANGED || bytes > MAX_CHANGED_BYTES) return undefined;
    if (known) return known;
    const copy = { htmlKey, pngKey: newName() };
    await replaceFile(this.#noteOf(mapKey), JSON.stringify({ ...shares, changed: [...changed, copy] }));
    return copy;
  }

  async keep(
    mapKey: string,
    { htmlKey, pngKey }: CopyNames,
    page: string | Uint8Array,
    picture: Uint8Array | undefined,
  ): Promise<void> {
    if (picture) await replaceFile(join(this.folder, pngKey), picture);
    await replaceFile(join(this.folder, mapNote(htmlKey)), mapKey);
    await replaceFile(join(this.folder, htmlKey), page);
  }

  /** The map whose copy is seen under this name. */
  async mapOf(htmlKey: string): Promise<string | undefined> {
    return NAME.test(htmlKey)
      ? (await readOrNothing(join(this.folder, mapNote(htmlKey))))?.toString()
      : undefined;
  }

  async isPublished(mapKey: string): Promise<boolean> {
    const share = await this.find(mapKey);
    return share !== undefined && (await statOf(join(this.folder, share.htmlKey))) !== undefined;
  }

  /** Ends all published copies of the map. If it is published again, it gets a new link. */
  async end(mapKey: string): Promise<void> {
    const shares = await this.find(mapKey);
    if (!shares) return;
    const copies = [shares, ...(shares.changed ?? [])];
    for (const name of copies.flatMap(filesOf)) await rm(join(this.folder, name), { force: true });
    await rm(this.#noteOf(mapKey), { force: true });
  }

  async read(name: string): Promise<Buffer | undefined> {
    return NAME.test(name) ? readOrNothing(join(this.folder, name)) : undefined;
  }
}
