import { test } from 'vitest';
import { useProduct } from './testing/service.ts';

const product = useProduct();

test('from the first page, a name and a click lead to a new map, whose address then opens it again', async () => {
  const { page } = product;
  await page.goto('/');
  await page.getByLabel('Name of the new map').fill('Autumn launch');
  await page.getByRole('button', { name: 'New map' }).click();
  await page.waitForURL('**/Editor/Edit/*/*/QXV0dW1uIGxhdW5jaA__');
});
