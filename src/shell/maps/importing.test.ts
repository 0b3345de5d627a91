import { beforeEach, expect, test, vi } from 'vitest';
import type { Importer } from '../../importExport/formatTable.ts';
import { Topic } from '../../model/live/items/topic.ts';
import { mapOf } from '../../model/live/testing/outline.ts';
import { TopicType } from '../../model/properties/enums.ts';
import { mapSchema } from '../../model/records/mapDocument.ts';
import { toJson } from '../../model/records/schema.ts';
import { openShell } from '../testing/openShell.ts';

/** Long enough for a busy machine, in milliseconds. */
const PATIENCE = 20_000;

/** Reads each line as a floating topic, and fails for a text in braces. */
const lines: Importer = {
  read(text) {
    if (text.startsWith('{')) throw new Error('unreadable');
    const texts = text.split('\n').filter(Boolean);
    return (map) => {
      for (const line of texts) new Topic(map, { topicType: TopicType.floatingElement, text: line });
    };
  },
};

const EDIT = '/Editor/Edit/k1/i1/UGxhbg__';
const open = (path: string, load: object = toJson(mapSchema, mapOf('Plan'))) =>
  openShell(path, { Load: load, FirstSave: { mapKey: 'k2', mapInstanceId: 'i2' } }, lines);
const textsOf = ({ controller }: ReturnType<typeof openShell>) =>
  controller.activeMap?.topics.map(({ text }) => text.getValue());

beforeEach(() => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
});

/** Waits until the service has stored the map of the file. */
const isKept = (shell: ReturnType<typeof openShell>) =>
  vi.waitFor(() => expect(shell.requests.at(-1)?.call).toBe('MapCreated'), PATIENCE);

test('an imported file is a new document, which the service keeps at once, beside the map of the page', async () => {
  const shell = open(EDIT);
  await shell.web.beginFromQuery();
  await shell.importing.clientImportMap('opml', 'Lines', 'One\nTwo');
  expect(textsOf(shell)).toEqual(['One', 'Two']);
  expect(shell.controller.activeMap?.name.getValue()).toBe('Lines');
  expect(shell.page.document.title).toBe('Lines');
  expect(shell.released).toEqual([{ mapKey: 'k1', mapInstanceId: 'i1' }]);
  await isKept(shell);
  expect(shell.identity.mapKey).toBe('k2');
  expect(shell.controller.hasChanges).toBe(true);
  await shell.saved.webSaveMap(false);
  expect(shell.requests.at(-1)?.call).toBe('Save');
  expect(shell.controller.hasChanges).toBe(false);
});

test.each<[string, (shell: ReturnType<typeof openShell>) => unknown, string]>([
  ['goes', () => {}, 'true'],
  ['stays when it was saved', ({ saved }) => saved.webSaveMap(false), 'false'],
  // The user is then not asked whether to save the map, so it has to stay.
  ['stays when it had to be opened anew', ({ controller }) => controller.loadMap(mapOf('Lines')), 'false'],
])('an imported map that is closed without saving %s', async (_, before, draft) => {
  const shell = open(EDIT);
  await shell.web.beginFromQuery();
  await shell.importing.clientImportMap('opml', 'Lines', 'One');
  await isKept(shell);
  await before(shell);
  await shell.saved.closeWithoutSaving();
  expect(shell.requests.at(-1)).toMatchObject({ call: 'Discard', query: { mapKey: 'k2', draft } });
});

test('an imported map is kept later when the service cannot be reached, and not at all when another takes its place', async () => {
  vi.useFakeTimers();
  const replies: Parameters<typeof openShell>[1] = {
    Load: toJson(mapSchema, mapOf('Plan')),
    FirstSave: 'lost',
  };
  const shell = openShell(EDIT, replies, lines);
  await shell.web.beginFromQuery();
  await shell.importing.clientImportMap('opml', 'Lines', 'One');
  await shell.importing.clientImportMap('opml', 'More', 'Two');
  await vi.advanceTimersByTimeAsync(9000);
  expect(shell.controller.droppedByDiscard).toBe('all');
  let isToldAlone: unknown;
  Object.defineProperty(replies, 'FirstSave', {
    get() {
      isToldAlone = shell.sharing.sessionOf(shell.controller.activeMap)?.sharingState.policy.problem;
      return { mapKey: 'k2', mapInstanceId: 'i2' };
    },
  });
  shell.requests.length = 0;
  await vi.advanceTimersByTimeAsync(9000);
  vi.useRealTimers();
  expect(shell.warnings).toEqual([]);
  expect(shell.requests.map(({ call }) => call)).toEqual(['FirstSave', 'MapCreated']);
  expect(shell.requests[0]?.body).toMatchObject({ name: 'More' });
  // The page showed a missing connection until the service answered.
  expect(isToldAlone).toBe(true);
});

test('people without an account are asked before they lose an imported map', async () => {
  const { controller, importing, web } = open('/Editor/AnonymousCreate/k9');
  await web.beginFromQuery();
  expect(controller.droppedByDiscard).toBe('nothing');
  await importing.clientImportMap('opml', 'Lines', 'One');
  expect(controller.droppedByDiscard).toBe('changes');
});

test('a native host gets an imported file as a new map, so that it does not store it over the one that was open', async () => {
  const shell = open(EDIT);
  await shell.web.beginFromQuery();
  shell.settings.isInWebView = true;
  await shell.importing.clientImportMap('opml', 'Lines', 'One');
  const { identity, controller, sentToHost } = shell;
  const id = controller.activeMap?.id;
  expect(identity).toMatchObject({ mapKey: id, mapInstanceId: id });
  await vi.waitFor(() => expect(sentToHost).toMatchObject([{ guid: id, name: 'Lines' }]), PATIENCE);
  expect([controller.hasChanges, shell.released]).toEqual([true, []]);
});

test.each([
  ['opml', '{}'],
  ['opml', ''],
  ['mind', 'One'],
  ['toString', 'One'],
])('a file of type %s that holds %o changes nothing, and the user is told', async (type, data) => {
  const shell = open(EDIT);
  await shell.web.beginFromQuery();
  await shell.importing.clientImportMap(type, 'Lines', data);
  expect(textsOf(shell)).toEqual(['Plan']);
  expect(shell.identity.mapKey).toBe('k1');
  expect(shell.settings.defaultMapWithCentral).toBe(true);
  expect(shell.progress.at(-1)).toBe('end');
  expect(shell.warnings).toEqual([
    { message: ['Sorry, but this file cannot be read.', 'Your map is unchanged.'] },
  ]);
});

test('a stored foreign file is stored again as a map, but never when it could not be read', async () => {
  const shell = open(EDIT, { _import_: 2, xml: 'One' });
  await shell.web.beginFromQuery();
  expect(textsOf(shell)).toEqual(['One']);
  expect(shell.controller.activeMap?.name.getValue()).toBe('Plan');
  expect(shell.requests.at(-1)).toMatchObject({ call: 'Save', query: { mapKey: 'k1', mapInstanceId: 'i1' } });
  expect(shell.progress).toEqual(['loading', 'end', 'saving', 'end']);

  for (const [path, xml] of [
    [EDIT, '{}'],
    [EDIT.replace('/Edit/', '/Read/'), 'One'],
  ] as const) {
    const other = open(path, { _import_: 2, xml });
    await other.web.beginFromQuery();
    expect(other.requests.map(({ call }) => call)).toEqual(['Load']);
    expect(other.progress.at(-1)).toBe('end');
  }
});
