// Measures how the editor copes with large maps, in a real browser. `npm run bench -- 5000` takes one size only.
import { chromium } from 'playwright-core';
import { createServer } from 'vite';
import { findBrowser } from '../lib/browser.ts';

const SIZES = [100, 1000, 5000, 20_000];

export async function main(args: string[]): Promise<void> {
  const executablePath = findBrowser();
  const server = await createServer({
    configFile: false,
    logLevel: 'error',
    server: { host: '127.0.0.1', port: 8130, hmr: false },
  });
  await server.listen();
  const browser = await chromium.launch(executablePath ? { executablePath } : {});
  const page = await browser.newPage({ viewport: { width: 1440, height: 900 } });
  page.on('pageerror', (error) => console.error(error));
  await page.goto(`${server.resolvedUrls?.local[0]}tools/bench/page.html`);
  for (const size of args.length > 0 ? args.map(Number) : SIZES) {
    // As text: the loader of this file would rewrite an import.
    const times = await page.evaluate(`import('/tools/bench/page.ts').then((page) => page.measure(${size}))`);
    console.log(size, JSON.stringify(times));
  }
  await browser.close();
  await server.close();
}
