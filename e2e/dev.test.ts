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
  const answers = () =>
    fetch(address).then(
      ({ ok }) => ok,
      () => false,
    );
  try {
    await expect.poll(answers).toBe(true);
    await page.goto(`${address}/UserSpace/New?title=Plan`);
    await waitUntilReady(page);
    expect(await page.locator('script[src="/src/ui/main.ts"]').count()).toBe(1);
  } finally {
    dev.kill();
    // Its output stays open until its service has ended, too.
    await once(dev, 'close');
  }
});
