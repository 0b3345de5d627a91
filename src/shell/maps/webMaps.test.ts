import { toBase64 } from 'lib0/buffer';
import { expect, test, vi } from 'vitest';
import { NETWORK_LIMIT_MESSAGE } from '../../foundation/browser/networkLimit.ts';
import { changeText } from '../../model/live/commands/changeText.ts';
import { createSubtopic } from '../../model/live/commands/createTopics.ts';
import { toggleFolded } from '../../model/live/commands/fold.ts';
import type { MindMap } from '../../model/live/map.ts';
import { mapOf } from '../../model/live/testing/outline.ts';
import { mapSchema } from '../../model/records/mapDocument.ts';
import { toJson } from '../../model/records/schema.ts';
import { SharedDocument } from '../../sharing/transport/sharedDocument.ts';
import { FakeDisk, FakeStorage } from '../testing/browserOfPages.ts';
import { NO_BROWSER, NO_USER, openShell } from '../testing/openShell.ts';
import { newMapKeyIn, parseRoute } from './route.ts';
import type { Browser } from './sharing/browser.ts';
import { heldNames } from './sharing/heldNames.ts';

/** Long enough for a busy machine, in milliseconds. */
const PATIENCE = 20_000;

const EDIT = '/Editor/Edit/k1/i1/UGxhbg__';
const CREATE = '/Editor/Create/UGxhbg__';
const stored = (outline: string) => toJson(mapSchema, mapOf(outline));
const nameOf = (shell: ReturnType<typeof openShell>) => shell.controller.activeMap?.central?.text.getValue();

const LANDING = '/Account/CleanRedirectToLogin';
const LIST = '/UserSpace/Index';

test('a stored map opens under the key of the page, with the user who opened it', async () => {
  const _metadata_ = JSON.stringify({ eMail: 'ada@maps.test', userId: 'ada' });
  const shell = openShell(EDIT, { Load: { ...stored('Plan'), _metadata_ } });
  await shell.web.beginFromQuery();
  expect(nameOf(shell)).toBe('Plan');
  const query = { mapKey: 'k1', mapInstanceId: 'i1', share: 'true', version: expect.any(String) };
  expect(shell.requests).toEqual([{ call: 'Load', query }]);
  expect(shell.identity).toMatchObject({
    mapKey: 'k1',
    mapInstanceId: 'i1',
    mapMeta: _metadata_,
    user: { name: 'ada' },
  });
  expect(shell.page).toMatchObject({ name: 'i1', document: { title: 'Plan' } });
  expect(shell.progress).toEqual(['loading', 'end']);
  expect(shell.asksBeforeLeaving()).toBe(true);
});

test('readers have the toolbar on the map, also when it is opened again because its room has ended', async () => {
  const reply = stored('Plan');
  const shell = openShell(EDIT.replace('/Edit/', '/Read/'), { Load: reply });
  const hasToolbar = () => shell.controller.activeMap?.overlays.readerMenu;
  await shell.web.beginFromQuery();
  expect(hasToolbar()).toBe(true);
  await shell.web.openShared({ kind: 'done', record: { ...reply }, text: JSON.stringify(reply) });
  expect(hasToolbar()).toBe(true);
});

test.each([
  [1, LANDING],
  [2, LIST],
  [3, LIST],
  [10, LIST],
])('error %i of an opening leads to %s', async (error, place) => {
  const shell = openShell(EDIT, { Load: { error } });
  await shell.web.beginFromQuery();
  expect(shell.visited).toEqual([place]);
  expect(shell.asksBeforeLeaving()).toBe(false);
  expect(shell.controller.activeMap).toBeNull();
});

test.each([
  [{ result: '/Editor/Edit/k1/i2/x' }, ['/Editor/Edit/k1/i2/x'], 0],
  [{}, [], 1],
  [{ result: 'javascript:alert(1)' }, [], 1],
])('a window that has shown a map takes it back from another: %o', async (reply, places, warnings) => {
  const shell = openShell(EDIT, { Load: { error: 3 }, ForceOpen: reply });
  shell.page.name = 'i0';
  await shell.web.beginFromQuery();
  expect(shell.requests.at(-1)).toEqual({ call: 'ForceOpen', query: { mapKey: 'k1', readOnly: 'false' } });
  expect(shell.visited).toEqual(places);
  expect(shell.warnings).toHaveLength(warnings);
});

