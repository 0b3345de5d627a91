/** Changes of the whole map, each of which is done in one go: how long the page then pauses, and how soon one sees it. */

import type { Browser, Page } from 'playwright-core';
import type { EntryPointName } from '../../src/shell/entryPoints/entryPoints.ts';
import { withProduct } from './product.ts';

const RUNS = 7;
/** Milliseconds after which all animations of a change are over. */
const REST = 1500;

interface Watched {
  /** When it was made and when it was first seen, by the clock that all pages share. */
  readonly made: number;
  readonly seen: number;
  /** The longest time between two frames. */
  readonly pause: number;
}

/** Runs in the page. Makes a change, unless somebody else makes it, and looks at the map for a while. */
function watchMap({ call, time }: { call: readonly string[] | undefined; time: number }): Promise<Watched> {
  const small = new OffscreenCanvas(72, 45).getContext('2d', { willReadFrequently: true });
  const look = () => {
    const map = document.querySelector<HTMLCanvasElement>('#myCanvas');
    if (!small || !map) throw new Error('There is no map');
    small.clearRect(0, 0, 72, 45);
    small.drawImage(map, 0, 0, 72, 45);
    return small.getImageData(0, 0, 72, 45).data.join();
  };
  return new Promise((resolve) => {
    const before = look();
    requestAnimationFrame(() => {
      const start = performance.now();
      let [last, pause, seen] = [start, 0, Number.NaN];
      const made = Date.now();
      const [name, ...values] = call ?? [];
      if (name) Reflect.get(window, `orvella_backend_${name}`)(...values);
      const next = () => {
        const now = performance.now();
        pause = Math.max(pause, now - last);
        last = now;
        if (Number.isNaN(seen) && look() !== before) seen = Date.now();
        if (now < start + time) requestAnimationFrame(next);
        else resolve({ made, seen, pause });
      };
      requestAnimationFrame(next);
    });
  });
}

type Call = readonly [EntryPointName, ...string[]];

const call = (page: Page, [name, ...values]: Call) =>
  page.evaluate(([entry, given]) => void Reflect.get(window, entry)(...given), [
    `orvella_backend_${name}`,
    values,
  ] as const);

/** The longest pause, and the time until it is seen. */
type Times = readonly [pause: number, shown: number];

async function timesOf(page: Page, change: Call): Promise<Times> {
  const { made, seen, pause } = await page.evaluate(watchMap, { call: change, time: REST });
  return [pause, seen - made];
}

/** The longest pause on another page that shows the map, and the time until the change is seen there. */
async function timesAtOther(page: Page, other: Page, change: Call): Promise<Times> {
  const watching = other.evaluate(watchMap, { call: undefined, time: 2 * REST });
  await page.waitForTimeout(100);
  const made = Date.now();
  await call(page, change);
  const { seen, pause } = await watching;
  return [pause, seen - made];
}

const median = (times: number[]) => times.toSorted((a, b) => a - b)[times.length >> 1] ?? Number.NaN;

export const LARGE_CHANGES = ['style', 'its undo', 'deletion', 'its undo ', 'at others'] as const;

/** Milliseconds by size of the map: for each change the longest pause, then the time until it is seen. */
export const measureLargeChanges = (
  browser: Browser,
  sizes: readonly number[],
): Promise<Map<number, string[]>> =>
  withProduct(browser, async ({ store, open }) => {
    const results = new Map<number, string[]>();
    for (const size of sizes) {
      const mapKey = await store(size);
      const page = await open(mapKey);
      await call(page, ['viewReset']);
      await page.waitForTimeout(REST);
      const runs: Times[][] = [];
      for (let run = 0; run < RUNS; run++) {
        const style = await timesOf(page, ['changeMapStyle', String(1 + (run % 3))]);
        const styleUndone = await timesOf(page, ['undo']);
        await call(page, ['function', 'selectAll', '1,0,0']);
        const deletion = await timesOf(page, ['deleteSelected']);
        runs.push([style, styleUndone, deletion, await timesOf(page, ['undo'])]);
      }
      const other = await open(mapKey);
      await call(other, ['viewReset']);
      await other.waitForTimeout(REST);
      for (const [run, times] of runs.entries()) {
        times.push(await timesAtOther(page, other, ['changeMapStyle', String(1 + (run % 3))]));
      }
      await page.close();
      await other.close();
      results.set(
        size,
        LARGE_CHANGES.map((_, change) =>
          [0, 1]
            .map((which) => median(runs.map((run) => run[change]?.[which] ?? Number.NaN)).toFixed(0))
            .join('/'),
        ),
      );
    }
    return results;
  });
