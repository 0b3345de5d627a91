/*
 * Plays the editor and the list of maps against a running service, over HTTP. Most flows start
 * with a first save, which yields a map key and a window's instance id; later loads, saves and
 * discards send both. Opening a map only hands out a new instance id, while a successful load
 * makes that window the holder. Error 3 is the answer to a window that may not load or save
 * because another one has the map. Each test gets a service of its own, so maps and holders don't
 * carry over.
 */
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { base64urlsafe } from '../../src/foundation/texts/codecs.ts';
import { type RunningService, runService, someMap } from '../testing/service.ts';

let service: RunningService;
beforeEach(async () => {
  service = await runService();
});
// The real clock comes back here and not at the end of the test that fakes it, so that it also
// returns when that test fails.
afterEach(async () => {
  vi.useRealTimers();
  await service.stop();
});

const query = (values: Record<string, string>) => new URLSearchParams(values).toString();

/** Saves a new map and answers what the editor keeps of the reply. */
async function create(title = 'Über alles / 100 %'): Promise<{ mapKey: string; mapInstanceId: string }> {
  // The title travels only in the page's address, which the service sees as the referer of the
  // first save. It is encoded because a slash or a percent sign would break the path.
  const page = `${service.address}/Editor/Create/${base64urlsafe.encode(title)}?style=5`;
  const reply = await service.call('/Editor/FirstSave?close=false', someMap(), { referer: page });
  return reply as { mapKey: string; mapInstanceId: string };
}

const save = (ids: { mapKey: string; mapInstanceId: string }, map: unknown, close = false) =>
  service.call(`/Editor/Save?${query(ids)}&overwrite=false&close=${close}`, map);

/** Follows a link of the list, and answers the ids that the editor finds in the page's address. */
async function open(mapKey: string): Promise<{ mapKey: string; mapInstanceId: string }> {
  const { headers } = await service.get(`/UserSpace/Open/${mapKey}`);
  // The address begins with a slash, so the first part is empty and two path names follow; the key
  // is part 3 and the instance id part 4. Without a redirect both are empty strings.
  const [, , , key = '', id = ''] = (headers.get('location') ?? '').split('/');
  return { mapKey: key, mapInstanceId: id };
}

const load = async (ids: { mapKey: string; mapInstanceId: string }) =>
  (await service.get(`/Editor/Load?${query(ids)}`)).json();

test('a map is made with the title of its page, saved, closed, listed and opened again', async () => {
  const ids = await create();
  expect(ids).toMatchObject({ error: 0, name: 'Über alles / 100 %', eMail: 'me@localhost' });
  const thumb64 = Buffer.from('a picture').toString('base64');
  const changed = someMap('Changed <b>', { name: 'Über alles / 100 %', _metaobj_: { thumb64 } });
  // The fields _metadata_ and met are sent to show that they aren't kept: the load below returns
  // neither the old metadata nor met.
  expect(await save(ids, { ...changed, _metadata_: 'old', met: 'OnCreateMap' }, true)).toEqual({ error: 0 });

  const list = await (await service.get('/UserSpace/Index')).text();
  expect(list).toContain('>Über alles / 100 %</a>');
  expect(await (await service.get(`/UserSpace/Thumbnail/${ids.mapKey}`)).text()).toBe('a picture');

  const again = await open(ids.mapKey);
  // The metadata is taken out first, as it is JSON within a string and holds ids that differ with
  // each opening.
  const { _metadata_, ...map } = await load(again);
  expect(map).toEqual({ ...changed, error: 0, _import_: 0 });
  expect(JSON.parse(_metadata_)).toMatchObject({
    ...again,
    isShared: true,
    userId: expect.stringMatching(/^\w{8}-/),
  });
  // The term is in lower case and the topic isn't, so case must not matter. The text comes back as
  // it was typed, not escaped for HTML.
  expect(await (await service.get('/Editor/SearchSuggestions?term=chan')).json()).toEqual(['Changed <b>']);

  // Some browsers let a page draw no picture: the list keeps its older one.
  expect(await save(again, someMap('Undrawn'))).toEqual({ error: 0 });
  expect(await (await service.get(`/UserSpace/Thumbnail/${ids.mapKey}`)).text()).toBe('a picture');
});

