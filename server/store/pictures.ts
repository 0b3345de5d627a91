import { createReadStream, type ReadStream } from 'node:fs';
import { readdir, readFile, rm, utimes } from 'node:fs/promises';
import { join } from 'node:path';
import { buffer } from 'node:stream/consumers';
import { MAX_PICTURE_BYTES } from '../../src/foundation/browser/sizeLimits.ts';
import { readId } from '../ids.ts';
import { Refusal } from '../refusal.ts';
import { ifWritable, isMissing, replaceFile, statOf } from './files.ts';
import { type PictureFormat, readPictureFormat, typeAtStart } from './pictureFormat.ts';

/** A gigabyte once it is unpacked, and as much as the largest canvas of any browser holds. */
const MAX_PIXELS = 2 ** 28;

interface PictureFile extends PictureFormat {
  bytes: Buffer;
}

interface OpenPicture extends Pick<PictureFormat, 'type'> {
  size: number;
  content: ReadStream;
}

/** Uploaded pictures, each found by its identifier alone, whatever map, folder or name the request adds. */
export class PictureFiles {
  constructor(private readonly folder: string) {}

  /** Keeps a picture. One that is there already stays: maps and browsers rely on it. */
  async add(id: string, bytes: Uint8Array): Promise<PictureFormat> {
    const name = readId(id);
    if (!name) throw new Refusal(400, 'The picture has no proper identifier.');
    if (bytes.length > MAX_PICTURE_BYTES) throw new Refusal(413, 'The picture is too large.');
    const format = readPictureFormat(bytes);
    if (!format) throw new Refusal(415, 'Only PNG and JPEG pictures can be kept.');
    if (format.width * format.height > MAX_PIXELS) {
      throw new Refusal(413, 'The picture has more pixels than a browser can show.');
    }
    const there = await this.read(name);
    if (there && !there.bytes.equals(bytes)) throw new Refusal(409, 'Another picture has this identifier.');
    if (there) await ifWritable(this.keep(name));
    else await replaceFile(join(this.folder, name), bytes);
    return format;
  }

  async read(id: string): Promise<PictureFile | undefined> {
    const name = readId(id);
    if (!name) return undefined;
    try {
      const bytes = await readFile(join(this.folder, name));
      const format = readPictureFormat(bytes);
      return format && { ...format, bytes };
    } catch (error) {
      if (isMissing(error)) return undefined;
      throw error;
    }
  }

  /** A picture to send piece by piece: a hundred large ones at once would fill the memory. */
  async open(id: string): Promise<OpenPicture | undefined> {
    const name = readId(id);
    const path = join(this.folder, name ?? '');
    const size = name && (await statOf(path))?.size;
    const type = size && typeAtStart(await buffer(createReadStream(path, { end: 7 })));
    return type ? { type, size, content: createReadStream(path) } : undefined;
  }

  /** Notes that the picture is needed now, in the time of its file. */
  async keep(id: string): Promise<void> {
    await utimes(join(this.folder, id), new Date(), new Date());
  }

  /** Removes the picture if nobody has needed it since `longAgo`. */
  async forget(id: string, longAgo: number): Promise<void> {
    const file = await statOf(join(this.folder, id));
    if (file && file.mtimeMs < longAgo) await rm(join(this.folder, id), { force: true });
  }

  async ids(): Promise<Set<string>> {
    const names = await readdir(this.folder);
    return new Set(names.flatMap((name) => readId(name) ?? []));
  }
}
