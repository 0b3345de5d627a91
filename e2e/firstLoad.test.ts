import { expect, test } from 'vitest';
import { weigh } from '../tools/weigh.ts';
import { call, openNewMap, waitUntilReady } from './testing/editor.ts';
import { useProduct } from './testing/service.ts';

const product = useProduct();

/**
 * Most bytes of all scripts that load before a map shows, compressed as they are sent. It notices what is too large by mistake:
 * raise it a little for what people need at once.
 */
const MOST_BYTES = 262_000;

test('a map shows after few scripts', async () => {
  const { page } = product;
  // What the page loads once it is idle doesn't count.
  await page.addInitScript(() => Reflect.set(globalThis, 'requestIdleCallback', () => 0));
  await openNewMap(page);
  await page.reload();
  await waitUntilReady(page);
  const scripts = await page.evaluate(() =>
    (performance.getEntriesByType('resource') as PerformanceResourceTiming[])
      .filter(({ name }) => new URL(name).pathname.endsWith('.js'))
      .map(({ name, encodedBodySize }) => ({ name, size: encodedBodySize })),
  );
  const sum = scripts.reduce((all, { size }) => all + size, 0);
  // Less would mean that not all were seen.
  expect(sum).toBeGreaterThan(MOST_BYTES / 2);
  const files = scripts.map(({ name, size }) => `${size} ${name}`).join('\n');
  const help = sum < MOST_BYTES ? '' : await weigh();
  expect(sum, `${files}\n\n${help}`).toBeLessThan(MOST_BYTES);
});

test('a panel that the page has not loaded yet takes what is typed after the first press, or says why not', async () => {
  const { page } = product;
  await page.addInitScript(() => Reflect.set(globalThis, 'requestIdleCallback', () => 0));
  await openNewMap(page);
  const scripts = '**/laterPanels-*.js*';
  await page.route(scripts, (route) => route.abort());
  await page.click('#icon_link');
  await page.getByText('this panel could not be loaded').waitFor();
  await page.keyboard.press('Escape');
  await page.unroute(scripts);
  await page.route(scripts, async (route) => {
    await page.keyboard.type('a.example');
    await route.continue();
  });
  await page.click('#icon_link');
  await expect.poll(() => page.locator('#links_container input').inputValue()).toBe('a.example');
});

test('a note that is opened before its panel has loaded takes all that is typed meanwhile', async () => {
  const { page } = product;
  await page.addInitScript(() => Reflect.set(globalThis, 'requestIdleCallback', () => 0));
  await openNewMap(page);
  await call(page, 'function', 'selectCentralTopic', 'false');
  await call(page, 'submitNotes', '<p>One</p>');
  await page.route('**/laterPanels-*.js*', async (route) => {
    await page.keyboard.type(' two\nthree');
    await route.continue();
  });
  await page.click('#icon_notes');
  await page.waitForSelector('.jodit-wysiwyg');
  await page.click('#notes_close');
  expect(await call(page, 'getValueForNotes')).toBe('<html><body><p>One two</p><p>three</p></body></html>');
});

test('a colour tool that is pressed before its panel has loaded opens it', async () => {
  const { page } = product;
  await page.addInitScript(() => Reflect.set(globalThis, 'requestIdleCallback', () => 0));
  await openNewMap(page);
  // Beside all topics, since the tool for the map's own colour shows while none is selected.
  await page.mouse.click(300, 150);
  await page.click('#group_background_fill_color button');
  await page.waitForSelector('.color-panel');
});
