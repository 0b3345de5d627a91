import { existsSync } from 'node:fs';
import {
  appendFile,
  type FileHandle,
  mkdir,
  open,
  readdir,
  readFile,
  rename,
  rm,
  stat,
  truncate,
  writeFile,
} from 'node:fs/promises';
import { connect } from 'node:net';
import { join } from 'node:path';
import { deflateSync } from 'node:zlib';
import { createEncoder, toUint8Array, writeVarUint } from 'lib0/encoding';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { WebSocket } from 'ws';
import { Awareness, applyAwarenessUpdate, encodeAwarenessUpdate } from 'y-protocols/awareness';
import { Map as SharedValuesMap } from 'yjs';
import {
  answer,
  MAX_MESSAGE_BYTES,
  people,
  question,
  readMessage,
  update,
} from '../../src/sharing/transport/messages.ts';
import { SharedDocument, textOfValueId } from '../../src/sharing/transport/sharedDocument.ts';
import { MAP_ID, textOfValue } from '../../src/sharing/values.ts';
import { SHARING_VERSION } from '../../src/sharing/version.ts';
import { KeyedQueue } from '../store/files.ts';
import { MapStore } from '../store/maps.ts';
import { readMapText } from '../store/mapText.ts';
import { type RunningService, runService, someMap } from '../testing/service.ts';
import type { RoomMember } from './room.ts';
import { Rooms } from './rooms.ts';

let service: RunningService;
beforeEach(async () => {
  service = await runService();
});
/** Services that a test has left behind as a crash would. */
const killed: RunningService[] = [];
afterEach(async () => {
  // The oldest one stops last: it has made the folder that all of them use, and removes it.
  for (const running of [service, ...killed.splice(0).reverse()]) await running.stop();
  vi.restoreAllMocks();
});

async function restartAfterCrash(): Promise<void> {
  killed.push(service);
  service = await runService(service.dataFolder);
}

const ADA = 'aaaaaaaa-1111-4111-8111-111111111111';
const BEN = 'bbbbbbbb-2222-4222-8222-222222222222';
const CARA = 'cccccccc-3333-4333-8333-333333333333';
const textFor = (text: string, time = 1) => textOfValue({ time, page: `${ADA} 1`, kind: 1001, text });
const KEY = `${MAP_ID} 1001`;

interface Ids {
  mapKey: string;
  room: string;
}

/** A page that has opened a map, and follows it. */
class Visitor {
  readonly document = new SharedDocument();
  readonly people = new Awareness(this.document.doc);
  readonly #socket: WebSocket;
  /** The code with which the connection has ended. */
  readonly ended: Promise<number>;
  #answered: (() => void)[] = [];
  /** Whether the room has everything on its disk, as it has said last. */
  isKept: boolean | undefined;
  told = '';
  /** How often the room has asked for what it lacks. */
  asked = 0;
  /** What this page sends is lost. */
  isUnheard = false;

