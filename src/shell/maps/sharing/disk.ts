/**
 * The browser's database. What stands there outlives a browser that is killed, while `localStorage` reaches the disk about
 * once a minute; and it has room for large changes. But a page that is closing can't wait for it.
 */
import { createStore, promisifyRequest } from 'idb-keyval';

/** The page of maps looks there, too. */
export const DATABASE = { name: 'tessaly', store: 'kept' };

export interface Disk {
  /** The texts whose names begin like this. None where the user lets pages keep nothing. */
  read(start: string): Promise<ReadonlyMap<string, string>>;
  /** Writes texts under their names and forgets others: all of it, or nothing. Fails where there is no room for it. */
  change(texts: ReadonlyMap<string, string>, forgotten: Iterable<string>): Promise<void>;
}

export function browserDisk(): Disk {
  const useStore = createStore(DATABASE.name, DATABASE.store);
  return {
    async read(start) {
      try {
        const range = IDBKeyRange.bound(start, `${start}\uffff`);
        const [names, texts] = await useStore('readonly', (store) =>
          Promise.all([promisifyRequest(store.getAllKeys(range)), promisifyRequest(store.getAll(range))]),
        );
        return new Map(names.map((name, place) => [String(name), String(texts[place])]));
      } catch {
        return new Map();
      }
    },
    async change(texts, forgotten) {
      await useStore('readwrite', (store) => {
        for (const [name, text] of texts) store.put(text, name);
        for (const name of forgotten) store.delete(name);
        const isDone = promisifyRequest(store.transaction);
        // The page may be going: nothing else has to come from it then.
        store.transaction.commit();
        return isDone;
      });
    },
  };
}
