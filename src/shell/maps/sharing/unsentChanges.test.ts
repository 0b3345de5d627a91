import { expect, test, vi } from 'vitest';
import { NOT_BY_USER, textOfValue } from '../../../sharing/values.ts';
import { FakeDisk, FakeStorage } from '../../testing/browserOfPages.ts';
import type { Browser } from './browser.ts';
import { heldNames } from './heldNames.ts';
import { UnsentChanges } from './unsentChanges.ts';

const MAP = 'map';
const PICTURE = 'data:image/png;base64,'.padEnd(20_000, 'A');

/** A storage that rejects texts longer than `most` characters. */
class SmallMemory extends FakeStorage {
  constructor(private readonly most: number) {
    super();
    // As in a browser, only the stored texts may be listed as keys.
    Object.defineProperty(this, 'most', { enumerable: false });
  }

  override setItem(name: string, text: string): void {
    if (text.length > this.most) throw new DOMException('Full', 'QuotaExceededError');
    super.setItem(name, text);
  }
}

/** Locks by which no page is still open. */
const LOCKS = {
  request: <T>(_: string, work: () => Promise<T>) => work(),
  query: async () => ({ held: [] }),
};

function openBrowser(
  parts: { disk?: FakeDisk; storage?: FakeStorage; locks?: Browser['locks'] } = {
    disk: new FakeDisk(),
    storage: new FakeStorage(),
  },
) {
  const events = new EventTarget();
  const browser = { ...parts, events } as unknown as Browser;
  const open = (page: string, onKept?: (isKept: boolean) => void) =>
    new UnsentChanges(browser, MAP, page, onKept);
  /** What the next page takes up, by key. */
  const takeUp = async () => {
    const found = new Map<string, string>();
    await open(`next ${Math.random()}`).takeFromClosedPages((left) => {
      for (const [key, { text }] of left) found.set(key, text);
      return new Map();
    });
    return Object.fromEntries(found);
  };
  return { ...parts, open, takeUp, hide: () => events.dispatchEvent(new Event('pagehide')) };
}

const at = (time: number, text: string) => textOfValue({ kind: NOT_BY_USER, page: 'ada', time, text });

test('the next page takes over the changes in the database and the last ones of a closing page, only once', async () => {
  const { open, takeUp, hide } = openBrowser();
  const page = open('first');
  page.note(
    new Map([
      ['old', at(1, 'old')],
      ['given way', at(1, 'mine')],
      ['changed', at(1, 'before')],
    ]),
  );
  expect(await page.write()).toBe(true);
  page.note(
    new Map([
      ['changed', at(2, 'after')],
      ['new', at(2, 'new')],
    ]),
  );
  page.dropOverwritten([['given way', at(3, 'theirs')]]);
  hide();
  expect(await takeUp()).toEqual({ old: at(1, 'old'), changed: at(2, 'after'), new: at(2, 'new') });
  expect(await takeUp()).toEqual({});
});

test('a newer text counts although an old one is back in `localStorage` after the browser was killed', async () => {
  const storage = new FakeStorage();
  const { open, takeUp, hide } = openBrowser({ disk: new FakeDisk(), storage });
  const page = open('first');
  page.note(new Map([['text', at(1, 'before')]]));
  hide();
  const before = { ...storage };
  page.note(new Map([['text', at(2, 'after')]]));
  await page.write();
  expect({ ...storage }).toEqual({});
  Object.assign(storage, before);
  expect(await takeUp()).toEqual({ text: at(2, 'after') });
});

test('unsent changes stay for the next page when one is killed while it takes them over', async () => {
  const { disk, storage, open, takeUp, hide } = openBrowser();
  open('first').note(new Map([['text', at(1, 'text')]]));
  hide();
  const write = vi.spyOn(disk ?? new FakeDisk(), 'change').mockReturnValue(new Promise(() => {}));
  void open('killed').takeFromClosedPages((left) => left);
  await vi.waitFor(() => expect(write).toHaveBeenCalled());
  write.mockRestore();
  expect(Object.keys(storage ?? {})).not.toEqual([]);
  expect(await takeUp()).toEqual({ text: at(1, 'text') });
});

