/**
 * The browser's database (IndexedDB). It has space for large changes, and keeps them even if the browser is killed, while
 * `localStorage` is written to the disk about once a minute. But a page that is closing can't wait for it.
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
      await useStore('readwrite', (store) => {
        for (const [name, text] of texts) store.put(text, name);
        for (const name of forgotten) store.delete(name);
        const isDone = promisifyRequest(store.transaction);
        // Commits at once, since the page may be closing.
        store.transaction.commit();
        return isDone;
      });
    },
  };
}
