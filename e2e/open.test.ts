import { expect, test } from 'vitest';
import { useProduct } from './testing/service.ts';

const product = useProduct();

test('from the first page, a name and a click lead to a new map', async () => {
  const { page } = product;
  await page.goto('/');
  await page.getByLabel('Name of the new map').fill('Autumn launch');
  await page.getByRole('button', { name: 'New map' }).click();
  await page.waitForSelector('body[data-ready=true]');
  expect(new URL(page.url()).pathname).toBe('/Editor/Create/QXV0dW1uIGxhdW5jaA__');
});
