/** Frees space: removes maps that were deleted long ago, and pictures that no map has used for as long. */
import { createReadStream } from 'node:fs';
import { isMissing, type KeyedQueue } from './files.ts';
import type { MapStore } from './maps.ts';
import type { PictureFiles } from './pictures.ts';

/** Milliseconds for which deleted maps, and pictures that no map uses, are kept. */
const KEPT = 30 * 86_400_000;

/** Ids of pictures may stand anywhere in a file, also in notes and in the changes of a room, so all that look like one count. */
const IDS = /[0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12}/gi;
const LENGTH_OF_ID = 36;

export const idsIn = (text: string): string[] => (text.match(IDS) ?? []).map((id) => id.toLowerCase());

/** Reads the file in parts, so that the service can do other things in between. */
async function* idsInFile(path: string): AsyncIterable<string> {
  let end = '';
  for await (const part of createReadStream(path, 'latin1')) {
    const text = end + part;
    yield* idsIn(text);
    end = text.slice(1 - LENGTH_OF_ID);
  }
}

export async function tidyUp(maps: MapStore, pictures: PictureFiles, turns: KeyedQueue): Promise<void> {
  const longAgo = Date.now() - KEPT;
  const [latest] = await maps.byLastChange();
  // If the latest change is that old, nobody works here, or the clock is far ahead. Either way, nothing is removed.
  if (latest && latest.changed.getTime() < longAgo) return;
  for (const key of await maps.keys()) await turns.run(key, () => maps.forgetDeleted(key, longAgo));
  const unneeded = await pictures.ids();
  if (unneeded.size === 0) return;
  const needed = new Set<string>();
  // The files of deleted maps count as well, and so do damaged ones.
  for (const file of await maps.allPaths()) {
    try {
      for await (const id of idsInFile(file)) if (unneeded.delete(id)) needed.add(id);
    } catch (error) {
      // A missing file was just replaced by a save. One that can't be read may need any picture, so nothing is removed.
      if (!isMissing(error)) throw error;
    }
  }
  for (const id of needed) await pictures.keep(id);
  for (const id of unneeded) await pictures.forget(id, longAgo);
}
