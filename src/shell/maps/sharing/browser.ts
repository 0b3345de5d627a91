import { browserDisk, type Disk } from './disk.ts';
import { heldNames } from './heldNames.ts';

/** What is used of a `LockManager`. */
interface Locks {
  request<T>(name: string, work: () => Promise<T>): Promise<T>;
  query(): Promise<{ readonly held?: readonly { readonly name?: string }[] }>;
}

/** What sharing a map needs of the browser. */
export interface Browser {
  /** The page's own address. */
  readonly address: string;
  readonly WebSocket: typeof WebSocket;
  /** Tells when the network comes and goes, and when the page is hidden or goes. */
  readonly events: Pick<EventTarget, 'addEventListener' | 'removeEventListener'>;
  /** Undefined where the user forbids pages to store data. */
  readonly storage?: Storage;
  readonly disk?: Disk;
  readonly locks?: Locks;
}

/**
 * How the names begin under which pages keep their unsent changes of a map. Several pages may have it open. The page of maps
 * looks for them, too.
 */
export const unsentPrefix = (mapKey: string) => `unsent ${mapKey} `;

/** The name under which a page keeps a new map that the service has not got yet. The page of maps looks for it, too. */
export const newMapStorageName = (key: string) => `new ${key}`;

export function thisBrowser(): Browser {
  const parts = { address: location.href, WebSocket, events: window };
  try {
    return {
      ...parts,
      storage: localStorage,
      disk: browserDisk(),
      // Only pages in a secure context (HTTPS or localhost) have locks.
      locks: navigator.locks ?? heldNames(),
    };
  } catch {
    return parts;
  }
}
