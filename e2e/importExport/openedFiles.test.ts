import { expect, test } from 'vitest';
import { call, openNewMap, waitUntilReady, wouldAsk } from '../testing/editor.ts';
import { useProduct } from '../testing/service.ts';
import { openFile } from './fileMenus.ts';

const product = useProduct();

const OUTLINE = 'Trip\r\n\tHôtel\r\n';

async function nativeFile(): Promise<Buffer> {
  const { page } = product;
  await openNewMap(page, 'Trip');
  const data = await call<string>(page, 'coreSaveMap', 'false');
  const reply = await page.request.post('/Editor/SaveAsAnonymous', { data });
  return Buffer.from((await reply.json()).base64, 'base64');
}

test.each([
  ['Sea', '.txt', async () => Buffer.from(OUTLINE), OUTLINE],
  ['Mountains', '.ovmx', nativeFile, 'Trip\r\n'],
])(
  'what was typed into %s%s is in the list of maps when its page has died',
  async (name, ending, content, outline) => {
    const { page, context } = product;
    const file = await content();
    await openNewMap(page, '');
    await openFile(page, name + ending, file);
    await expect.poll(() => call(page, 'coreExport', 'txt', 0, 0)).toBe(outline);
    await page.keyboard.press('Tab');
    await page.keyboard.type('Typed');
    await page.keyboard.press('Enter');
    await expect.poll(() => wouldAsk(page)).toBe(false);
    await page.close();

    const other = await context.newPage();
    await other.goto('/UserSpace/Index');
    await other.getByRole('link', { name }).click();
    await waitUntilReady(other);
    expect(await call(other, 'coreExport', 'txt', 0, 0)).toBe(`${outline}\tTyped\r\n`);
  },
);