test.each([
  ['an unknown number', { error: 77 }, 'The server answered with error 77.'],
  ['a refusal', 500, 'No room left.'],
  ['no answer', 'lost', 'The server does not answer. Please check your connection and try again.'],
  ['no map', { error: 0 }, 'The server sent something that is no map.'],
] as const)('%s in place of a map: the user is told, and the page is free', async (_, reply, reason) => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  for (const [path, call] of [
    [EDIT, 'Load'],
    ['/Editor/DemoFromTemplate/t', 'GetTemplate'],
  ] as const) {
    const shell = openShell(path, { [call]: reply });
    await shell.web.beginFromQuery();
    expect(shell.warnings).toEqual([{ message: ['Sorry, but the map could not be opened.', reason] }]);
    expect(shell.progress.at(-1)).toBe('end');
    expect(shell.visited).toEqual([]);
  }
});

test('after a reload, a proxy that refuses the map is not asked for ever: the user is told', async () => {
  const left = JSON.stringify({ mapKey: 'k1' });
  vi.stubGlobal('sessionStorage', { getItem: () => left, setItem() {} });
  const shell = openShell(EDIT, { Load: 'turnedAway' });
  await shell.web.beginFromQuery();
  vi.unstubAllGlobals();
  expect(shell.warnings).toHaveLength(1);
});

test('a native file that cannot be read leaves the open map as it is; another is a new document', async () => {
  const replies: Record<string, object> = { Load: stored('Plan'), OpenAsAnonymous: { error: 4 } };
  const shell = openShell(EDIT, replies);
  await shell.web.beginFromQuery();
  await shell.importing.webOpenAsMap('Other', 'k1', '{"base64":""}');
  expect(nameOf(shell)).toBe('Plan');
  expect(shell.warnings).toHaveLength(1);
  expect(shell.page.document.title).toBe('Plan');

  replies.OpenAsAnonymous = stored('Other');
  await shell.importing.webOpenAsMap('Other', 'k1', '{"base64":""}');
  expect(nameOf(shell)).toBe('Other');
  expect(shell.page.document.title).toBe('Other');
  // It must not be saved over the stored map, which others may open now.
  expect(shell.identity.isStored).toBe(false);
  expect(shell.released).toEqual([{ mapKey: 'k1', mapInstanceId: 'i1' }]);
});

test('what another file has besides comes into the open map, as one step', async () => {
  const replies = { Load: stored('Plan'), OpenAsAnonymous: stored('Other') };
  const shell = openShell(EDIT, replies);
  await shell.web.beginFromQuery();
  const { activeMap } = shell.controller;
  const before = activeMap?.topics.length ?? 0;
  const after: boolean[] = [];
  await shell.importing.webMergeMap('k1', '{"base64":""}', () => after.push(shell.controller.hasChanges));
  expect(activeMap?.topics.length).toBeGreaterThan(before);
  expect(shell.controller.activeMap).toBe(activeMap);
  expect([after, shell.progress.at(-1)]).toEqual([[true], 'end']);
});

test('a new map is stored at once, and takes the name that the service has given it', async () => {
  const shell = openShell(CREATE, { FirstSave: { mapKey: 'k 2&a=b', mapInstanceId: 'i2', name: 'Plan' } });
  await shell.web.beginFromQuery();
  expect(shell.requests.map(({ call }) => call)).toEqual(['FirstSave', 'MapCreated']);
  expect(shell.controller.activeMap?.name.getValue()).toBe('Plan');
  expect(shell.controller.hasChanges).toBe(false);
  expect(shell.progress).toEqual(['creating', 'end']);
  // A reload opens this map, and may take it back from the page before the reload.
  const route = { flow: 'edit', mapKey: 'k 2&a=b', instanceId: 'i2', title: 'Plan' };
  expect(parseRoute(shell.page.location.href)).toMatchObject(route);
  expect(shell.page.name).toBe('i2');

  await shell.saved.webSaveMap(true);
  const query = { mapKey: 'k 2&a=b', mapInstanceId: 'i2', overwrite: 'false', close: 'true' };
  expect(shell.requests.at(-1)).toMatchObject({ call: 'Save', query });
  expect(shell.visited).toEqual([LIST]);
});

test.each([
  [CREATE, { mapKey: 'k9', mapInstanceId: 'i9' }, 1],
  [CREATE, 'lost', 0],
  ['/Editor/Demo', {}, 0],
] as const)('the guided tour may begin when a new map is stored (%s, %o)', async (path, FirstSave, times) => {
  const shell = openShell(path, { FirstSave });
  await shell.web.beginFromQuery();
  expect(shell.toursBegun()).toBe(times);
});