describe('a map that a page has open without sharing it', () => {
  test('is refused to others until they open it by force; then the first window can’t save any more', async () => {
    const first = await create();
    expect(await load(await open(first.mapKey))).toEqual({ error: 3 });

    const { result } = await service.call(`/UserSpace/ForceOpen?mapKey=${first.mapKey}&readOnly=false`);
    // The result is an address like the one that open() takes apart, so the new instance id is
    // again part 4.
    const second = { mapKey: first.mapKey, mapInstanceId: String(result).split('/')[4] ?? '' };
    expect(await load(second)).toMatchObject({ error: 0 });
    // The stale save must fail before the fresh one is tried, or the old window could overwrite
    // what the new one has loaded.
    expect(await save(first, someMap('stale'))).toEqual({ error: 3 });
    expect(await save(second, someMap('fresh'))).toEqual({ error: 0 });
  });

  test('is free to others after three minutes without a sign of life, and the first window can save until they open it', async () => {
    // Only the date is faked. Timers keep running, since the requests to the service depend on
    // them.
    vi.useFakeTimers({ toFake: ['Date'] });
    const ids = await create();
    const other = await open(ids.mapKey);
    const pass = (minutes: number) => vi.setSystemTime(Date.now() + minutes * 60_000);
    // Counted from the first save, the sign of life comes at minute 2. At minute 4 it is 2 minutes
    // old, so the other window is refused. At 5.1 it is 3.1 minutes old and the map is free, but
    // nobody has taken it, so the first window may still save. At 8.2 the other window loads the
    // map, and from then on the first is refused.
    pass(2);
    await service.post('/Editor/IAmAlive', query({ ...ids, mapName: 'x', dt: 'now' }));
    pass(2);
    expect(await load(other)).toEqual({ error: 3 });
    pass(1.1);
    expect(await save(ids, someMap('late, but alone'))).toEqual({ error: 0 });
    pass(3.1);
    expect(await load(other)).toMatchObject({ error: 0, topics: [{ text: 'late, but alone' }] });
    expect(await save(ids, someMap('too late'))).toEqual({ error: 3 });
    // The clock was wrong, and is set back.
    pass(-60 * 24);
    // The other window's last sign of life now lies a day in the future. It must not count as
    // recent, or the map would stay blocked until the clock caught up.
    expect(await load(ids)).toMatchObject({ error: 0 });
  });

  test('stays with its window when the service starts anew', async () => {
    const ids = await create();
    // The second service works on the same data folder, so it can know the window only from what
    // the first one has written there.
    const next = await runService(service.dataFolder);
    const reply = await next.call(`/Editor/Save?${query(ids)}&close=false`, someMap('after the restart'));
    expect(reply).toEqual({ error: 0 });
    await next.stop();
  });

  test('is free at once when it is closed', async () => {
    const ids = await create();
    const other = await open(ids.mapKey);
    expect(await load(other)).toEqual({ error: 3 });
    expect(await service.call(`/Editor/Discard?${query(ids)}`)).toEqual({ error: 0 });
    expect(await load(other)).toMatchObject({ error: 0 });
  });
});

test('a damaged file about the window that has a map blocks neither the map nor the list', async () => {
  const { mapKey } = await create('Damaged');
  // An empty file is no valid JSON. The first save left the map with its window, so a new window
  // can load it only if the unreadable file counts as no holder.
  await writeFile(join(service.dataFolder, 'maps', mapKey, 'window.json'), '');
  expect(await (await service.get('/UserSpace/Index')).text()).toContain('>Damaged</a>');
  expect(await load(await open(mapKey))).toMatchObject({ error: 0 });
});

