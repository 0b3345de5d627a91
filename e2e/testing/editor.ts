import type { Frame, Page } from 'playwright-core';
import type { EntryPointName } from '../../src/shell/entryPoints/entryPoints.ts';
import { DATABASE } from '../../src/shell/maps/sharing/disk.ts';

/** Waits until the editor is ready, and no message of progress covers it. */
export async function waitUntilReady(page: Page | Frame): Promise<void> {
  await page.waitForSelector('body[data-ready=true]');
  await page.waitForSelector('#overlay-loaderFrame', { state: 'detached' });
}

/**
 * Resolves when the editor that opens next in the page is connected to the map's room. If it goes before that, the service can't
 * know, and takes its user for present for over a minute. Call it before the editor opens.
 */
export async function whenConnected(page: Page): Promise<void> {
  const socket = await page.waitForEvent('websocket');
  await socket.waitForEvent('framereceived');
}

/** Opens a new map and waits for it. */
export async function openNewMap(page: Page, title = 'Plan'): Promise<void> {
  await page.goto(`/UserSpace/New?title=${encodeURIComponent(title)}`);
  await waitUntilReady(page);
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

/** Whether the browser would ask before the page is left, because others would not get all changes. */
export const wouldAsk = (page: Page | Frame): Promise<boolean> =>
  page.evaluate(() => !window.dispatchEvent(new Event('beforeunload', { cancelable: true })));

/** All that the browser keeps of maps because the service doesn't have it yet. */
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

/**
 * Waits by the page's own clock, and for the next frame: a busy page notices the time later than the test does. Whatever the page
 * has begun before, and was to do sooner, is done then.
 */
export const waitOnPage = (page: Page | Frame, milliseconds: number) =>
  page.evaluate(
    (time) => new Promise((resolve) => setTimeout(() => requestAnimationFrame(resolve), time)),
    milliseconds,
  );

/** Closes the window as a user does, and waits until the page has done all that it does at its end. */
export async function closeWindow(page: Page): Promise<void> {
  const closed = page.waitForEvent('close');
  await page.close({ runBeforeUnload: true });
  await closed;
}

/**
 * Lets so many milliseconds pass at once, and then stops the page's clock. Animations and pauses in typing don't go on, so
 * nothing ends while a slow machine does the rest of the test.
 */
export const stopTime = (page: Page | Frame, passing = 0) =>
  page.evaluate((milliseconds) => {
    const now = performance.now() + milliseconds;
    Object.assign(performance, { now: () => now });
  }, passing);

export const letTimeGoOn = (page: Page | Frame) =>
  page.evaluate(() => Reflect.deleteProperty(performance, 'now'));