test.each([507, 'turnedAway'] as const)(
  'a new map that cannot be stored (%s) survives when its page is closed, and is stored as soon as possible',
  async (reply) => {
    vi.useFakeTimers();
    const storage = new FakeStorage();
    const browser = { ...NO_BROWSER, events: new EventTarget(), storage } as unknown as Browser;
    const key = '11111111-1111-4111-8111-111111111111';
    const open = (replies: Parameters<typeof openShell>[1]) =>
      openShell(`${CREATE}?map=${key}`, replies, undefined, { person: 'ada', browser });
    const write = ({ controller }: ReturnType<typeof open>, text: string) => {
      if (controller.activeMap?.central) changeText(createSubtopic(controller.activeMap.central), text);
    };
    const replies: Record<string, 'lost' | 'turnedAway' | number | object> = { FirstSave: 'lost' };
    const first = open(replies);
    await first.web.beginFromQuery();
    expect(first.warnings).toEqual([{ noconnection: true, isKept: true }]);
    write(first, 'early');
    await vi.advanceTimersByTimeAsync(1000);

    // The page has crashed, and is opened again.
    replies.FirstSave = reply;
    const next = open(replies);
    await next.web.beginFromQuery();
    expect(next.warnings).toEqual(first.warnings);
    write(next, 'late');
    replies.FirstSave = { mapKey: key, mapInstanceId: 'i2' };
    await vi.advanceTimersByTimeAsync(11_000);
    vi.useRealTimers();
    const { query, body } = next.requests.findLast(({ call }) => call === 'FirstSave') ?? {};
    expect(query?.attempt).toBe(key);
    expect(body).toMatchObject({ topics: [{ text: 'Plan' }, { text: 'early' }, { text: 'late' }] });
    expect(next.identity.mapKey).toBe(key);
    // The warning that the map could not be saved is gone.
    expect(next.warnings).toEqual([]);
    expect(Object.keys(storage)).toEqual([]);
  },
);

test('of a new map that only the browser has, the last words are there again also if the clock was set back', async () => {
  vi.useFakeTimers();
  const events = new EventTarget();
  const parts = { ...NO_BROWSER, events, storage: new FakeStorage(), disk: new FakeDisk() };
  const real = { person: 'ada', browser: parts as unknown as Browser };
  const address = `${CREATE}?map=11111111-1111-4111-8111-111111111111`;
  const open = async () => {
    const shell = openShell(address, { FirstSave: 'lost' }, undefined, real);
    await shell.web.beginFromQuery();
    return shell;
  };
  const { controller } = await open();
  const write = (text: string) =>
    controller.activeMap?.central && changeText(controller.activeMap.central, text);
  write('early');
  events.dispatchEvent(new Event('visibilitychange'));
  await vi.advanceTimersByTimeAsync(1000);
  vi.setSystemTime(Date.now() - 3_600_000);
  write('late');
  await vi.advanceTimersByTimeAsync(1000);
  expect(nameOf(await open())).toBe('late');
  vi.useRealTimers();
});

test('a new map that only the browser has is there once, not twice, when the browser shows its page again', async () => {
  const storage = new FakeStorage();
  const browser = { ...NO_BROWSER, events: new EventTarget(), storage } as unknown as Browser;
  const shell = openShell(CREATE, { FirstSave: 'lost' }, undefined, { person: 'ada', browser });
  await shell.web.beginFromQuery();
  await vi.waitFor(() => expect(Object.keys(storage)).toHaveLength(1));
  void shell.saved.separateNewMap();
  await vi.waitFor(() =>
    expect(Object.keys(storage).join()).toBe(`new ${newMapKeyIn(shell.page.location.href)}`),
  );
});

test('whoever leaves a new map that only the browser has, and goes on with it, has it once', async () => {
  const key = '11111111-1111-4111-8111-111111111111';
  const [events, storage, locks] = [new EventTarget(), new FakeStorage(), heldNames()];
  const browser = { ...NO_BROWSER, events, storage, locks } as unknown as Browser;
  for (let page = 0; page < 2; page++) {
    const shell = openShell(`${CREATE}?map=${key}`, { FirstSave: 'lost' }, undefined, {
      person: 'ada',
      browser,
    });
    await shell.web.beginFromQuery();
    events.dispatchEvent(new Event('pagehide'));
  }
  expect(Object.keys(storage)).toEqual([`new ${key}`]);
});

