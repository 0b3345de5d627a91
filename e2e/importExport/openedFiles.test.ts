import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { unzipSync, type Zippable, zipSync } from 'fflate';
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

test('a map with more photos than one request takes opens again from its file, with all of them', async () => {
  const files: Zippable = unzipSync(await nativeFile());
  const photo = Buffer.alloc(9_500_000);
  photo.write('89504e470d0a1a0a0000000d4948445200000001000000010806000000', 'hex');
  const ids = Array.from({ length: 8 }, () => crypto.randomUUID());
  for (const id of ids) files[`pictures/${id}.png`] = [photo, { level: 0 }];
  const folder = await mkdtemp(join(tmpdir(), 'photos-'));
  const path = join(folder, 'Photos.ovmx');
  await writeFile(path, zipSync(files));

  const page = await product.context.newPage();
  await openNewMap(page, '');
  await page.setInputFiles('#emOpenFile', path);
  await expect.poll(() => call(page, 'coreExport', 'txt', 0, 0)).toBe('Trip\r\n');
  for (const id of ids)
    expect((await page.request.get(`/Editor/DownloadImage?imageid=${id}`)).ok()).toBe(true);
  await rm(folder, { recursive: true });
});
