import { delay } from '../../../foundation/timers.ts';
import type { Browser } from './browser.ts';

const QUESTION = 'Which names do you hold?';
/** Milliseconds to answer it. Pages that take longer count as closed, such as frozen ones. */
const TIMEOUT = 300;

/**
 * Stands in for locks over plain HTTP, where browsers have none: tells which names the open pages hold. Only on one page does work
 * under the same name wait for its turn: several pages can hold the same at once.
 */
export function heldNames(): Browser['locks'] {
  /** The last work under each name that this page holds. */
  const own = new Map<string, Promise<unknown>>();
  /** When another page has told last that it holds a name. */
  const others = new Map<string, number>();
  const channel = new BroadcastChannel('held names');
  channel.onmessage = ({ data }) => {
    if (data === QUESTION) channel.postMessage([...own.keys()]);
    else for (const name of data) others.set(name, performance.now());
  };
  return {
    async request(name, work) {
      const held = own.get(name)?.then(work, work) ?? work();
      own.set(name, held);
      return held.finally(() => own.get(name) === held && own.delete(name));
    },
    async query() {
      const asked = performance.now();
      channel.postMessage(QUESTION);
      await delay(TIMEOUT);
      const answers = [...others].filter(([, time]) => time >= asked).map(([name]) => name);
      return { held: [...own.keys(), ...answers].map((name) => ({ name })) };
    },
  };
}
