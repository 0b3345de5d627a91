import { expect, test, vi } from 'vitest';
import { ZipBe } from './zipBe.ts';

const scope = globalThis as { tessaly_global_JS64?: string; wasRun?: string };
const zip = new ZipBe();
const pack = (text: string) => new Promise<string>((done) => zip.zipOne('a.js', text, done));

test('a text comes back out of its archive, as text or as data', async () => {
  const archive = await pack('Grün');
  expect(await new Promise((done) => zip.unzipOne(archive, 'a.js', done))).toBe('Grün');
  const files = await new Promise((done) => zip.unzipAll(archive, [], done));
  expect(files).toEqual([{ name: 'a.js', data: 'data:;base64,R3LDvG4=' }]);
});

test('two entries with the same name are both read', async () => {
  const archive = await new Promise<string>((done) =>
    zip.create((writer) =>
      zip.addEntry(writer, 'a.js', 'one', () =>
        zip.addEntry(writer, 'b.js', 'two', () => zip.zipWrite(writer, done)),
      ),
    ),
  );
  const [start = '', data = ''] = archive.split(',');
  const texts: string[] = [];
  zip.unzipOne(`${start},${btoa(atob(data).replaceAll('b.js', 'a.js'))}`, 'a.js', (text) => texts.push(text));
  await expect.poll(() => texts).toEqual(['one', 'two']);
});

test('only the scripts that the page carries run, and damage is told', async () => {
  const alert = vi.spyOn(window, 'alert').mockReturnValue();
  const archive = await pack('globalThis.wasRun = "Grün";');
  zip.unzipEval(archive);
  expect(alert).toHaveBeenCalledOnce();
  scope.tessaly_global_JS64 = archive.slice(archive.indexOf(',') + 1);
  zip.unzipEval(archive);
  await expect.poll(() => scope.wasRun).toBe('Grün');

  zip.unzipOne(archive.slice(0, 60), 'a.js', () => {});
  await expect.poll(() => alert).toHaveBeenCalledTimes(2);
});
