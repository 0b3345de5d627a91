import { expect, test } from 'vitest';
import { call, letTimeGoOn, stopTime, topicTexts, waitOnPage, waitUntilReady } from '../testing/editor.ts';
import { useProduct } from '../testing/service.ts';

const product = useProduct();

test('a text is looked up when the keys have rested, and what is found is one undo', async () => {
  const { page } = product;
  await page.route('**/profileBrowser.js*', async (route) => {
    const response = await route.fetch();
    await route.fulfill({ response, body: `${await response.text()};orvella.spider = true;` });
  });
  const asked: string[][] = [];
  await page.route('**/Spider/*', (route) => {
    const { request_type, request_data } = JSON.parse(route.request().postData() ?? '');
    const [node] = request_data.state.nodes;
    asked.push([request_type, ...request_data.state.nodes.map(({ label }: { label: string }) => label)]);
    const nodes = [{ ...node, ssid: 'a' }, ...['Beans', 'Milk'].map((label) => ({ ssid: label, label }))];
    const edges = ['Beans', 'Milk'].map((target) => ({
      source: 'a',
      target,
      hash: target,
      direction: 'none',
    }));
    return route.fulfill({ json: { result: { nodes, edges } } });
  });
  await page.goto('/Editor/AnonymousCreate/k1');
  await waitUntilReady(page);
  // With time stopped, no pause in the typing triggers the look-up before the second topic has its text.
  await stopTime(page);
  const isLoaded = page.waitForResponse('**/webCloud-*.js');
  await page.keyboard.type('Coffee');
  await page.keyboard.press('Tab');
  await page.keyboard.type('Mine');
  await letTimeGoOn(page);
  await isLoaded;
  // More than two of the pauses that trigger it.
  await waitOnPage(page, 2500);
  expect(asked).toEqual([]);
  await page.keyboard.press('Enter');
  await expect.poll(() => topicTexts(page)).toEqual(['Coffee', 'Mine', 'Beans', 'Milk']);
  await expect.poll(() => asked.map(([type]) => type)).toEqual(['Lookup', 'Layout']);
  expect(asked[0]).toEqual(['Lookup', 'Coffee', 'Mine']);
  await call(page, 'undo');
  expect(await topicTexts(page)).toEqual(['Coffee', 'Mine']);
});