test('whoever goes on with a text that an earlier page had sent replaces that text, and not the one before it', async () => {
  const { open } = openBrowser({ disk: new FakeDisk(), storage: new FakeStorage(), locks: LOCKS });
  const write = async (page: UnsentChanges, time: number, text: string, before: string) => {
    page.note(new Map([['text', at(time, text)]]), new Map([['text', before]]));
    await page.write();
  };
  await write(open('first'), 1, 'one two', 'one');
  const next = open('next');
  await next.takeFromClosedPages((left) => left);
  await write(next, 2, 'one two three', 'one two');
  const replaced: unknown[] = [];
  await open('last').takeFromClosedPages((left) => {
    replaced.push(left.get('text')?.replaced);
    return left;
  });
  expect(replaced).toEqual(['one two']);
});

test('over plain HTTP, too, a page that looks twice at once for what a closed one has left takes it up only once', async () => {
  const kept = { disk: new FakeDisk(), storage: new FakeStorage() };
  const closed = openBrowser(kept).open('closed');
  closed.note(new Map([['text', at(1, 'text')]]));
  await closed.write();
  const next = openBrowser({ ...kept, locks: heldNames() }).open('next');
  const taken: string[] = [];
  const takeUp = () =>
    next.takeFromClosedPages((left) => {
      taken.push(...left.keys());
      return new Map();
    });
  await Promise.all([takeUp(), takeUp()]);
  expect(taken).toEqual(['text']);
});

test('typed text is kept for the next page until it is on the map', async () => {
  const { open, takeUp, hide } = openBrowser({
    disk: new FakeDisk(),
    storage: new FakeStorage(),
    locks: LOCKS,
  });
  const [killed, closed] = [open('killed'), open('closed')];
  for (const page of [killed, closed]) {
    page.keepTyped(new Map([['text', { text: at(1, 'half a') }]]));
    await page.write();
  }
  expect(await takeUp()).toEqual({ text: at(1, 'half a') });
  closed.note(new Map([['text', at(2, 'half a thought')]]));
  closed.confirm(new Map(closed.all));
  hide();
  expect(await takeUp()).toEqual({});
});

test.each([
  ['lets pages keep nothing', {}],
  [
    'has no locks, so that another window would take it',
    { disk: new FakeDisk(), storage: new FakeStorage() },
  ],
])('what is being typed stays with its page in a browser that %s', async (_, parts) => {
  const { open, takeUp } = openBrowser(parts);
  const page = open('living');
  page.keepTyped(new Map([['text', { text: at(1, 'half a') }]]));
  // If this were false, the user would be warned of losing changes.
  expect(await page.write()).toBe(true);
  expect(await takeUp()).toEqual({});
});

test('thousands of values are kept, and each change writes little', async () => {
  const disk = new FakeDisk();
  const { open, takeUp } = openBrowser({ disk, storage: new FakeStorage() });
  const page = open('first');
  const values = Array.from({ length: 5000 }, (_, n) => [`${n}`, at(n + 1, 'text')] as const);
  page.note(new Map(values));
  await page.write();
  const change = vi.spyOn(disk, 'change');
  page.note(new Map([['17', at(9000, 'changed')]]));
  await page.write();
  const written = change.mock.calls.flatMap(([texts]) => [...texts.values()]).join('');
  expect(written.length).toBeLessThan(100_000);
  expect(await takeUp()).toEqual({ ...Object.fromEntries(values), 17: at(9000, 'changed') });
});

test('texts are kept where the browser has no space for a picture, and the user is told that something would be lost', async () => {
  vi.useFakeTimers();
  const { open, takeUp } = openBrowser({ storage: new SmallMemory(5000) });
  const told: boolean[] = [];
  const page = open('first', (isKept) => told.push(isKept));
  page.note(
    new Map([
      ['text', at(1, 'text')],
      ['picture', at(1, PICTURE)],
    ]),
  );
  expect(await page.write()).toBe(false);
  // A first failure is not told, since most changes are sent a moment later.
  expect(told).toEqual([]);
  await vi.advanceTimersByTimeAsync(5000);
  expect(told.at(-1)).toBe(false);
  page.confirm(new Map([...page.all].filter(([key]) => key === 'picture')));
  await vi.advanceTimersByTimeAsync(5000);
  expect(told.at(-1)).toBe(true);
  vi.useRealTimers();
  expect(await takeUp()).toEqual({ text: at(1, 'text') });
});

test('values that earlier versions have stored in another form can be read', async () => {
  const storage = new FakeStorage();
  const entries = [
    ['text', at(1, 'new'), 'old'],
    ['note', { text: at(1, 'note') }],
  ];
  storage.setItem(`unsent ${MAP} ada 1`, JSON.stringify(entries));
  expect(await openBrowser({ disk: new FakeDisk(), storage }).takeUp()).toEqual({
    text: at(1, 'new'),
    note: at(1, 'note'),
  });
});
