import { randomUUID } from 'node:crypto';
import {
  copyFile,
  type FileHandle,
  mkdir,
  open,
  readdir,
  readFile,
  rename,
  rm,
  truncate,
  utimes,
  writeFile,
} from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { SHARING_VERSION } from '../../src/sharing/version.ts';
import { type RunningService, runService, someMap } from '../testing/service.ts';

let service: RunningService;
beforeEach(async () => {
  service = await runService();
});
afterEach(() => service.stop());

const create = async (name: string, close = true) => {
  const made = await service.call(`/Editor/FirstSave?close=${close}`, someMap('Root', { name }));
  return { mapKey: String(made.mapKey), mapInstanceId: String(made.mapInstanceId) };
};

const fileOf = (mapKey: string) => join(service.dataFolder, 'maps', mapKey, 'map.jsonl');

/** Sends a form of the page, and answers the page that it leads to. */
async function submit(form: string, values: Record<string, string>): Promise<string> {
  const reply = await service.post(`/UserSpace/${form}`, new URLSearchParams(values).toString());
  return (await service.get(reply.headers.get('location') ?? '')).text();
}
const list = async () => (await service.get('/UserSpace/Index')).text();

test('a deleted map can be brought back', async () => {
  const { mapKey: map } = await create('Trip <b>');
  const page = await submit('Delete', { map });
  expect(page).toContain('<b>Trip &lt;b&gt;</b> is deleted.');
  expect(page).toContain('No maps yet');
  await submit('Restore', { map });
  expect(await list()).toContain('>Trip &lt;b&gt;</a>');
});

test('a map that was brought back is there after a power cut, too', async () => {
  const { mapKey: map } = await create('Trip');
  await submit('Delete', { map });
  const folder = dirname(fileOf(map));
  const opened = await open(folder);
  const { ino } = await opened.stat();
  let flushed: string[] = [];
  const sync = vi.spyOn(Object.getPrototypeOf(opened) as FileHandle, 'sync');
  sync.mockImplementation(async function (this: FileHandle) {
    if ((await this.stat()).ino === ino) flushed = await readdir(folder);
  });
  await submit('Restore', { map });
  sync.mockRestore();
  await opened.close();
  expect(flushed).toContain('map.jsonl');
});

test('no name can become a part of the page, wherever it stands', async () => {
  const name = '"><i>Trip</i>';
  const { mapKey } = await create(name);
  const headers = { cookie: `person=${randomUUID()}.${encodeURIComponent(name)}` };
  for (const query of [`menu=${mapKey}`, `open=${mapKey}`]) {
    const page = await (await service.get(`/UserSpace/Index?${query}`, { headers })).text();
    expect(page).toContain('&lt;i&gt;Trip');
    expect(page).not.toContain('<i>');
  }
});

test('a map that nobody has named goes by the text in its middle, saved or not, until somebody names it', async () => {
  const ids = await create('MyMap', false);
  expect(await list()).toContain('>Root</a>');
  const save = (text: string) =>
    service.call(`/Editor/Save?${new URLSearchParams(ids)}&close=false`, someMap(text));
  await save('Harvest');
  expect(await list()).toContain('>Harvest</a>');
  await service.call(`/Editor/Discard?mapKey=${ids.mapKey}&middle=Apple%0Aharvest`, {});
  expect(await list()).toContain('>Apple harvest</a>');
  await submit('Rename', { map: ids.mapKey, name: 'Autumn' });
  await save('Pears');
  expect(await list()).toContain('>Autumn</a>');
});

test('a map with work that nobody has saved yet stands before those that were saved earlier', async () => {
  const { mapKey } = await create('Trip');
  // Disks tell times only to a few milliseconds.
  const earlier = new Date(Date.now() - 1000);
  await utimes(fileOf(mapKey), earlier, earlier);
  await create('Sound');
  const names = async () => [...(await list()).matchAll(/>(Trip|Sound)<\/a>/g)].map(([, name]) => name);
  expect(await names()).toEqual(['Sound', 'Trip']);
  const work = join(dirname(fileOf(mapKey)), 'room.values');
  const write = async (text: string) => {
    await writeFile(work, text);
    await utimes(work, new Date(), new Date(Date.now() + 5000));
  };
  // Somebody has only opened it.
  await write(`4...${mapKey} ${mapKey}`);
  expect(await names()).toEqual(['Sound', 'Trip']);
  await write(`4...${mapKey} ${mapKey} and values`);
  expect(await names()).toEqual(['Trip', 'Sound']);

  const yesterday = new Date(Date.now() - 86_400_000);
  await utimes(fileOf(mapKey), yesterday, yesterday);
  const later = new Date(yesterday.getTime() + 1000);
  await utimes(work, new Date(), later);
  expect(await submit('Rename', { map: mapKey, name: 'Lisbon' })).toContain(later.toISOString());
});

