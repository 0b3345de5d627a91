/** What the page weighs, how soon it shows a map, and whether its memory stays flat over many edits. */

import type { Browser, Page } from 'playwright-core';
import type { EntryPointName } from '../../src/shell/entryPoints/entryPoints.ts';
import { withProduct } from './product.ts';

const EDITS = 1000;

export const measureLoad = (browser: Browser): Promise<Record<string, number>> =>
  withProduct(browser, async ({ store, open }) => {
    // The preparation runs before the page is opened, which is what lets the script below be in
    // place ahead of the page's own.
    const page = await open(await store(1000), async (each) => {
      await each.addInitScript(() => {
        // What the page loads once it is idle doesn't count.
        Reflect.set(globalThis, 'requestIdleCallback', () => 0);
        // Asks again in each frame until the page is marked ready and the loader is gone. The
        // script starts before the document is built, so the body may still be absent.
        const look = () => {
          const isShown = document.body?.dataset.ready && !document.querySelector('#overlay-loaderFrame');
          if (isShown) performance.mark('map shown');
          else requestAnimationFrame(look);
        };
        requestAnimationFrame(look);
      });
    });
    const load = await page.evaluate(() => {
      const files = performance.getEntriesByType('resource') as PerformanceResourceTiming[];
      // Compares the path alone, so a query after the file name doesn't hide a script. The sizes
      // summed below are those before decompression.
      const scripts = files.filter(({ name }) => new URL(name).pathname.endsWith('.js'));
      return {
        'scripts, kB': scripts.reduce((sum, { encodedBodySize }) => sum + encodedBodySize, 0) / 1000,
        'map shown after, ms': performance.getEntriesByName('map shown')[0]?.startTime ?? Number.NaN,
      };
    });
    // The first edits fill caches that stay.
    await editOften(page);
    // The collection of garbage is part of each reading, so a clear rise from this figure to the
    // next one means that the second thousand edits left something behind.
    const before = await memoryOf(page);
    await editOften(page);
    return { ...load, 'memory, MB': before, 'after more edits': await memoryOf(page) };
  });

/** Each edit is drawn and undone again. */
async function editOften(page: Page): Promise<void> {
  // The number of edits is handed over as an argument, because the function runs in the page and
  // can't reach the constants of this module.
  await page.evaluate(async (edits) => {
    const call = (name: EntryPointName, ...values: unknown[]) =>
      Reflect.get(window, `orvella_backend_${name}`)(...values);
    call('function', 'selectCentralTopic', 'false');
    for (let i = 0; i < edits; i++) {
      call('changeText', `text ${i}`);
      // Waits between the change and its undo, so the page gets a frame while the new text is in
      // place. That happens for edits 0, 10, 20 and so on, 100 times in a call.
      if (i % 10 === 0) await new Promise(requestAnimationFrame);
      call('undo');
    }
  }, EDITS);
}

async function memoryOf(page: Page): Promise<number> {
  const session = await page.context().newCDPSession(page);
  // Without this the figure would include objects that are no longer reachable, and would depend
  // on when the browser last cleaned up.
  await session.send('HeapProfiler.collectGarbage');
  const { usedSize } = await session.send('Runtime.getHeapUsage');
  return usedSize / 1e6;
}