test('changes made while a new map is being stored survive when the page is closed', async () => {
  const storage = new FakeStorage();
  const events = new EventTarget();
  const locks = { request: async () => {}, query: async () => ({}) };
  const browser = { ...NO_BROWSER, events, storage, locks } as unknown as Browser;
  const room = new SharedDocument();
  const [values, saved] = [room.since(), room.state].map(toBase64);
  const replies = {
    get FirstSave() {
      const { activeMap } = shell.controller;
      if (activeMap?.central) {
        changeText(createSubtopic(activeMap.central), 'meanwhile');
        shell.saved.keepTyped({ item: activeMap.central, text: 'half a thought' });
      }
      return { mapKey: 'k2', mapInstanceId: 'i2', _room_: { id: 'room', values, saved, now: 1 } };
    },
  };
  const user = { ...NO_USER, activity: { ...NO_USER.activity, seenText: () => 'Plan' } };
  const shell = openShell(CREATE, replies, undefined, { person: 'ada', browser, user });
  await shell.web.beginFromQuery();
  events.dispatchEvent(new Event('pagehide'));
  expect(JSON.stringify(storage)).toMatch(/meanwhile.*half a thought/);
  shell.sharing.leave();
});

test('two first saves at once store one map', async () => {
  const shell = openShell('/', { FirstSave: { mapKey: 'k2', mapInstanceId: 'i2' } });
  await shell.web.beginFromQuery();
  await Promise.all([shell.saved.webSaveMap(false), shell.saved.webSaveMap(false)]);
  expect(shell.requests.map(({ call }) => call)).toEqual(['FirstSave', 'MapCreated', 'Save']);
  expect(shell.timesStored()).toBe(2);
});

const notSaved = (reason: string) => ({ message: ['Sorry, but your map could not be saved.', reason] });

test.each([
  ['FirstSave', { error: 1 }, undefined, LANDING],
  ['FirstSave', { error: 2 }, undefined, LIST],
  ['FirstSave', { error: 9 }, notSaved('The server answered with error 9.')],
  ['FirstSave', {}, notSaved('The server did not say where the map is.')],
  ['FirstSave', 'lost', { noconnection: true }],
  ['FirstSave', 'tooLong', notSaved(NETWORK_LIMIT_MESSAGE)],
  // The page has its own texts for these errors, and leaves by itself.
  ...[1, 2, 3, 4].map((error) => ['Save', { error }, { error }] as const),
  ['Save', { error: 5 }, notSaved('The server answered with error 5.')],
  ['Save', 507, notSaved('No room left.')],
  ['Save', 'tooLong', notSaved(NETWORK_LIMIT_MESSAGE)],
  ['Save', 'lost', { noconnection: true }],
  ['Save', 'loggedOut', { unauthorized: true }],
] as const)('%s answered by %o', async (call, reply, warning, place?: string) => {
  const isFirst = call === 'FirstSave';
  const shell = openShell(isFirst ? '/' : EDIT, { Load: stored('Plan'), [call]: reply });
  await shell.web.beginFromQuery();
  const before = { ...shell.identity };
  await shell.saved.webSaveMap(true);
  expect(shell.warnings).toEqual(warning ? [warning] : []);
  expect(shell.visited).toEqual(place ? [place] : []);
  if (!place) expect(shell.progress.at(-1)).toBe('end');
  expect(shell.identity).toMatchObject(before);
  expect(shell.controller.activeMap).not.toBeNull();
});

test.each([
  ['connection', 'lost', { noconnection: true }],
  ['room on the disk', 507, notSaved('No room left.')],
] as const)('a save that finds no %s follows by itself, once', async (_, Save, warning) => {
  vi.useFakeTimers();
  const replies: Record<string, 'lost' | number | object> = { Load: stored('Plan'), Save };
  const shell = openShell(EDIT, replies);
  await shell.web.beginFromQuery();
  shell.controller.noteUnsavedWork();
  await shell.saved.webSaveMap(false);
  await vi.advanceTimersByTimeAsync(30_000);
  expect(shell.warnings).toEqual([warning]);
  replies.Save = {};
  await vi.advanceTimersByTimeAsync(11_000);
  expect([shell.controller.hasChanges, shell.warnings]).toEqual([false, []]);
  shell.requests.length = 0;
  await vi.advanceTimersByTimeAsync(30_000);
  vi.useRealTimers();
  expect(shell.requests).toEqual([]);
});

