/** The native map file: a zip with the map's record and the uploaded pictures that it names. */
import { unzipSync, type Zippable, zipSync } from 'fflate';
import { MAX_MAP_BYTES, MAX_PICTURE_BYTES } from '../../src/foundation/browser/sizeLimits.ts';
import { readId } from '../ids.ts';
import { Refusal } from '../refusal.ts';
import { closeTruncated } from '../store/cutMap.ts';
import { readMapText } from '../store/mapText.ts';
import type { PictureFiles } from '../store/pictures.ts';
import { idsIn } from '../store/tidyUp.ts';

const MAP = 'map.json';
const PICTURE = /^pictures\/([^/.]+)\.(?:png|jpg)$/;

export async function packMap(record: string, pictures: PictureFiles): Promise<Uint8Array> {
  const files: Zippable = { [MAP]: Buffer.from(record) };
  const known = await pictures.ids();
  for (const id of new Set(idsIn(record))) {
    const picture = known.has(id) ? await pictures.read(id) : undefined;
    if (picture) files[`pictures/${id}.${picture.extension}`] = [picture.bytes, { level: 0 }];
  }
  return zipSync(files);
}

/** The first byte of a stored map's file. The list offers it for download when it is damaged, and this reads what is left. */
const BRACE = 0x7b;
const readDamagedMap = (text: string, name: string): string =>
  readMapText(closeTruncated(text.slice(text.indexOf('\n') + 1)), (own) => own || name).record;

/** Reads a map file, keeps its pictures, and answers the map's record under the given name. */
export async function unpackMap(file: Uint8Array, name: string, pictures: PictureFiles): Promise<string> {
  if (file[0] === BRACE) return readDamagedMap(Buffer.from(file).toString('utf8'), name);
  const files = readZip(file);
  const map = files[MAP];
  if (!map) throw new Refusal(400, 'This is no map file.');
  const { record } = readMapText(Buffer.from(map).toString('utf8'), (own) => name || own);
  for (const [path, bytes] of Object.entries(files)) {
    const id = readId(PICTURE.exec(path)?.[1] ?? '');
    // A picture that can't be stored must not keep the map from opening.
    if (id) await pictures.add(id, bytes).catch(ignoreRefusal);
  }
  return record;
}

function ignoreRefusal(error: unknown): void {
  if (!(error instanceof Refusal)) throw error;
}

function readZip(file: Uint8Array): Record<string, Uint8Array> {
  let total = 0;
  let packed = 0;
  try {
    // Files are unpacked into the size that they declare, so a small file cannot fill the memory.
    return unzipSync(file, {
      filter: ({ name, size, originalSize }) => {
        const most = name === MAP ? MAX_MAP_BYTES : PICTURE.test(name) ? MAX_PICTURE_BYTES : 0;
        total += originalSize;
        // Thousands of entries may name the same bytes, each to be unpacked anew.
        packed += size;
        return originalSize <= most && total <= 2 * MAX_MAP_BYTES && packed <= file.length;
      },
    });
  } catch {
    throw new Refusal(400, 'This is no map file, or a damaged one.');
  }
}
