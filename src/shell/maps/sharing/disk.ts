/**
 * The browser's database (IndexedDB). It has space for large changes, and keeps them even if the browser is killed or the battery
 * runs out, while `localStorage` is written to the disk about once a minute. But a page that is closing can't wait for it.
 */
import { createStore, promisifyRequest } from 'idb-keyval';

/** The page with the list of maps reads it, too. */
export const DATABASE = { name: 'tessaly', store: 'kept' };

export interface Disk {
  /** The texts whose names begin with `prefix`; none where the user forbids pages to store data. */
  read(prefix: string): Promise<ReadonlyMap<string, string>>;
  /** Writes texts under their names and deletes others, in one transaction. Rejects when there is no space for them. */
  change(texts: ReadonlyMap<string, string>, forgotten: Iterable<string>): Promise<void>;
}

export function browserDisk(): Disk {
  const useStore = createStore(DATABASE.name, DATABASE.store);
  return {
    async read(prefix) {
      try {
        const range = IDBKeyRange.bound(prefix, `${prefix}\uffff`);
        const [names, texts] = await useStore('readonly', (store) =>
          Promise.all([promisifyRequest(store.getAllKeys(range)), promisifyRequest(store.getAll(range))]),
        );
        return new Map(names.map((name, index) => [String(name), String(texts[index])]));
      } catch {
        return new Map();
      }
    },
    async change(texts, forgotten) {
      await useStore('readonly', ({ transaction: { db } }) => {
        // Else the browser leaves it to the system when that writes to the disk, which may be a minute later.
        const strict = db.transaction(DATABASE.store, 'readwrite', { durability: 'strict' });
        const store = strict.objectStore(DATABASE.store);
        for (const [name, text] of texts) store.put(text, name);
        for (const name of forgotten) store.delete(name);
        const isDone = promisifyRequest(strict);
        // Commits at once, since the page may be closing.
        strict.commit();
        return isDone;
      });
    },
  };
}