test.each([
  [EDIT, 'Save', 'lost', 60_000, [LIST]],
  [EDIT, 'Save', 507, 60_000, [LIST]],
  ['/', 'FirstSave', 'lost', 60_000, [LIST]],
  [EDIT, 'Save', 'lost', 20_000, []],
  ['/', 'FirstSave', 'lost', 20_000, []],
] as const)(
  'a map at %s is closed, and %s answered by %o until later: it is left if nothing was touched for %i ms',
  async (path, call, reply, idleTime, places) => {
    vi.useFakeTimers();
    const replies: Record<string, 'lost' | number | object> = { Load: stored('Plan'), [call]: reply };
    const user = { ...NO_USER, handover: { ...NO_USER.handover, idleTime } };
    const shell = openShell(path, replies, undefined, { person: 'ada', browser: NO_BROWSER, user });
    await shell.web.beginFromQuery();
    shell.controller.noteUnsavedWork();
    await shell.saved.webSaveMap(true);
    await vi.advanceTimersByTimeAsync(30_000);
    expect(shell.visited).toEqual([]);
    replies[call] = { mapKey: 'k1', mapInstanceId: 'i1' };
    await vi.advanceTimersByTimeAsync(11_000);
    vi.useRealTimers();
    expect([shell.controller.hasChanges, shell.visited]).toEqual([false, places]);
    shell.sharing.leave();
  },
);

test('a waiting save is not tried more often when the user saves again', async () => {
  vi.useFakeTimers();
  const shell = openShell(EDIT, { Load: stored('Plan'), Save: 507 });
  await shell.web.beginFromQuery();
  const triesIn20Seconds = async () => {
    await shell.saved.webSaveMap(false);
    await vi.advanceTimersByTimeAsync(5000);
    shell.requests.length = 0;
    await vi.advanceTimersByTimeAsync(20_000);
    return shell.requests.length;
  };
  expect([await triesIn20Seconds(), await triesIn20Seconds(), await triesIn20Seconds()]).toEqual([2, 2, 2]);
  vi.useRealTimers();
});

test('anonymous and demo users store nothing: one saves files, the other goes to the product’s site', async () => {
  const anonymous = openShell('/Editor/AnonymousCreate/k9');
  await anonymous.web.beginFromQuery();
  await anonymous.saved.webSaveMap(true);
  expect([anonymous.progress.at(-1), anonymous.timesStored()]).toEqual(['end', 1]);
  const demo = openShell('/Editor/Demo');
  await demo.web.beginFromQuery();
  expect(demo.asksBeforeLeaving()).toBe(false);
  await demo.saved.webSaveMap(true);
  expect(demo.visited).toEqual([demo.settings.marketingSite]);
  expect([...anonymous.requests, ...demo.requests]).toEqual([]);
});

test.each([
  [{ error: 1 }, [LANDING], 0],
  [{ error: 4 }, [LIST], 0],
  ['lost', [], 1],
] as const)('a map is given back; the answer %o leads on to %j', async (reply, places, warnings) => {
  const shell = openShell(EDIT, { Load: stored('Plan'), Discard: reply });
  await shell.web.beginFromQuery();
  await shell.saved.closeWithoutSaving();
  const query = { mapKey: 'k1', mapInstanceId: 'i1' };
  expect(shell.requests.at(-1)).toMatchObject({ call: 'Discard', query });
  expect(shell.visited).toEqual(places);
  expect(shell.warnings).toHaveLength(warnings);
});

test('an error while the map is written is told, and the next save goes on', async () => {
  const shell = openShell(EDIT, { Load: stored('Plan') });
  await shell.web.beginFromQuery();
  vi.spyOn(shell.controller, 'jsonOf').mockImplementationOnce(() => {
    throw new Error('Oops');
  });
  await expect(shell.saved.webSaveMap(false)).rejects.toThrow('Oops');
  expect(shell.warnings).toEqual([notSaved('Error: Oops')]);
  expect(shell.progress.at(-1)).toBe('end');
  await shell.saved.webSaveMap(false);
  expect(shell.requests.at(-1)?.call).toBe('Save');
});

const DELETED = { error: 2, isDeleted: true };
const ROOM = { id: 'r1', values: 'AAA=', saved: 'AA==', now: 0, rooms: [] };

