/*
 * Runs the service on temporary folders, damages or swaps the files of a map on disk, and checks
 * what people then see when they open it. A `Page` plays the browser over HTTP: it opens the map,
 * writes values into the room and saves, and `shows` tells which of two marked changes have
 * survived. Before the tests, `beforeAll` builds one data folder with two maps and keeps three
 * sets of file contents in shared variables. Tests that start from this folder work on a copy of
 * it, so they can't disturb each other; the others create maps of their own.
 */
import { cp, mkdtemp, readdir, readFile, rm, utimes, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { update } from '../../src/sharing/transport/messages.ts';
import { SharedDocument } from '../../src/sharing/transport/sharedDocument.ts';
import { MAP_ID, textOfValue } from '../../src/sharing/values.ts';
import { SHARING_VERSION as version } from '../../src/sharing/version.ts';
import { type RunningService, runService, someMap } from '../testing/service.ts';

/**
 * Keys that mark when something was written: before the last save, or after it. Writes that only
 * have to change something use 1003 or 1004 instead, so they don't affect `shows`.
 */
const [SAVED, UNSAVED] = [`${MAP_ID} 1001`, `${MAP_ID} 1002`];

/** Somebody who has a map open. */
class Page {
  readonly document = new SharedDocument();
  /**
   * What the service tells people about the map when it is loaded; undefined when there is nothing
   * to tell.
   */
  told: unknown;
  name: unknown;
  topics: { text: string }[] = [];
  /**
   * `open` sets it, and `write` and `save` send it along, so a page has to be opened before either
   * of them.
   */
  #room = '';

  constructor(
    readonly service: RunningService,
    readonly key: string,
  ) {}

  /**
   * Follows the redirect by hand, then loads the map and adds the room's values to the document.
   * It rejects when the redirect doesn't name the map, so a test in which the map may be damaged
   * beyond opening must catch that, or ask for the address itself.
   */
  async open(): Promise<this> {
    // The page is sent to the list when the map is damaged.
    const { headers } = await this.service.get(`/UserSpace/Open/${this.key}`);
    const { status } = await this.service.get(headers.get('location') ?? '');
    expect([headers.get('location'), status]).toEqual([expect.stringContaining(this.key), 200]);
    const reply = await this.service.get(
      `/Editor/Load?mapKey=${this.key}&mapInstanceId=x&share=true&version=${version}`,
    );
    const { _room_, name, topics } = await reply.json();
    this.name = name;
    this.#room = _room_.id;
    this.told = _room_.told;
    this.topics = topics;
    this.document.apply(Buffer.from(_room_.values, 'base64'));
    return this;
  }

  /**
   * Changes the page's own document first, then sends the change as a single base64 message. The
   * exchange answers with error 1 when the room is not the one that `open` found, so this fails
   * for a page whose room has been replaced.
   */
  async write(key: string): Promise<void> {
    this.document.write(new Map([[key, textOfValue({ time: 1, page: 'a 1', kind: 1001, text: 'new' })]]));
    const query = new URLSearchParams({ mapKey: this.key, room: this.#room, page: 'a 1', version });
    const said = Buffer.from(update(this.document.since())).toString('base64');
    // Only the error is compared, because the answer also carries the room's messages.
    expect(await this.service.call(`/Editor/Exchange?${query}`, said)).toMatchObject({ error: 0 });
  }

  async save(text: string): Promise<void> {
    const state = Buffer.from(this.document.state).toString('base64');
    const query = new URLSearchParams({ mapKey: this.key, room: this.#room, state, version });
    expect(await this.service.call(`/Editor/Save?${query}`, someMap(text))).toEqual({ error: 0 });
  }

  /** Whether the map shows what was written before the last save, and what was written after it. */
  get shows(): { saved: boolean; unsaved: boolean } {
    // A saved change can survive in two places: as the text of the first topic, or as a value of
    // the room. An unsaved one exists only as a value.
    const values = new Map(this.document.values);
    return { saved: this.topics[0]?.text === 'third' || values.has(SAVED), unsaved: values.has(UNSAVED) };
  }
}

const FILES = { map: 'map.jsonl', beginning: 'room.jsonl', values: 'room.values' } as const;
type Name = keyof typeof FILES;
const NAMES: readonly Name[] = ['map', 'beginning', 'values'];
/**
 * A name that is absent or undefined stands for a file that isn't there.
 */
type Contents = Partial<Record<Name, Buffer>>;

const folderOf = (data: string, key: string) => join(data, 'maps', key);

/**
 * Rejects when one of the three files is missing, so it is called only after a page has written
 * and saved.
 */
async function readAll(folder: string): Promise<Contents> {
  const read = async (name: Name) => [name, await readFile(join(folder, FILES[name]))] as const;
  return Object.fromEntries(await Promise.all(NAMES.map(read)));
}

/** The map's files: `whole` when each held something that the others lacked, `older` before that, `foreign` from another map. */
let whole: Contents;
let older: Contents;
let foreign: Contents;
/**
 * The second map in `origin`, to which `whole` and `older` belong. The first one supplies
 * `foreign`.
 */
let key: string;
let origin: string;

beforeAll(async () => {
  origin = await mkdtemp(join(tmpdir(), 'tessaly-'));
  // Makes a map, changes and saves it once, and stops the service again. The map file is read
  // before that save, so the result combines a record that says 'first' with room files from the
  // time after 'second'.
  const create = async () => {
    const service = await runService(origin);
    const { mapKey } = await service.call('/Editor/FirstSave?close=true', someMap('first'));
    const folder = folderOf(origin, String(mapKey));
    const before = await readFile(join(folder, FILES.map));
    const page = await new Page(service, String(mapKey)).open();
    await page.write(`${MAP_ID} 1003`);
    await page.save('second');
    const files = await readAll(folder);
    await service.stop();
    return { key: String(mapKey), folder, files: { ...files, map: before } };
  };
  foreign = (await create()).files;
  const made = await create();
  ({ key, files: older } = made);
  // Without these files, the next page begins a new room.
  for (const name of ['beginning', 'values'] as const) await rm(join(made.folder, FILES[name]));
  const service = await runService(origin);
  const page = await new Page(service, key).open();
  // The order gives each file something of its own: the record gets 'third' from the save, while
  // UNSAVED comes too late for it and is found only among the values.
  await page.write(SAVED);
  await page.save('third');
  await page.write(UNSAVED);
  await service.stop();
  // Read after the stop, so that whatever the service still writes while stopping is included.
  whole = await readAll(made.folder);
});
afterAll(() => rm(origin, { recursive: true }));

/**
 * Half of an odd length is a fraction, which `subarray` cuts off: 7 bytes become 3.
 */
const half = (content: Buffer | undefined) => content?.subarray(0, content.length / 2);

/**
 * These are functions because `beforeAll` fills the contents only after this table has been made.
 */
const DAMAGES: Readonly<Record<string, (name: Name) => Buffer | undefined>> = {
  missing: () => undefined,
  empty: () => Buffer.alloc(0),
  cut: (name) => half(whole[name]),
  older: (name) => older[name],
  "another map's": (name) => foreign[name],
};

/**
 * Returns what it put in place, so that `expectBeside` can look for it later. An empty buffer
 * still counts as content and is written as an empty file; only undefined removes the file, which
 * fails if there is none.
 */
async function damage(folder: string, names: readonly Name[], how: string): Promise<Contents> {
  const contents = Object.fromEntries(names.map((name) => [name, DAMAGES[how]?.(name)]));
  for (const name of names) {
    const [path, content] = [join(folder, FILES[name]), contents[name]];
    if (content) await writeFile(path, content);
    else await rm(path);
  }
  return contents;
}

/** Expects damaged files that were replaced to be kept beside the new ones. */
async function expectBeside(folder: string, contents: Contents): Promise<void> {
  // Content counts as kept when some file in the folder contains it as a whole, whatever that file
  // is called. Missing and empty contents leave nothing to look for and are skipped.
  const files = await Promise.all((await readdir(folder)).map((name) => readFile(join(folder, name))));
  for (const content of Object.values(contents)) {
    if (content?.length) expect(files.some((file) => file.includes(content))).toBe(true);
  }
}

const ALL = { saved: true, unsaved: true };

// Each row names the files that are damaged together, and what must survive. Without the map file,
// the values still hold both changes. Without the values, the record still says 'third', but
// UNSAVED is lost. Without both, neither change is left.
test.each<[Name[], Page['shows']]>([
  [['map'], ALL],
  [['beginning'], ALL],
  [['map', 'beginning'], ALL],
  [['values'], { saved: true, unsaved: false }],
  [['beginning', 'values'], { saved: true, unsaved: false }],
  [['map', 'values'], { saved: false, unsaved: false }],
])(
  'whatever has become of the files with the %j, the map opens with what the others hold',
  async (names, left) => {
    // Damages the same map three times in one way: before the service starts, while it runs, and
    // just before it stops.
    const tryAll = async (how: string) => {
      const data = await mkdtemp(join(tmpdir(), 'tessaly-'));
      await cp(origin, data, { recursive: true });
      const folder = folderOf(data, key);
      const checkMap = async (service: RunningService, left: Page['shows'], contents: Contents) => {
        const page = await new Page(service, key).open();
        // `how` stands on both sides so that a failure names the kind of damage.
        expect({ how, ...page.shows }).toEqual({ how, ...left });
        // Writing and saving let the service renew its files, which the next `damage` relies on
        // when it removes them. The text that is saved depends on `shows`: if 'third' were saved
        // where that change is lost, the next check would see it come back.
        await page.write(`${MAP_ID} 1004`);
        // It saves what it shows.
        await page.save(page.shows.saved ? 'third' : 'fourth');
        await expectBeside(folder, contents);
        return page;
      };

      // The service is not running.
      const contents = await damage(folder, names, how);
      let service = await runService(data);
      // Of values that were cut, the first half is still there.
      const page = await checkMap(service, how === 'cut' ? { ...left, saved: true } : left, contents);
      // Missing files are not reported.
      if (!left.unsaved && how !== 'missing') expect([how, page.told]).toEqual([how, expect.any(String)]);
      // While people have the map open.
      await checkMap(service, page.shows, await damage(folder, names, how));
      // Just before the service stops.
      const last = await damage(folder, names, how);
      // The damage is done before this stop, so what the service still knows must outlast it.
      await service.stop();
      service = await runService(data);
      await checkMap(service, page.shows, last);
      await service.stop();
      await rm(data, { recursive: true });
    };
    // The kinds of damage run side by side, each with its own copy of the folder and its own
    // service.
    await Promise.all(Object.keys(DAMAGES).map(tryAll));
  },
);

// Where the last column is left out, the words of the first topic are lost and its text must be
// undefined. 'cut' takes five bytes off the end of a file, while 'no topic' leaves only its first
// 30 bytes, from which the name can still be read.
test.each<[string, Partial<Record<Name, 'cut' | 'foreign' | 'missing' | 'no topic'>>, string, string?]>([
  ['its own words', { map: 'foreign' }, 'Trip', 'Trip'],
  ['what is left of its own words', { map: 'cut', beginning: 'foreign' }, 'Trip', 'Trip'],
  ['the words that people wrote there', { map: 'foreign', beginning: 'missing' }, 'MyMap'],
  ['those words and its own name', { map: 'no topic', beginning: 'foreign' }, 'Trip'],
])('a map in whose place somebody has put another one opens with %s', async (_, damages, name, text) => {
  const data = await mkdtemp(join(tmpdir(), 'tessaly-'));
  let service = await runService(data);
  const create = async (name: string) => {
    const topics = [{ text: name }, { text: 'First', topicType: 2 }];
    const { mapKey } = await service.call('/Editor/FirstSave?close=true', someMap('', { name, topics }));
    return String(mapKey);
  };
  const [own, other] = [await create('Trip'), await create('Garden')];
  // No topic says 'third' in this test, so `shows.saved` can become true only through this value.
  await (await new Page(service, own).open()).write(SAVED);
  await service.stop();
  // The map file of Garden serves as the foreign content, also where it takes the place of the
  // beginning.
  const good = await readFile(join(folderOf(data, other), FILES.map));
  for (const [name, how] of Object.entries(damages)) {
    const path = join(folderOf(data, own), FILES[name as Name]);
    if (how === 'missing') await rm(path);
    else if (how === 'foreign') await writeFile(path, good);
    else await writeFile(path, (await readFile(path)).subarray(0, how === 'cut' ? -5 : 30));
  }

  service = await runService(data);
  const page = await new Page(service, own).open();
  expect([page.name, page.topics[0]?.text, page.shows.saved]).toEqual([name, text, true]);
  await service.stop();
  await rm(data, { recursive: true });
});

test('where nothing but the words of another map is left, the map is damaged', async () => {
  const data = await mkdtemp(join(tmpdir(), 'tessaly-'));
  await cp(origin, data, { recursive: true });
  // The folder holds two maps, so this is the one that `key` doesn't name.
  const other = (await readdir(join(data, 'maps'))).find((name) => name !== key) ?? '';
  // Empties all three files first; the values of the map `key` then go into the values file.
  // Nothing that belongs to this map itself remains.
  await damage(folderOf(data, other), NAMES, 'empty');
  await writeFile(join(folderOf(data, other), FILES.values), whole.values ?? '');
  const service = await runService(data);
  // Asked for directly, since `Page.open` expects to be led to the map.
  const { headers } = await service.get(`/UserSpace/Open/${other}`);
  expect(headers.get('location')).toContain('damaged');
  await service.stop();
  await rm(data, { recursive: true });
});

test('a good file that is put back while the service runs is opened, or kept beside the map if people are working on it', async () => {
  const service = await runService();
  const topics = ['one', 'two', 'three'].map((text) => ({ text, topicType: 2 }));
  // Cuts the record just before the word 'three', so that the first two topics can still be read
  // and the third is lost.
  const openCut = async () => {
    const { mapKey } = await service.call('/Editor/FirstSave?close=true', someMap('', { topics }));
    const file = join(folderOf(service.dataFolder, String(mapKey)), FILES.map);
    const good = await readFile(file);
    await writeFile(file, good.subarray(0, good.indexOf('three')));
    const page = await new Page(service, String(mapKey)).open();
    expect(page).toMatchObject({ topics: topics.slice(0, 2), told: expect.stringContaining('damaged') });
    return { file, good, page };
  };
  const closed = await openCut();
  // Nobody has written since the cut map was opened, so the file that is put back counts and all
  // three topics return.
  await writeFile(closed.file, closed.good);
  expect(await closed.page.open()).toMatchObject({ topics, told: undefined });

  const { file, good, page } = await openCut();
  // Here somebody has written before the file is put back. The save must then keep their work as
  // the map, and the good file beside it.
  await page.write(SAVED);
  await writeFile(file, good);
  await page.save('by those who were there');
  await expectBeside(join(file, '..'), { map: good });
  await service.stop();
});

test.each(['goes on', 'stops', 'stops under an open page'])(
  'whoever puts the good files back finds everything again when the service %s',
  async (how) => {
    // Cuts the named files, opens the map, puts the contents of `whole` back and opens the map
    // again. Nothing may be lost by then, and nobody may be told of damage.
    const tryOut = async (names: readonly Name[]) => {
      const data = await mkdtemp(join(tmpdir(), 'tessaly-'));
      await cp(origin, data, { recursive: true });
      const folder = folderOf(data, key);
      await damage(folder, names, 'cut');
      let service = await runService(data);
      // When too little is left, `open` rejects, and the test goes on without a page.
      const before = await new Page(service, key).open().catch(() => undefined);
      if (how === 'stops under an open page') await before?.write(`${MAP_ID} 1004`);
      for (const name of names) await writeFile(join(folder, FILES[name]), whole[name] ?? '');
      if (how !== 'goes on') {
        // The good files are already back when the service stops, so stopping must not cost
        // anything that they hold.
        await service.stop();
        service = await runService(data);
      }
      const page = await new Page(service, key).open();
      expect([names, page.shows, page.told]).toEqual([names, ALL, undefined]);
      await service.stop();
      await rm(data, { recursive: true });
    };
    // Six sets of files: each one alone, the first two, the last two, and all three.
    await Promise.all([...NAMES.map((name) => [name]), NAMES.slice(0, 2), NAMES.slice(1), NAMES].map(tryOut));
  },
);

test('a file that is put there while people write is told apart from the one before, even if it is as long', async () => {
  const data = await mkdtemp(join(tmpdir(), 'tessaly-'));
  let service = await runService(data);
  const { mapKey } = await service.call('/Editor/FirstSave?close=true', someMap('first'));
  const page = await new Page(service, String(mapKey)).open();
  await page.write(SAVED);
  const file = join(folderOf(data, String(mapKey)), FILES.values);
  // Reversing the bytes gives other contents of the same length, so a comparison of lengths would
  // miss the change.
  const other = (await readFile(file)).reverse();
  await writeFile(file, other);
  // This write meets the foreign file. Both must survive: the foreign bytes beside the map, and
  // the values from before and after the swap.
  await page.write(UNSAVED);
  await service.stop();
  await expectBeside(join(file, '..'), { values: other });
  service = await runService(data);
  expect((await new Page(service, String(mapKey)).open()).shows).toEqual(ALL);
  await service.stop();
  await rm(data, { recursive: true });
});

/** What somebody does with a map's files while its room has unsaved changes. */
type Change = (folder: string, backup: Buffer) => Promise<unknown>;
/**
 * The backup is from the time of 'second', so it lacks the later text 'third'.
 */
const putBack: Change = (folder, backup) => writeFile(join(folder, FILES.map), backup);
/**
 * The record says 'third' after the saves, but still 'first' when nobody has saved, so the
 * expression covers both.
 */
const repair: Change = async (folder) => {
  const file = join(folder, FILES.map);
  await writeFile(file, (await readFile(file, 'utf8')).replace(/first|third/g, 'repaired'));
};

interface Circumstances {
  /** Without it, the files change while the service is stopped. */
  when?: 'it runs' | 'it is about to stop';
  /**
   * The data folder is copied after the stop and the original deleted, so the service starts from
   * the copy.
   */
  isCopied?: boolean;
  /**
   * Skips the saves of 'second' and 'third', but not the one at the end.
   */
  isNeverSaved?: boolean;
  /**
   * A part of what people must be told. Without it, they must be told nothing.
   */
  told?: string;
  /**
   * How many files ending in '.aside' must be there at the end; 0 when left out.
   */
  kept?: number;
}

test.each<[string, Change, Circumstances]>([
  ['a backup', putBack, { told: 'an earlier copy', kept: 1 }],
  ['a backup, while the service runs', putBack, { when: 'it runs', told: 'an earlier copy', kept: 1 }],
  ['a backup, before a stop', putBack, { when: 'it is about to stop', told: 'an earlier copy', kept: 1 }],
  ['a file mended by hand, while the service runs', repair, { when: 'it runs', kept: 1 }],
  ['a file mended by hand', repair, { kept: 1 }],
  ['a file mended by hand, before anybody has saved', repair, { isNeverSaved: true, kept: 1 }],
  ['the same file', async () => {}, {}],
  ['the same file of another time', (folder) => utimes(join(folder, FILES.map), 1, 1), {}],
  ['one stored just before a crash, or an update', (folder) => rm(join(folder, 'stored.json')), {}],
  ['one from a copy that was made while people saved', putBack, { isCopied: true }],
])(
  'whatever is put in the place of a map is kept, no later work is lost, and people are told only of a backup: %s',
  async (_, change, how) => {
    const { when, isCopied, isNeverSaved, told, kept = 0 } = how;
    let data = await mkdtemp(join(tmpdir(), 'tessaly-'));
    let service = await runService(data);
    const mapKey = String((await service.call('/Editor/FirstSave?close=true', someMap('first'))).mapKey);
    const page = await new Page(service, mapKey).open();
    await page.write(`${MAP_ID} 1003`);
    const save = async (text: string) => isNeverSaved || page.save(text);
    await save('second');
    const backup = await readFile(join(folderOf(data, mapKey), FILES.map));
    // Written after the backup was read, so with the backup in place this change can show only
    // through the values.
    await page.write(SAVED);
    await save('third');
    await page.write(UNSAVED);
    if (!when) await service.stop();
    if (isCopied) {
      await cp(data, `${data} copy`, { recursive: true });
      await rm(data, { recursive: true });
      data = `${data} copy`;
    }
    await change(folderOf(data, mapKey), backup);
    // By default, the change falls between stop and start. Here it comes before the stop, and with
    // 'it runs' there is no restart at all.
    if (when === 'it is about to stop') await service.stop();
    if (when !== 'it runs') service = await runService(data);
    const next = await new Page(service, mapKey).open();
    expect(next).toMatchObject({ shows: ALL, told: told && expect.stringContaining(told) });
    // The files put aside are counted only after this further work, which must neither remove them
    // nor add more.
    await next.write(`${MAP_ID} 1004`);
    await next.save('fourth');
    const aside = (await readdir(folderOf(data, mapKey))).filter((name) => name.endsWith('.aside'));
    expect(aside).toHaveLength(kept);
    await service.stop();
    await rm(data, { recursive: true });
  },
);
