import type { Frame, Page } from 'playwright-core';
import type { EntryPointName } from '../../src/shell/commands/entryPoints.ts';
import { DATABASE } from '../../src/shell/maps/sharing/disk.ts';

/** The editor is up, and no message of progress covers it. */
export async function ready(page: Page | Frame): Promise<void> {
  await page.waitForSelector('body[data-ready=true]');
  await page.waitForSelector('#overlay-loaderFrame', { state: 'detached' });
}

/** Opens a new map and waits for it. */
export async function openNewMap(page: Page, title = 'Plan'): Promise<void> {
  await page.goto(`/UserSpace/New?title=${encodeURIComponent(title)}`);
  await ready(page);
}

/** Calls an entry point of the core in the page, as the page itself and native hosts do. */
export function call<T = unknown>(page: Page | Frame, name: EntryPointName, ...sent: unknown[]): Promise<T> {
  return page.evaluate(([global, values]) => Reflect.get(globalThis, global)(...values), [
    `orvella_backend_${name}`,
    sent,
  ] as const);
}

interface SavedTopic {
  text?: string;
}

/** The texts of the topics of the open map; the central topic's is absent until it was changed. */
export async function topicTexts(page: Page | Frame): Promise<(string | undefined)[]> {
  const map = await call<{ topics: SavedTopic[] }>(page, 'coreSaveMapJSON');
  return map.topics.map(({ text }) => text);
}

/** Whether the page would ask before it is left: not everything that was written there is with the service. */
export const wouldAsk = (page: Page | Frame): Promise<boolean> =>
  page.evaluate(() => !window.dispatchEvent(new Event('beforeunload', { cancelable: true })));

/** All that the page's browser keeps of maps which the service has not got. */
export const keptTexts = (page: Page): Promise<string[]> =>
  page.evaluate(async ({ name, store }) => {
    const answerTo = <T>(asked: IDBRequest<T>) =>
      new Promise<T>((resolve) => {
        asked.onsuccess = () => resolve(asked.result);
      });
    const disk = await answerTo(indexedDB.open(name));
    const texts = await answerTo(disk.transaction(store).objectStore(store).getAll());
    disk.close();
    return texts.map(String);
  }, DATABASE);

/** Closes the window as its user does, and waits until it is gone, with all that it does at the end. */
export async function closeWindow(page: Page): Promise<void> {
  const closed = page.waitForEvent('close');
  await page.close({ runBeforeUnload: true });
  await closed;
}

/**
 * Motion on the map stands still from here on, and hands rest no longer, so that nothing ends while a slow machine does
 * the rest. So many milliseconds pass at once.
 */
export const stopTime = (page: Page | Frame, passing = 0) =>
  page.evaluate((milliseconds) => {
    const now = performance.now() + milliseconds;
    Object.assign(performance, { now: () => now });
  }, passing);

export const letTimeGoOn = (page: Page | Frame) =>
  page.evaluate(() => Reflect.deleteProperty(performance, 'now'));
