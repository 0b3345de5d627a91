import { type ChildProcess, spawn } from 'node:child_process';
import { chromium } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { findBrowser } from '../tools/lib/browser.ts';

let service: ChildProcess;
const address = 'http://127.0.0.1:8091';

beforeAll(async () => {
  service = spawn('node', ['-e', "import('./dist/server/main.js').then((m) => m.start())"], {
    env: { ...process.env, PORT: '8091' },
  });
  await new Promise((resolve) => service.stdout?.once('data', resolve));
});
afterAll(() => service.kill());

test('the editor opens in a browser', async () => {
  const browser = await chromium.launch({ executablePath: findBrowser() ?? '' });
  const page = await browser.newPage();
  await page.goto(`${address}/`);
  await page.waitForSelector('body[data-ready=true]');
  expect(await page.title()).toBe('Tessaly');
  await browser.close();
});
