/** The built product with a fresh data folder, for measurements in the running page. */
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Browser, Page } from 'playwright-core';
import { createService } from '../../server/service.ts';
import { readSettings } from '../../server/settings.ts';
import { createSettings } from '../../src/foundation/settings.ts';
import { GlobalStyleLibrary } from '../../src/model/live/styles/styleLibrary.ts';
import { styleLibrary } from '../../src/model/properties/styles/builtInStyles.ts';
import { mapSchema } from '../../src/model/records/mapDocument.ts';
import { toJson } from '../../src/model/records/schema.ts';
import { buildAll } from '../build.ts';
import { largeMap } from './largeMap.ts';

interface BenchProduct {
  readonly address: string;
  /** Stores a map with that many topics, and answers its key. */
  store(topics: number): Promise<string>;
  /** Opens a stored map in a window of its own. */
  open(mapKey: string, prepare?: (page: Page) => Promise<void>): Promise<Page>;
}

/** Runs the work while the service is up. */
export async function withProduct<T>(
  browser: Browser,
  work: (product: BenchProduct) => Promise<T>,
): Promise<T> {
  // Happens at each call, so every group of measurements that comes through here builds the
  // product again first.
  await buildAll();
  const styles = new GlobalStyleLibrary(styleLibrary(), createSettings());
  const dataFolder = await mkdtemp(join(tmpdir(), 'tessaly-'));
  // The settings are read from an empty object instead of the environment, and the folder comes
  // after them so that it wins over theirs.
  const service = await createService({ ...readSettings({}), dataFolder });
  // Port 0 lets the system choose a free one, so the real address is known only from the answer.
  const address = await service.listen({ host: '127.0.0.1', port: 0 });
  try {
    // The `await` matters: without it the `finally` block would stop the service and delete the
    // folder while the work is still going on.
    return await work({
      address,
      async store(topics) {
        const map = toJson(mapSchema, largeMap(topics, styles.startStyle()));
        const reply = await fetch(`${address}/Editor/FirstSave?close=true`, {
          method: 'POST',
          body: JSON.stringify(map),
        });
        const { mapKey } = (await reply.json()) as { mapKey: string };
        return mapKey;
      },
      async open(mapKey, prepare) {
        // A page made directly from the browser has a context of its own, so two windows with the
        // same map share no cookies or storage.
        const page = await browser.newPage({ baseURL: address, viewport: { width: 1440, height: 900 } });
        // Must precede the navigation, or scripts that the caller adds would miss the start of the
        // page.
        await prepare?.(page);
        await page.goto(`/UserSpace/Open/${mapKey}`);
        await page.waitForSelector('body[data-ready=true]');
        // Being ready isn't enough, as the loader may still cover the map. If it is already gone,
        // this returns at once.
        await page.waitForSelector('#overlay-loaderFrame', { state: 'detached' });
        return page;
      },
    });
  } finally {
    // The service stops before its folder is deleted, so that it doesn't lose its files while
    // running. Both steps also follow work that failed.
    await service.close();
    await rm(dataFolder, { recursive: true, force: true });
  }
}