test('a page that creates a map creates it once, also when it is loaded again', async () => {
  const page = (await service.get('/UserSpace/New?title=Once')).headers.get('location') ?? '';
  // No redirect means that the page itself is shown, as it hasn't created its map yet.
  expect((await service.get(page)).headers.get('location')).toBeNull();
  const referer = service.address + page;
  const { mapKey, name } = await service.call('/Editor/FirstSave?close=true', someMap(), { referer });
  expect(name).toBe('Once');
  // After the first save, loading the page again leads to the map that it made, so that a reload
  // doesn't start a second one.
  expect((await service.get(page)).headers.get('location')).toBe(`/UserSpace/Open/${mapKey}`);
  // A further first save from the same page must give a new key and leave the map Once alone.
  const imported = await service.call('/Editor/FirstSave', someMap('x', { name: 'Imported there' }), {
    referer,
  });
  expect(imported.mapKey).not.toBe(mapKey);
});

test('a template gives a new map each time, named by its page', async () => {
  await writeFile(
    join(service.dataFolder, 'week-plan.json'),
    JSON.stringify(someMap('Monday', { name: 'Week' })),
  );
  // The first service's data folder serves only as a place for the template; the second service
  // gets it as its template folder.
  const templates = await runService(undefined, { templateFolder: service.dataFolder });
  // The template is found although the case of its id differs from that of the file name. It is
  // handed out under the name MyMap, which gives way to the page's title at the first save.
  const map = await (await templates.get('/Editor/GetTemplate?templateId=Week-Plan')).json();
  expect(map).toMatchObject({ error: 0, name: 'MyMap', topics: [{ text: 'Monday' }] });
  expect(map.guid).not.toBe(someMap().guid);
  const referer = `${templates.address}/Editor/CreateFromTemplate/week-plan/${base64urlsafe.encode('Week 7')}`;
  expect(await templates.call('/Editor/FirstSave', map, { referer })).toMatchObject({ name: 'Week 7' });
  await templates.stop();
});

// Unlike MyMap from a template, a name that the map brings along wins over the title in the
// referer.
test('an imported map keeps its own name, whatever the page was called', async () => {
  const page = `${service.address}/Editor/Create/${base64urlsafe.encode('First')}`;
  const reply = await service.call('/Editor/FirstSave?close=false', someMap('x', { name: 'From a file' }), {
    referer: page,
  });
  expect(reply.name).toBe('From a file');
});

test.each([
  ['no JSON', 'mapKey=1', 400],
  ['a list', '[]', 400],
  ['a map without topics', someMap('x', { topics: [] }), 400],
  // A network has lost the map: the page has to know that another try may succeed.
  ['nothing', '', 503],
])('a save that holds %s is refused and changes nothing', async (_what, body, status) => {
  const ids = await create();
  // The console is silenced just for the refused request, so that errors of the later calls still
  // show.
  const errors = vi.spyOn(console, 'error').mockReturnValue();
  const reply = await service.post(`/Editor/Save?${query(ids)}&close=false`, body);
  errors.mockRestore();
  expect(reply.status).toBe(status);
  expect(await reply.json()).toMatchObject({ error: status, message: expect.any(String) });
  // The window gives the map up, as the load from a new window would otherwise get error 3. Root
  // is the text of the first save, so the refused one has left no trace.
  await service.call(`/Editor/Discard?${query(ids)}`);
  expect(await load((await open(ids.mapKey)) ?? ids)).toMatchObject({ topics: [{ text: 'Root' }] });
});

test('saves at the same time are stored one after the other, each whole', async () => {
  const ids = await create();
  // Each text repeats its own number, so a mixture of two saves would equal none of them. They are
  // long, 50,000 characters or 100,000 for 10 and 11, to give the writes time to overlap.
  const texts = Array.from({ length: 12 }, (_, i) => `${i}`.repeat(50_000));
  const replies = await Promise.all(texts.map((text) => save(ids, someMap(text))));
  expect(replies).toEqual(texts.map(() => ({ error: 0 })));
  await service.call(`/Editor/Discard?${query(ids)}`);
  const map = await load((await open(ids.mapKey)) ?? ids);
  // Which save comes last isn't fixed, so one of the twelve texts is enough, as long as it is
  // complete.
  expect(texts).toContain(map.topics[0].text);
});