test.each([
  [
    'was deleted, and does not even come back for the work on it',
    'unsent',
    DELETED,
    ['BeginAgain', 'Restore', 'BeginAgain'],
  ],
  ['was deleted with all work on it', 'unsaved', DELETED, ['BeginAgain'], `${LIST}?deleted=k1`],
  ['is there again with what the page knows', 'none', { kept: 'AA==', saved: 'AA==' }, ['BeginAgain']],
  ['has been changed by others', 'none', { again: true }, ['BeginAgain', 'Load']],
  ['cannot be asked for yet', 'unsent', 'lost', ['BeginAgain']],
] as const)(
  'the room of an open map has ended, and the map %s',
  async (_, work, BeginAgain, calls, place?: string) => {
    const Load = { ...stored('Plan'), _room_: ROOM };
    const user = { person: 'ada', browser: NO_BROWSER };
    const shell = openShell(EDIT, { Load, BeginAgain }, undefined, user);
    await shell.web.beginFromQuery();
    const { activeMap } = shell.controller;
    const sharingState = shell.sharing.sessionOf(activeMap)?.sharingState;
    if (work === 'unsaved') shell.controller.noteUnsavedWork();
    if (work === 'unsent' && activeMap?.central) changeText(activeMap.central, 'written alone');
    shell.requests.length = 0;
    sharingState?.handle('gone');
    await vi.waitFor(() => expect(shell.requests.map(({ call }) => call)).toEqual(calls), PATIENCE);
    await vi.waitFor(() => expect(shell.visited).toEqual(place ? [place] : []), PATIENCE);
    const isOther = calls.some((call) => call === 'Load');
    await vi.waitFor(() => expect(shell.controller.activeMap === activeMap).toBe(!isOther), PATIENCE);
    shell.sharing.leave();
  },
);

test('a map without changes since it was opened or saved keeps all that is unsaved when it is closed, and stays open while that fails', async () => {
  const replies: Record<string, object | 'lost'> = {
    Load: { ...stored('Plan'), _room_: ROOM },
    Discard: 'lost',
  };
  const shell = openShell(EDIT, replies, undefined, { person: 'ada', browser: NO_BROWSER });
  await shell.web.beginFromQuery();
  const { controller, saved, sharing, requests, visited } = shell;
  // Left by an earlier visit.
  controller.noteUnsavedWork();
  await saved.closeWithoutSaving();
  expect([visited, shell.warnings.length]).toEqual([[], 1]);

  const { activeMap } = controller;
  if (activeMap?.central) changeText(activeMap.central, 'Trip');
  controller.beginSave(activeMap as MindMap)();
  // Written since by another page of the same person, and found when the service had lost the room.
  controller.noteUnsavedWork();
  replies.Discard = {};
  await saved.closeWithoutSaving();
  expect(requests.at(-1)).toMatchObject({ call: 'Discard', query: { room: '', middle: 'Trip' } });
  expect(visited).toEqual([LIST]);
  sharing.leave();
});

test.each([
  [CREATE, 'all'],
  ['/Editor/CreateFromTemplate/t/UGxhbg__', 'changes'],
])('of a new map from %s, Discard drops %s', async (path, dropped) => {
  const FirstSave = { mapKey: 'k2', mapInstanceId: 'i2' };
  const user = { person: 'ada', browser: NO_BROWSER };
  const { controller, web } = openShell(path, { GetTemplate: stored('Plan'), FirstSave }, undefined, user);
  await web.beginFromQuery();
  if (controller.activeMap?.central) changeText(controller.activeMap.central, 'Trip');
  expect(controller.droppedByDiscard).toBe(dropped);
});

test('readers who fold a branch discard nothing when they leave, as they may have unsaved work from another page', async () => {
  const Load = { ...stored('Plan\n  Garden\n    Soil'), _room_: ROOM };
  const user = { person: 'ada', browser: NO_BROWSER };
  const shell = openShell(EDIT.replace('/Edit/', '/Read/'), { Load }, undefined, user);
  await shell.web.beginFromQuery();
  const [garden] = shell.controller.activeMap?.central?.children ?? [];
  if (garden) toggleFolded(garden);
  expect(garden?.isFolded).toBe(true);
  await shell.saved.closeWithoutSaving();
  expect(shell.requests.at(-1)).toMatchObject({ call: 'Discard', query: { room: '' } });
});

test('work that the service refuses can be kept in a new map', async () => {
  const Load = { ...stored('Plan'), _room_: ROOM };
  const shell = openShell(EDIT, { Load, FirstSave: { mapKey: 'k2', mapInstanceId: 'i2' } });
  await shell.web.beginFromQuery();
  shell.sharing.sessionOf(shell.controller.activeMap)?.sharingState.handle('refuse');
  await shell.saved.webSaveMap(false);
  await vi.waitFor(() => expect(shell.identity.mapKey).toBe('k2'), PATIENCE);
});
