import { expect, test } from 'vitest';
import { openNewMap, ready } from './testing/editor.ts';
import { useProduct } from './testing/service.ts';

const product = useProduct();

/** For all scripts that come before a map shows, as they are sent. What is opened later brings its own. */
const MOST_BYTES = 250_000;

test('a map shows after few scripts', async () => {
  const { context, page } = product;
  await openNewMap(page);
  const network = await context.newCDPSession(page);
  await network.send('Network.setCacheDisabled', { cacheDisabled: true });
  const sizes: Promise<[string, number]>[] = [];
  page.on('requestfinished', (request) => {
    if (request.resourceType() !== 'script') return;
    sizes.push(request.sizes().then((size) => [new URL(request.url()).pathname, size.responseBodySize]));
  });
  await page.reload();
  await ready(page);
  const scripts = await Promise.all(sizes);
  const sum = scripts.reduce((all, [, size]) => all + size, 0);
  expect(scripts.length).toBeGreaterThan(5);
  expect(sum, scripts.map((script) => script.join(' ')).join('\n')).toBeLessThan(MOST_BYTES);
});