  constructor(
    readonly ids: Ids,
    headers: Record<string, string> = {},
    page = `${ADA} 1`,
    private readonly version = SHARING_VERSION,
  ) {
    const address = service.address.replace('http', 'ws');
    const query = new URLSearchParams({ page, version });
    this.#socket = new WebSocket(`${address}/Editor/Share/${ids.mapKey}/${ids.room}?${query}`, { headers });
    this.ended = new Promise((resolve) => {
      this.#socket.on('close', resolve);
      this.#socket.on('error', () => resolve(0));
    });
    this.#socket.on('message', (data: Buffer) => {
      const message = readMessage(data);
      if (message?.kind === 'answer' || message?.kind === 'update') this.document.apply(message.update);
      if (message?.kind === 'people') applyAwarenessUpdate(this.people, message.update, 'room');
      if (message?.kind === 'question') this.asked += 1;
      if (message?.kind === 'keeping') this.isKept = message.isKept;
      if (message?.kind === 'news') this.told += message.text;
      if (message?.kind === 'answer') this.#answered.shift()?.();
    });
    this.document.onWritten((written) => this.say(update(written)));
  }

  /** Writes it, and knows that the room has it. */
  async write(key: string, text: string): Promise<void> {
    await this.catchUp();
    this.document.write(new Map([[key, textFor(text)]]));
    await this.catchUp();
  }

  get text(): unknown {
    return new Map(this.document.values).get(KEY);
  }

  say(message: Uint8Array): void {
    if (!this.isUnheard) this.#socket.send(message);
  }

  /** Waits until the room has handled all that was sent, and this page has got all that the room has. */
  async catchUp(): Promise<this> {
    if (this.#socket.readyState !== WebSocket.OPEN) {
      await new Promise((resolve) => this.#socket.once('open', resolve));
    }
    const answered = new Promise<void>((resolve) => this.#answered.push(resolve));
    this.say(question(this.document.doc));
    await answered;
    return this;
  }

  async leave(): Promise<void> {
    this.#socket.close(1000);
    await this.ended;
  }

  save(text: string): Promise<unknown> {
    const state = Buffer.from(this.document.state).toString('base64');
    const query = new URLSearchParams({ ...this.ids, state, version: this.version });
    return service.call(`/Editor/Save?${query}`, someMap(text));
  }
}

async function create(text = 'first', attempt = '', person = ADA): Promise<Ids> {
  const query = `close=false&share=true&attempt=${attempt}`;
  const cookie = `person=${person}.x`;
  const reply = await service.call(`/Editor/FirstSave?${query}`, someMap(text), { cookie });
  const { id } = reply._room_ as { id: string };
  return { mapKey: String(reply.mapKey), room: id };
}

interface Loaded {
  error: number;
  topics: { text: string }[];
  _room_: { id: string; values: string; saved: string; rooms: unknown; told?: string };
}

async function load({ mapKey }: Ids, version = SHARING_VERSION, person = ''): Promise<Loaded> {
  const query = new URLSearchParams({ mapKey, mapInstanceId: 'x', share: 'true', version });
  return (await service.get(`/Editor/Load?${query}`, { headers: { cookie: `person=${person}.` } })).json();
}

/** What a person reads who opens the map. */
const toldTo = async (person: string, ids: Ids) => (await load(ids, SHARING_VERSION, person))._room_.told;

/** The values that come with a map that somebody opens now. */
async function opened(ids: Ids, key = KEY) {
  const { topics, _room_ } = await load(ids);
  const document = new SharedDocument();
  document.apply(Buffer.from(_room_.values, 'base64'));
  return { text: topics[0]?.text, room: _room_.id, value: new Map(document.values).get(key) };
}

test('what one page writes reaches the others, and whoever opens the map later, also after a crash', async () => {
  const ids = await create();
  const [ada, ben] = [new Visitor(ids), new Visitor(ids)];
  await Promise.all([ada.catchUp(), ben.catchUp()]);
  ada.document.write(new Map([[KEY, textFor('new')]]));
  await ada.catchUp();
  ben.say(deflateSync(update(written((values) => values.set(MAP_ID, textFor('packed'))))));
  await ben.catchUp();
  await ada.catchUp();
  expect(ben.text).toBe(textFor('new'));
  expect(new Map(ada.document.values).get(MAP_ID)).toBe(textFor('packed'));
  const before = { text: 'first', room: ids.room, value: textFor('new') };
  expect(await opened(ids)).toEqual(before);

  await restartAfterCrash();
  expect(await opened(ids)).toEqual(before);
});

test('a room asks once for a lost update as soon as a later one arrives', async () => {
  const ada = await new Visitor(await create()).catchUp();
  // She has nothing that the room lacks.
  ada.say(answer(ada.document.doc, ada.document.state));
  ada.isUnheard = true;
  ada.document.write(new Map([[KEY, textFor('lost')]]));
  ada.isUnheard = false;
  for (const text of ['next', 'last']) ada.document.write(new Map([[KEY, textFor(text)]]));
  await ada.catchUp();
  expect(ada.asked).toBe(2);
});

test('a new map that a page stores once more, having heard no answer, replaces the first unless others work there', async () => {
  const ids = await create('first', ADA);
  expect((await create('second', ADA)).mapKey).toBe(ids.mapKey);
  const { text, room } = await opened(ids);
  expect(text).toBe('second');
  expect((await create('another one', BEN)).mapKey).not.toBe(ids.mapKey);
  expect((await create('begun by Ben at the same address', ADA, BEN)).mapKey).not.toBe(ids.mapKey);

  const ben = new Visitor({ ...ids, room });
  await ben.write(KEY, 'by Ben');
  await ben.leave();
  expect((await create('third', ADA)).mapKey).not.toBe(ids.mapKey);
  expect(await opened(ids)).toMatchObject({ text: 'second', value: textFor('by Ben') });
  await ben.save('of Ben');
  expect((await create('fourth', ADA)).mapKey).not.toBe(ids.mapKey);
});

test('what somebody writes just before leaving reaches whoever opens the map next', async () => {
  const ids = await create();
  for (const text of ['one', 'two', 'three']) {
    const ada = await new Visitor(ids).catchUp();
    ada.document.write(new Map([[KEY, textFor(text)]]));
    await ada.leave();
    expect(await opened(ids)).toMatchObject({ value: textFor(text) });
  }
});

test('everybody starts from the map with which the room began; the room goes when all is saved', async () => {
  const ids = await create();
  const [ada, ben] = [await new Visitor(ids).catchUp(), await new Visitor(ids).catchUp()];
  ada.document.write(new Map([[KEY, textFor('new')]]));
  await ada.catchUp();
  expect(await ada.save('second')).toEqual({ error: 0 });
  // Ben's page has not received the change: his older map must not replace the newer one.
  const late = new Visitor(ids);
  expect(await late.save('older')).toEqual({ error: 0 });
  expect(await opened(ids)).toMatchObject({ text: 'first', value: textFor('new') });
  await ben.catchUp();
  expect(await ben.save('third')).toEqual({ error: 0 });
  await Promise.all([ada, ben, late].map((visitor) => visitor.leave()));
  const after = await opened(ids);
  expect(after).toMatchObject({ text: 'third', value: undefined });
  expect(after.room).not.toBe(ids.room);
});

test('two people who open a map at the same moment meet in the same room', async () => {
  const ids = await create();
  const [first, second] = [await opened(ids), await opened(ids)];
  expect(second.room).toBe(first.room);
});

test('a map that was renamed in the list has its new name when somebody opens it again', async () => {
  const ids = await create();
  const ada = await new Visitor(ids).catchUp();
  expect(await ada.save('second')).toEqual({ error: 0 });
  await service.post('/UserSpace/Rename', String(new URLSearchParams({ map: ids.mapKey, name: 'Lisbon' })));
  expect(await load(ids)).toMatchObject({ name: 'Lisbon', topics: [{ text: 'first' }] });
  await ada.leave();
});

test('unsaved changes are there when the map is opened again, unless their only author discards them', async () => {
  const ids = await create();
  const ada = await new Visitor(ids).catchUp();
  ada.document.write(new Map([[KEY, textFor('unsaved')]]));
  await ada.catchUp();
  await ada.leave();
  expect(await opened(ids)).toMatchObject({ room: ids.room, value: textFor('unsaved') });
  const discard = (person: string) => {
    const query = new URLSearchParams({ mapKey: ids.mapKey, room: ids.room });
    return service.call(`/Editor/Discard?${query}`, '', { cookie: `person=${person}.x` });
  };
  await discard(BEN);
  expect(await opened(ids)).toMatchObject({ value: textFor('unsaved') });
  await discard(ADA);
  expect(await opened(ids)).toMatchObject({ value: undefined });
});

test.each([
  ['is removed by its only author', ADA, false, { isDeleted: true }],
  ['stays when others have written there', BEN, false, { error: 0 }],
  ['stays when it has been saved', ADA, true, { error: 0 }],
])('a draft that is given up %s', async (_, person, isSaved, reply) => {
  const ids = await create();
  const author = await new Visitor(ids, {}, `${person} 1`).catchUp();
  const typed = textOfValue({ time: 1, page: `${person} 1`, kind: 1001, text: 'typed' });
  author.document.write(new Map([[KEY, typed]]));
  await author.catchUp();
  if (isSaved) await author.save('second');
  await author.leave();
  const query = new URLSearchParams({ mapKey: ids.mapKey, draft: 'true' });
  await service.call(`/Editor/Discard?${query}`, '', { cookie: `person=${ADA}.x` });
  expect(await load(ids)).toMatchObject(reply);
});

/** An update with this many parts that hold no value: two bytes each, which pack to nearly nothing. */
function emptyParts(count: number): Uint8Array {
  const head = createEncoder();
  for (const number of [1, count, 5, 0]) writeVarUint(head, number);
  return Buffer.concat([toUint8Array(head), Buffer.alloc(2 * count, Buffer.of(0, 1)), Buffer.of(0)]);
}

/** A question whose state is this many bytes long. */
function longQuestion(bytes: number): Uint8Array {
  const head = createEncoder();
  for (const number of [0, 0, bytes]) writeVarUint(head, number);
  return Buffer.concat([toUint8Array(head), Buffer.alloc(bytes)]);
}

test('other sites, unknown rooms and unreadable values are refused, and disturb nobody', async () => {
  const ids = await create();
  const ben = await new Visitor(ids).catchUp();
  expect(await new Visitor(ids, { origin: 'http://evil.example' }).ended).toBe(0);
  expect(await new Visitor({ ...ids, room: 'another' }).ended).toBe(4410);
  const bad = [
    Buffer.from('no message'),
    update(new SharedDocument().since()).subarray(0, 3),
    update(written((values) => values.set(KEY, 'no value'))),
    update(written((values) => values.set(KEY, new SharedValuesMap()))),
    update(written((values) => values.set(KEY, textFor('late', Date.UTC(10_000, 0))))),
    update(written((values) => values.set(KEY, textFor('x'.repeat(10_000_000))))),
    update(emptyParts(1_000_001)),
    longQuestion(2_000_000),
    deflateSync(Buffer.from('no message')),
    deflateSync(question(new SharedDocument().doc)).subarray(0, 5),
    deflateSync(Buffer.alloc(MAX_MESSAGE_BYTES + 1)),
  ];
  for (const message of bad) {
    const visitor = await new Visitor(ids).catchUp();
    visitor.say(message);
    expect(await visitor.ended).toBe(4400);
  }
  await ben.catchUp();
  expect([...ben.document.values]).toEqual([]);
});

test.each<[string, (values: SharedValuesMap<unknown>) => void]>([
  ['deleted', (values) => values.delete(KEY)],
  [
    'replaced by one that is deleted itself',
    (values) => {
      values.set(KEY, textFor('new'));
      values.delete(KEY);
    },
  ],
])('no value can be %s', async (_how, remove) => {
  const ids = await create();
  const ada = await new Visitor(ids).catchUp();
  ada.document.write(new Map([[KEY, textFor('kept')]]));
  await ada.catchUp();
  const visitor = await new Visitor(ids).catchUp();
  const { document } = visitor;
  const before = document.state;
  document.doc.transact(() => remove(document.doc.getMap('values')));
  visitor.say(update(document.since(before)));
  expect(await visitor.ended).toBe(4400);
  expect(await opened(ids)).toMatchObject({ value: textFor('kept') });
});

test('after a value with the latest time that is allowed, people can still write others', async () => {
  const ids = await create();
  const ada = await new Visitor(ids).catchUp();
  const ahead = Date.UTC(9999, 0) - 1;
  for (const later of [0, 500]) {
    const keys = Array.from({ length: 500 }, (_, at) => `${MAP_ID} ${at}`);
    ada.document.write(new Map(keys.map((key, at) => [key, textFor('', ahead + later + at)])));
    await ada.catchUp();
  }
  const [value] = new Map((await new Visitor(ids).catchUp()).document.values).values();
  expect(value).toBe(textFor('', ahead + 500));
});

test('two people may have replaced the same value while apart', async () => {
  const ids = await create();
  const [ada, ben] = [await new Visitor(ids).catchUp(), await new Visitor(ids).catchUp()];
  ada.document.write(new Map([[KEY, textFor('before')]]));
  await ada.catchUp();
  await ben.catchUp();
  const away = new SharedDocument();
  away.apply(ben.document.since());
  for (const text of ['one', 'two']) away.write(new Map([[KEY, textFor(text)]]));
  for (const text of ['three', 'four']) ada.document.write(new Map([[KEY, textFor(text)]]));
  await ada.catchUp();
  await ben.catchUp();
  away.apply(ben.document.since());
  // The first update builds on one that the room lacks, and has to wait for it.
  const late = away.state;
  away.write(new Map([[`${MAP_ID} 6001`, textFor('later')]]));
  ben.say(update(away.since(late)));
  ben.say(update(away.since(ben.document.state)));
  await ben.catchUp();
  const values = new Map(away.values);
  expect(new Map(ben.document.values)).toEqual(values);
  expect(await opened(ids)).toMatchObject({ value: values.get(KEY) });
});

test('the stored map lists words that others have replaced unseen: their writer may have left before hearing of it', async () => {
  const ids = await create();
  const both = [await new Visitor(ids).catchUp(), await new Visitor(ids).catchUp()];
  const written = both.map(({ document }, at) => {
    document.write(new Map([[KEY, textFor(`${at}`)]]));
    const id = document.idOfValue(KEY);
    return { text: textFor(`${at}`), id: id && textOfValueId(id) };
  });
  for (const each of [...both, ...both]) await each.catchUp();
  expect(await both[0]?.save('second')).toEqual({ error: 0 });
  for (const each of both) await each.leave();
  const { rooms } = (await load(ids))._room_;
  const gone = written.filter(({ text }) => text !== both[0]?.text).map(({ id }) => id);
  expect(rooms).toMatchObject([{ room: ids.room, unseen: gone }]);
});

test('a request for a WebSocket at an invalid address does not end the service, nor keep it from ending', async () => {
  const { port } = new URL(service.address);
  // With `allowHalfOpen`, the client never closes its own side.
  const socket = connect({ port: Number(port), host: '127.0.0.1', allowHalfOpen: true });
  socket.write('GET // HTTP/1.1\r\nHost: localhost\r\nConnection: Upgrade\r\nUpgrade: websocket\r\n\r\n');
  const answer = await new Promise((resolve) => socket.once('data', (data) => resolve(data.toString())));
  expect(answer).toContain('404');
});

/** A value that names as its predecessor one of the same page that doesn't exist. */
function impossible(): Buffer {
  const value = textFor('impossible');
  const [client, clock, origin] = [7, 0, 5];
  const isTextAfterAnother = 0x88;
  const head = [1, 1, client, clock, isTextAfterAnother, client, origin, 1, 119, value.length];
  return Buffer.from([...head, ...Buffer.from(value), 0]);
}

test.each([
  [
    'an update that cannot be applied',
    (ids: Ids) =>
      new Visitor(ids).catchUp().then((visitor) => {
        visitor.say(update(impossible()));
        return visitor.ended;
      }),
  ],
  ['half an update', ({ mapKey }: Ids) => appendFile(roomFileOf(mapKey), Buffer.from([99, 0, 0, 0, 1, 2]))],
  ['zeros after a power cut', ({ mapKey }: Ids) => appendFile(roomFileOf(mapKey), Buffer.alloc(64))],
  [
    'an update that ends in zeros',
    async (ids: Ids) => {
      await new Visitor(ids).write(KEY, 'lost');
      const bytes = await readFile(roomFileOf(ids.mapKey));
      await writeFile(roomFileOf(ids.mapKey), bytes.fill(0, bytes.length - 20));
    },
  ],
])('%s on the disk costs nothing that was shared before or after it', async (_what, spoil) => {
  const ids = await create();
  const write = async (text: string) => {
    const ada = await new Visitor(ids).catchUp();
    ada.document.write(new Map([[KEY, textFor(text)]]));
    await ada.catchUp();
  };
  await write('before');
  await spoil(ids);
  await restartAfterCrash();
  expect(await opened(ids)).toMatchObject({ room: ids.room, value: textFor('before') });
  await write('after');
  await restartAfterCrash();
  expect(await opened(ids)).toMatchObject({ room: ids.room, value: textFor('after') });
});

test('while the disk takes nothing, pages know that nothing is kept, nor saved; then the room tries again by itself', async () => {
  vi.spyOn(console, 'error').mockReturnValue();
  const ids = await create();
  const [ada, ben] = [await new Visitor(ids).catchUp(), await new Visitor(ids).catchUp()];
  const file = roomFileOf(ids.mapKey);
  // A folder in the place of the file makes all writing fail.
  await rename(file, `${file}.aside`);
  await mkdir(join(file, 'full'), { recursive: true });
  await ada.write(KEY, 'while it was full');
  await ben.catchUp();
  expect(ben.text).toBe(textFor('while it was full'));
  expect([ada.isKept, ben.isKept]).toEqual([false, false]);
  expect(await ada.save('second')).not.toMatchObject({ error: 0 });
  await rm(file, { recursive: true });
  await rename(`${file}.aside`, file);
  await expect.poll(() => [ada.isKept, ben.isKept]).toEqual([true, true]);
  await restartAfterCrash();
  expect(await opened(ids)).toMatchObject({ text: 'first', value: textFor('while it was full') });
});

test.each([
  ['is away', async () => {}],
  // With a file in the place of a folder, nothing can be found out about what is in the folder.
  ['fails in every way', (maps: string) => writeFile(maps, '')],
])(
  'while the disk %s, pages know that nothing is kept; what they write is there afterwards',
  async (_, fail) => {
    vi.spyOn(console, 'error').mockReturnValue();
    const ids = await create();
    const ada = await new Visitor(ids).catchUp();
    const maps = join(service.dataFolder, 'maps');
    await rename(maps, `${maps}.away`);
    await fail(maps);
    await ada.write(KEY, 'meanwhile');
    expect(ada.isKept).toBe(false);
    await rm(maps, { force: true });
    await rename(`${maps}.away`, maps);
    await expect.poll(() => ada.isKept).toBe(true);
    await restartAfterCrash();
    expect(await opened(ids)).toMatchObject({ value: textFor('meanwhile') });
  },
);

const OTHER = `${MAP_ID} 1002`;

test.each<[string, (file: string, earlier: Buffer) => Promise<void>, string | undefined]>([
  // The ids of room and map are the first 77 bytes: four for their length, and the text.
  ['has no id', async (file) => writeFile(file, (await readFile(file)).subarray(77)), textFor('unsaved')],
  ['is an old copy', writeFile, undefined],
  ['is gone', (file) => rm(file), undefined],
])('when the file of a room %s, the stored map opens with what is left', async (_how, spoil, left) => {
  const ids = await create();
  const ada = new Visitor(ids);
  await ada.write(KEY, 'older');
  const earlier = await readFile(roomFileOf(ids.mapKey));
  await ada.write(KEY, 'saved');
  expect(await ada.save('second')).toEqual({ error: 0 });
  await ada.write(OTHER, 'unsaved');
  await spoil(roomFileOf(ids.mapKey), earlier);
  for (let times = 0; times < 2; times++) {
    await restartAfterCrash();
    expect(await opened(ids)).toMatchObject({ text: 'second', value: undefined });
    expect(await opened(ids, OTHER)).toMatchObject({ value: left });
  }
  const ben = new Visitor({ ...ids, room: (await opened(ids)).room });
  await ben.write(KEY, 'new');
  expect(await ben.save('third')).toEqual({ error: 0 });
});

test.each<[string, (file: string, earlier: Buffer) => Promise<void>]>([
  ['is removed', (file) => rm(file)],
  ['is replaced by an old copy', writeFile],
])('a file that %s while people write has everything again after the next change', async (_how, spoil) => {
  const ids = await create();
  const ada = new Visitor(ids);
  await ada.write(KEY, 'one');
  const earlier = await readFile(roomFileOf(ids.mapKey));
  await ada.write(KEY, 'two');
  await spoil(roomFileOf(ids.mapKey), earlier);
  await ada.write(OTHER, 'three');
  await restartAfterCrash();
  expect(await opened(ids)).toMatchObject({ room: ids.room, value: textFor('two') });
  expect(await opened(ids, OTHER)).toMatchObject({ value: textFor('three') });
});

test('an old copy of the map that is put back while people work on it changes nothing, and they are told', async () => {
  const before = await create();
  const map = join(service.dataFolder, 'maps', before.mapKey, 'map.jsonl');
  const old = await readFile(map);
  const ada = new Visitor(before);
  await ada.write(KEY, 'saved');
  expect(await ada.save('second')).toEqual({ error: 0 });
  await ada.leave();
  const ids = { ...before, room: (await opened(before)).room };
  const ben = new Visitor(ids);
  await ben.write(KEY, 'unsaved');
  await writeFile(map, old);
  const now = { room: ids.room, text: 'second', value: textFor('unsaved') };
  expect(await opened(ids)).toEqual(now);
  await expect.poll(() => ben.told).toContain('an earlier copy');
  await restartAfterCrash();
  expect(await opened(ids)).toEqual(now);
});

test('an old copy that is put back when all have left, with work that nobody has saved, is kept and told of', async () => {
  const ids = await create();
  const file = join(service.dataFolder, 'maps', ids.mapKey, 'map.jsonl');
  const ada = new Visitor(ids);
  await ada.write(KEY, 'older');
  await ada.save('second');
  const old = await readFile(file);
  await ada.write(KEY, 'newer');
  await ada.save('third');
  await ada.write(KEY, 'unsaved');
  await ada.leave();
  // By renaming, so that the room never reads half a file while it closes.
  await writeFile(`${file}.old`, old);
  await rename(`${file}.old`, file);
  expect((await load(ids))._room_.told).toContain('an earlier copy');
  expect(await opened(ids)).toMatchObject({ value: textFor('unsaved') });
  const files = (await readdir(join(file, '..'))).filter((name) => name.endsWith('.aside'));
  expect(await readFile(join(file, '..', files[0] ?? ''))).toEqual(old);
});

test('an old copy that is put back for a saved map is told of, until an open page has brought the later work back', async () => {
  const before = await create();
  const file = join(service.dataFolder, 'maps', before.mapKey, 'map.jsonl');
  const old = await readFile(file);
  const ada = new Visitor(before);
  await ada.write(KEY, 'saved');
  await ada.save('second');
  await ada.leave();
  // Somebody opens the map again.
  const { _room_: room } = await load(before);
  const ids = { ...before, room: room.id };
  await new Visitor(ids).catchUp();
  killed.push(service);
  await writeFile(file, old);
  service = await runService(service.dataFolder);

  expect(await toldTo(ADA, ids)).toContain('an earlier copy');
  expect(await new Visitor(ids).ended).toBe(4410);
  const said = JSON.stringify({ room: room.id, state: '', opened: room.rooms });
  const address = `/Editor/BeginAgain?mapKey=${ids.mapKey}&version=${SHARING_VERSION}`;
  const answer = await service.call(address, `${said}\n${JSON.stringify(someMap('second'))}`);
  expect(answer).toMatchObject({ error: 0, isOlder: true });
  expect(await opened(ids)).toMatchObject({ text: 'second', room: ids.room });
  expect(await toldTo(BEN, ids)).toBeUndefined();
});

test('everybody is told once that changes may be missing, until an open page has brought them back', async () => {
  const ids = await create();
  const ada = new Visitor(ids);
  await ada.write(KEY, 'one');
  await ada.write(OTHER, 'two');
  const written = await readFile(roomFileOf(ids.mapKey));
  killed.push(service);
  await writeFile(roomFileOf(ids.mapKey), written.subarray(0, -5));
  service = await runService(service.dataFolder);

  const missing = expect.stringContaining('may be missing');
  const told = [await toldTo(ADA, ids), await toldTo(ADA, ids), await toldTo(BEN, ids)];
  expect(told).toEqual([missing, undefined, missing]);
  const back = await new Visitor(ids).catchUp();
  back.say(answer(ada.document.doc, back.document.state));
  await back.catchUp();
  expect(await toldTo(CARA, ids)).toBeUndefined();
  expect(await opened(ids, OTHER)).toMatchObject({ value: textFor('two') });
});

test('whoever saves a map is told that a copy is kept which somebody has put in its place meanwhile', async () => {
  const ids = await create();
  const file = join(service.dataFolder, 'maps', ids.mapKey, 'map.jsonl');
  const ada = new Visitor(ids);
  await ada.write(KEY, 'new');
  await writeFile(file, (await readFile(file, 'utf8')).replaceAll('first', 'repaired'));
  expect(await ada.save('second')).toEqual({ error: 0 });
  await expect.poll(() => ada.told).toContain('is kept beside');
});

test('the file of an earlier room that is put back brings no older work', async () => {
  const before = await create();
  const ada = new Visitor(before);
  await ada.write(KEY, 'older');
  expect(await ada.save('second')).toEqual({ error: 0 });
  const earlier = await readFile(roomFileOf(before.mapKey));
  await ada.leave();
  const ids = { ...before, room: (await opened(before)).room };
  const ben = new Visitor(ids);
  await ben.write(KEY, 'newer');
  expect(await ben.save('third')).toEqual({ error: 0 });
  await ben.leave();
  await expect.poll(() => existsSync(roomFileOf(ids.mapKey))).toBe(false);
  await writeFile(roomFileOf(ids.mapKey), earlier);
  expect(await opened(ids)).toMatchObject({ text: 'third', value: undefined });
});

const roomFileOf = (mapKey: string) => join(service.dataFolder, 'maps', mapKey, 'room.values');

test('only what is new in a room is written to the disk', async () => {
  const ids = await create();
  const ada = await new Visitor(ids).catchUp();
  for (const text of ['one', 'two']) ada.document.write(new Map([[KEY, textFor(text)]]));
  await ada.catchUp();
  const before = await readFile(roomFileOf(ids.mapKey));
  ada.say(update(ada.document.since()));
  await ada.catchUp();
  expect(await readFile(roomFileOf(ids.mapKey))).toEqual(before);
});

/** What all open files share, to watch what is done with them. */
async function fileMethods(): Promise<FileHandle> {
  const anyFile = await open(service.dataFolder);
  await anyFile.close();
  return Object.getPrototypeOf(anyFile);
}

test('what a room has confirmed outlives a power cut, which leaves only what was flushed', async () => {
  const flushed = new Map<number, number>();
  const files = await fileMethods();
  for (const way of ['sync', 'datasync'] as const) {
    const flush = files[way];
    vi.spyOn(files, way).mockImplementation(async function (this: FileHandle) {
      const { ino, size } = await this.stat();
      await flush.call(this);
      flushed.set(ino, size);
    });
  }
  const ids = await create();
  const ada = await new Visitor(ids).catchUp();
  await ada.write(KEY, 'new');
  vi.restoreAllMocks();
  const path = roomFileOf(ids.mapKey);
  await truncate(path, flushed.get((await stat(path)).ino));
  await restartAfterCrash();
  expect(await opened(ids)).toMatchObject({ value: textFor('new') });
});

function written(write: (values: SharedValuesMap<unknown>) => void): Uint8Array {
  const document = new SharedDocument();
  write(document.doc.getMap('values'));
  return document.since();
}

/** Sends a request to the room, as a page does until its WebSocket is open. */
function callFirst(ids: Ids, version = SHARING_VERSION): Promise<unknown> {
  const query = new URLSearchParams({ ...ids, page: `${ADA} 1`, version });
  const said = Buffer.from(question(new SharedDocument().doc)).toString('base64');
  return service.call(`/Editor/Exchange?${query}`, said);
}

test('a page without a WebSocket counts as having the map open, until it has got one and left', async () => {
  const ids = await create();
  const remove = () => service.post('/UserSpace/Delete', `map=${ids.mapKey}`);
  expect(await callFirst(ids)).toMatchObject({ error: 0 });
  expect((await remove()).headers.get('location')).toContain('?open=');
  const visitor = await new Visitor(ids).catchUp();
  await visitor.leave();
  await expect.poll(async () => (await remove()).headers.get('location')).toContain('?deleted=');
});

test('a page from before an update can neither change nor save a map, and is sent to where that opens', async () => {
  const ids = await create();
  const ada = await new Visitor(ids).catchUp();
  const old = new Visitor(ids, {}, `${BEN} 1`, '');
  expect(await old.ended).toBe(4410);
  expect(await callFirst(ids, '')).toEqual({ error: 1 });
  expect(await old.save('misread')).toEqual({ error: 0, again: true });
  expect(await service.call('/Editor/BeginAgain', `${JSON.stringify(ids)}\n{}`)).toEqual({ error: 4 });
  expect(await load(ids, '')).toEqual({ error: 4 });
  const { result } = await service.call(`/UserSpace/ForceOpen?mapKey=${ids.mapKey}&readOnly=false`);
  expect(result).toContain(`/Editor/Edit/${ids.mapKey}/`);
  expect((await load(ids)).topics).toMatchObject([{ text: 'first' }]);
  await ada.leave();
});

test('a page that is back before its old connection is known to be dead is gone for others when the new one ends', async () => {
  const ids = await create();
  const ben = await new Visitor(ids).catchUp();
  const ada = new Awareness(new SharedDocument().doc);
  const visitors = [await new Visitor(ids).catchUp(), await new Visitor(ids).catchUp()];
  for (const visitor of visitors) {
    ada.setLocalState({ name: 'Ada' });
    visitor.say(people(encodeAwarenessUpdate(ada, [ada.clientID])));
    await visitor.catchUp();
  }
  await expect.poll(() => ben.people.states.get(ada.clientID)).toEqual({ name: 'Ada' });
  await visitors[1]?.leave();
  await expect.poll(() => ben.people.states.has(ada.clientID)).toBe(false);
  ada.destroy();
});

test('work on a map that somebody has deleted meanwhile brings it back, in the same room', async () => {
  const ids = await create();
  const remove = () => service.post('/UserSpace/Delete', `map=${ids.mapKey}`);
  const ada = await new Visitor(ids).catchUp();
  ada.document.write(new Map([[KEY, textFor('unsaved')]]));
  await ada.catchUp();
  await ada.leave();
  await expect.poll(async () => (await remove()).headers.get('location')).toContain('?deleted=');
  expect(await load(ids)).toEqual({ error: 2, isDeleted: true });
  expect(await new Visitor(ids).ended).toBe(4410);
  expect(await service.call(`/Editor/Restore?mapKey=${ids.mapKey}`)).toEqual({ error: 0 });
  expect(await opened(ids)).toMatchObject({ room: ids.room, value: textFor('unsaved') });

  await remove();
  expect(await ada.save('saved')).toEqual({ error: 0 });
  expect(await load(ids)).toMatchObject({ error: 0 });
});

test('the service stops also when pages come back meanwhile', async () => {
  const ids = await create();
  const comeBack = async (): Promise<unknown> => (await new Visitor(ids).ended) !== 0 && comeBack();
  const pages = Array.from({ length: 5 }, comeBack);
  await new Visitor(ids).write(KEY, 'new');
  // A damaged file, so that the service has something to do while it stops.
  await writeFile(join(service.dataFolder, 'maps', ids.mapKey, 'map.jsonl'), '');
  await service.stop();
  await Promise.all(pages);
  service = await runService();
});

test('a map that nobody has open leaves no files of its room behind', async () => {
  const ids = await create();
  await callFirst(ids);
  const ada = await new Visitor(ids).catchUp();
  await ada.leave();
  const files = () => readdir(join(service.dataFolder, 'maps', ids.mapKey));
  await expect.poll(async () => (await files()).sort()).toEqual(['map.jsonl', 'stored.json']);
});

/** A room without connections, which members enter directly. */
async function openRoom() {
  const maps = new MapStore(join(service.dataFolder, 'maps'));
  const key = await maps.create(readMapText(JSON.stringify(someMap())));
  const turns = new KeyedQueue();
  const rooms = new Rooms(maps, turns);
  const find = () => turns.run(key, () => rooms.findOrOpen(key));
  const room = await find();
  const enter = async () => {
    const member = { page: ADA, readOnly: false, send() {}, expel() {}, dismiss() {} };
    await rooms.letIn(key, room.id, member);
    return member;
  };
  return { key, rooms, find, room, enter };
}

test('changes that come while the disk is busy are flushed together, since some disks take long for that', async () => {
  const { rooms, room, enter } = await openRoom();
  const members = [await enter(), await enter(), await enter()];
  const flush = vi.spyOn(await fileMethods(), 'datasync');
  const change = (at: number) => update(written((values) => values.set(`${MAP_ID} ${at}`, textFor(`${at}`))));
  // Each page's next change is heard when the one before is handled.
  const writeThree = async (member: RoomMember, at: number) => {
    for (const round of [1, 2, 3]) await room.hear(member, change(10 * round + at));
  };
  await Promise.all(members.map(writeThree));
  expect(flush).toHaveBeenCalledTimes(3);
  await rooms.close();
});

test('while a room takes what many pages bring at the same time, the service also does other work', async () => {
  const { rooms, room, enter } = await openRoom();
  const members = [await enter(), await enter(), await enter()];
  const change = () => update(written((values) => values.set(KEY, textFor('done offline'))));
  const heard = Promise.all(members.map((member) => room.hear(member, change())));
  await new Promise(setImmediate);
  expect(room.state.size).toBeLessThan(3);
  await heard;
  expect(room.state.size).toBe(3);
  await rooms.close();
});

test('a room goes on when a change could not be sent to one of its pages', async () => {
  vi.spyOn(console, 'error').mockReturnValue();
  const { rooms, room, enter } = await openRoom();
  const [writer, broken] = [await enter(), await enter()];
  broken.send = () => {
    throw new Error('The connection is broken.');
  };
  for (const text of ['one', 'two'])
    await room.hear(writer, update(written((values) => values.set(KEY, textFor(text)))));
  expect(room.state.size).toBe(2);
  await rooms.close();
});

test('the room of a map that was closed unsaved waits on the disk, not in the memory', async () => {
  const { key, rooms, find, room, enter } = await openRoom();
  const member = await enter();
  await room.hear(member, update(written((values) => values.set(KEY, textFor('unsaved')))));
  expect(await find()).toBe(room);
  rooms.leave(key, room, member, false);
  const later = await find();
  expect(later).not.toBe(room);
  expect(later).toMatchObject({ id: room.id, values: room.values });
  await rooms.close();
});