test('a map that somebody has open stays, and keeps the name that it gets meanwhile', async () => {
  const ids = await create('Trip', false);
  const { mapKey: map } = ids;
  expect(await submit('Delete', { map })).toContain('is open somewhere');
  await submit('Rename', { map, name: 'Porto' });
  expect(await submit('Rename', { map, name: ' Lisbon ' })).toContain('>Lisbon</a>');
  const save = `/Editor/Save?${new URLSearchParams(ids)}&close=true`;
  expect(await service.call(save, someMap('New text', { name: 'Trip' }))).toEqual({ error: 0 });
  expect(await list()).toContain('>Lisbon</a>');
});

test.each<[string, (file: string) => Promise<void>, string]>([
  ['cut', (file) => truncate(file, 60), 'Trip'],
  ['empty', (file) => truncate(file, 0), 'A map without a name'],
  [
    'spoilt inside its name',
    (file) => writeFile(file, '{"name":"T\0ip","thumb64":""}\n{}\n'),
    'A map without a name',
  ],
  ['without a name that is a text', (file) => writeFile(file, '{"name":5}\n{}\n'), 'A map without a name'],
  ['full of something else', (file) => writeFile(file, 'no map'), 'A map without a name'],
])('a map whose file is %s is listed as damaged, and disturbs no other', async (_, damage, name) => {
  const { mapKey } = await create('Trip');
  await create('Sound');
  await damage(fileOf(mapKey));
  const page = await list();
  expect(page).toContain(`${name}</a></h2><p>Its file is damaged.`);
  expect(page).toContain('>Sound</a>');
  expect((await service.get(`/UserSpace/File/${mapKey}`)).status).toBe(200);
  const opened = await service.get(
    `/Editor/Load?mapKey=${mapKey}&mapInstanceId=1&share=true&version=${SHARING_VERSION}`,
  );
  expect(await opened.json()).toMatchObject({ message: 'The file of this map is damaged.' });
  expect(await (await service.get('/Editor/SearchSuggestions?term=ro')).json()).toEqual(['Root']);
});

test('a map whose file cannot be read just now is not called damaged', async () => {
  const { mapKey } = await create('Trip');
  await create('Sound');
  const errors = vi.spyOn(console, 'error').mockReturnValue();
  await rm(fileOf(mapKey));
  await mkdir(fileOf(mapKey));
  const page = await list();
  expect(page).toContain('A map without a name</h2><p>Something went wrong in the service.');
  expect(page).toContain('>Sound</a>');
  expect((await service.get(`/UserSpace/Open/${mapKey}`)).status).toBe(500);
  errors.mockRestore();
  await rm(fileOf(mapKey), { recursive: true });
});

test('an earlier copy of a map that somebody has put back is listed as it is', async () => {
  const { mapKey } = await create('Trip');
  const file = fileOf(mapKey);
  await copyFile(file, `${file}.copy`);
  await submit('Rename', { map: mapKey, name: 'Tour' });
  expect(await list()).toContain('>Tour</a>');
  await rename(`${file}.copy`, file);
  expect(await list()).toContain('>Trip</a>');
});

test('whoever opens or reloads a map that is damaged somewhere inside is told so, and can have its file', async () => {
  const { mapKey } = await create('Trip');
  const editor = (await service.get(`/UserSpace/Open/${mapKey}`)).headers.get('location') ?? '';
  expect((await service.get(editor)).status).toBe(200);
  const file = fileOf(mapKey);
  await writeFile(file, (await readFile(file, 'utf8')).replace('"topics"', '\0\0\0'));
  const opened = await service.get(editor);
  const page = await (await service.get(opened.headers.get('location') ?? '')).text();
  expect(page).toContain(`<b>Trip</b> is damaged`);
  expect(page).toContain(`href="/UserSpace/File/${mapKey}" download`);
});

test('who follows an address that leads to nothing gets a page, and a program a record', async () => {
  const asked = await service.get('/Shared/Gone', { headers: { accept: 'text/html,*/*' } });
  expect(asked.status).toBe(404);
  expect(await asked.text()).toContain('href="/UserSpace/Index"');
  expect(await (await service.get('/Shared/Gone')).json()).toMatchObject({ error: 404 });
});

test('names are never cut inside a character: no address and no cookie could hold them', async () => {
  const { mapKey } = await create('Trip \ud83d');
  expect((await service.get(`/UserSpace/Open/${mapKey}`)).headers.get('location')).toMatch(/VHJpcA__$/);
  const name = `${'a'.repeat(39)}😀`;
  const named = await service.post('/UserSpace/Name', new URLSearchParams({ name }).toString());
  expect(named.headers.get('set-cookie')).toContain(encodeURIComponent(name));
});

test('each starting map is offered, and takes the name that the user gives', async () => {
  const page = await list();
  const files = (await readdir('server/templates')).filter((file) => file.endsWith('.json'));
  expect(files.length).toBeGreaterThan(0);
  for (const file of files) expect(page).toContain(`value="${file.replace('.json', '')}"`);
  const made = await service.get('/UserSpace/New?title=&template=meeting');
  expect(made.headers.get('location')).toMatch(/^\/Editor\/CreateFromTemplate\/meeting\/TWVldGluZw__\?map=/);
});
