import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { expect, test } from 'vitest';
import { waitUntilReady } from './testing/editor.ts';
import { useProduct } from './testing/service.ts';

const product = useProduct();

test('`npm run dev` opens a map with the scripts from their sources', async () => {
  const { page, service } = product;
  // Half of a port that the system has chosen: it chooses none that low, so nothing else takes this one.
  const port = Math.floor(Number(new URL(service.address).port) / 2);
  const address = `http://127.0.0.1:${port}`;
  const env = { ...process.env, PORT: String(port), DATA_DIR: `${service.dataFolder}/dev` };
  const dev = spawn(process.execPath, ['tools/run.mjs', 'tools/dev.ts'], { env });
  // Its output stays open until its service has ended, too. Both may end by themselves, and tell why.
  const hasEnded = once(dev, 'close');
  dev.stderr.pipe(process.stderr, { end: false });
  // As long as the service has not started, a request waits: for good, if it can't.
  const answers = () =>
    fetch(address, { signal: AbortSignal.timeout(5000) }).then(
      ({ ok }) => ok,
      () => false,
    );
  try {
    await expect.poll(answers, { timeout: 90_000 }).toBe(true);
    await page.goto(`${address}/UserSpace/New?title=Plan`);
    await waitUntilReady(page);
    expect(await page.locator('script[src="/src/ui/main.ts"]').count()).toBe(1);
  } finally {
    dev.kill();
    await hasEnded;
  }
});
