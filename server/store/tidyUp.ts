// What nobody needs any more frees its space: maps that were deleted long ago, and pictures that have stood in no map since.
import { createReadStream } from 'node:fs';
import { isMissing, type Turns } from './files.ts';
import type { MapStore } from './maps.ts';
import type { PictureStore } from './pictures.ts';

/** Until then a deletion can be taken back, also that of a picture; in milliseconds. */
const KEPT = 30 * 86_400_000;

/** An identifier is one wherever it stands, in a note as well as in what people have written in a room. */
const IDS = /[0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12}/gi;
const LENGTH_OF_ID = 36;

export const idsIn = (text: string): string[] => (text.match(IDS) ?? []).map((id) => id.toLowerCase());

/** A part at a time, since the service goes on meanwhile. */
async function* idsInFile(path: string): AsyncIterable<string> {
  let end = '';
  for await (const part of createReadStream(path, 'latin1')) {
    const text = end + part;
    yield* idsIn(text);
    end = text.slice(1 - LENGTH_OF_ID);
  }
}

export async function tidyUp(maps: MapStore, pictures: PictureStore, turns: Turns): Promise<void> {
  const longAgo = Date.now() - KEPT;
  const [latest] = await maps.changes();
  // Nobody works here, or the clock is far ahead: either can wait.
  if (latest && latest.changed.getTime() < longAgo) return;
  for (const key of await maps.keys()) await turns.take(key, () => maps.forgetDeleted(key, longAgo));
  const unneeded = await pictures.ids();
  if (unneeded.size === 0) return;
  const needed = new Set<string>();
  // Also those of deleted maps, and of damaged files.
  for (const file of await maps.files()) {
    try {
      for await (const id of idsInFile(file)) if (unneeded.delete(id)) needed.add(id);
    } catch (error) {
      // Somebody has just saved the map. Of one that cannot be read nobody knows what it needs.
      if (!isMissing(error)) throw error;
    }
  }
  for (const id of needed) await pictures.keep(id);
  for (const id of unneeded) await pictures.forget(id, longAgo);
}
