/**
 * Two people edit a map while a real service loses files, stops or restarts. `sharingState.test` has the states of a single page.
 */
import { existsSync } from 'node:fs';
import { cp, mkdir, mkdtemp, readFile, rename, rm, truncate, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { UpdateChecker } from '../../../../server/sharing/updateChecker.ts';
import { type RunningService, runService } from '../../../../server/testing/service.ts';
import { pasteText } from '../../../importExport/outlines/pasteText.ts';
import { changeText } from '../../../model/live/commands/changeText.ts';
import { createSubtopic } from '../../../model/live/commands/createTopics.ts';
import { deleteSelected } from '../../../model/live/commands/deleteSelected.ts';
import { writeNote } from '../../../model/live/commands/notesAndLinks.ts';
import type { MindMap } from '../../../model/live/map.ts';
import { selectOnly } from '../../../model/live/selection.ts';
import { mapOf } from '../../../model/live/testing/outline.ts';
import { mapSchema } from '../../../model/records/mapDocument.ts';
import { toJson } from '../../../model/records/schema.ts';
import { BrowserOfPages } from '../../testing/browserOfPages.ts';
import { NO_USER } from '../../testing/openShell.ts';
import type { SharingSession } from './session.ts';

/** Long enough for a busy machine, in milliseconds. */
const PATIENCE = 20_000;

// The service tells of the files that it loses here.
vi.spyOn(console, 'error').mockReturnValue();

const PLAN = toJson(mapSchema, mapOf('C', { name: 'Plan' }));

type Page = ReturnType<BrowserOfPages['open']>;

const textsOn = ({ controller: { activeMap: map } }: Page) =>
  map?.topics
    .filter((topic) => topic !== map.central)
    .map(({ text }) => text.getValue())
    .sort();

const sessionOn = ({ controller, sharing }: Page) =>
  sharing.sessionOf(controller.activeMap) as SharingSession;

const policyOf = (page: Page) => sessionOn(page)?.sharingState.policy;

/** A service that can be stopped and started again, and the pages of people who have its map open. */
class Scene {
  address = '';
  key = '';
  #service: RunningService | undefined;
  readonly #browsers = new Map<string, BrowserOfPages>();
  readonly pages = new Map<string, Page>();
  readonly written: string[] = [];

  private constructor(
    readonly folder: string,
    /** Copies of the map's folder: from before anybody opened the map, and from after the first changes. */
    readonly copies: readonly [string, string],
  ) {}

  static async begin(): Promise<Scene> {
    const [folder = '', ...copies] = await Promise.all(
      [0, 1, 2].map(() => mkdtemp(join(tmpdir(), 'tessaly-'))),
    );
    const scene = new Scene(folder, copies as [string, string]);
    await scene.run();
    scene.key = String((await scene.call('/Editor/FirstSave?close=true', PLAN)).mapKey);
    await cp(folder, scene.copies[0], { recursive: true });
    await scene.open('early');
    scene.write();
    await scene.save('early');
    await scene.leave('early');
    await Promise.all([scene.open('ada'), scene.open('ben')]);
    scene.write();
    await scene.settle();
    await cp(folder, scene.copies[1], { recursive: true });
    scene.write();
    await scene.save('ada');
    scene.write();
    return scene;
  }

  get mapFolder(): string {
    return join(this.folder, 'maps', this.key);
  }

  async run(): Promise<void> {
    this.#service = await runService(this.folder);
    this.address = this.#service.address;
  }

  async stop(): Promise<void> {
    await this.#service?.stop();
  }

  async call(path: string, body?: unknown): Promise<Record<string, unknown>> {
    return (await this.#service?.call(path, body)) ?? {};
  }

  async open(name: string, key = this.key, browser = new BrowserOfPages(this)): Promise<Page> {
    const page = browser.open(name, key);
    this.#browsers.set(name, browser);
    this.pages.set(name, page);
    await page.web.beginFromQuery();
    await vi.waitFor(() => expect(policyOf(page)?.sending).toBe('bySocket'), PATIENCE);
    return page;
  }

  close(name: string): void {
    this.#browsers.get(name)?.close(name);
    this.pages.delete(name);
  }

  /** Leaves a saved map, and waits until its room has ended. */
  async leave(name: string): Promise<void> {
    this.pages.get(name)?.sharing.leave();
    await vi.waitFor(() => expect(existsSync(join(this.mapFolder, 'room.values'))).toBe(false), PATIENCE);
    this.close(name);
  }

  setLines(state: 'open' | 'calls' | 'broken'): void {
    for (const [name, browser] of this.#browsers) if (this.pages.has(name)) browser.setLine(name, state);
  }

  /** Everybody writes a topic. */
  write(): void {
    for (const name of this.pages.keys()) this.writeBy(name);
  }

  writeBy(name: string): void {
    const central = this.pages.get(name)?.controller.activeMap?.central;
    const text = `${name} ${this.written.length}`;
    if (central) changeText(createSubtopic(central), text);
    this.written.push(text);
  }

  /** Changes the text of the central topic. */
  rename(name: string): void {
    const central = this.pages.get(name)?.controller.activeMap?.central;
    if (central) changeText(central, `by ${name}`);
  }

  get names(): (string | undefined)[] {
    return Array.from(this.pages.values(), ({ controller }) =>
      controller.activeMap?.central?.text.getValue(),
    );
  }

  /** Waits until every page shows all that was written. */
  async settle(): Promise<void> {
    const all = [...this.written].sort();
    for (const page of this.pages.values())
      await vi.waitFor(() => expect(textsOn(page)).toEqual(all), PATIENCE);
  }

  async save(name: string): Promise<void> {
    const page = this.pages.get(name);
    await page?.saved.webSaveMap(false);
    expect(page?.warnings).toEqual([]);
  }

  async end(): Promise<void> {
    for (const name of this.pages.keys()) this.close(name);
    await this.stop();
    for (const folder of [this.folder, ...this.copies]) await rm(folder, { recursive: true, force: true });
  }
}

const loseRoom = ({ mapFolder }: Scene) => rm(join(mapFolder, 'room.values'));

/** Moves the folder and doesn't delete it file by file, since a running service may be writing there. */
const loseMap = ({ folder, mapFolder }: Scene) => rename(mapFolder, join(folder, 'lost'));

const putBack = async ({ folder }: Scene, copy: string) => {
  await rm(folder, { recursive: true });
  await cp(copy, folder, { recursive: true });
};

const putOldestBack = (scene: Scene) => putBack(scene, scene.copies[0]);

/** What happens to the service while it does not run. */
const MISHAPS: Readonly<Record<string, (scene: Scene) => Promise<unknown>>> = {
  nothing: async () => {},
  'the room is lost': loseRoom,
  'the map is lost': loseMap,
  'only what they wrote is left': ({ mapFolder }) =>
    Promise.all(['map.jsonl', 'room.jsonl'].map((name) => truncate(join(mapFolder, name)))),
  'another map lies in its place': async ({ key, mapFolder }) => {
    const file = join(mapFolder, 'map.jsonl');
    const [head = '', record = ''] = (await readFile(file, 'utf8')).split('\n');
    await rm(mapFolder, { recursive: true });
    await mkdir(mapFolder);
    const other = key.replaceAll(/\w/g, '1');
    const { shared, ...rest } = JSON.parse(head);
    const ofOther = { ...rest, key: other, shared: [{ ...shared[0], room: other }] };
    await writeFile(file, `${JSON.stringify(ofOther)}\n${record.replace('early 0', 'of another map')}\n`);
  },
  'an old copy comes back': (scene) => putBack(scene, scene.copies[1]),
  'a copy from before they came comes back': putOldestBack,
  'the map was deleted': ({ mapFolder }) =>
    rename(join(mapFolder, 'map.jsonl'), join(mapFolder, 'deleted.jsonl')),
};

/** The state of the pages when it happens. */
const MOMENTS: Readonly<Record<string, (scene: Scene) => unknown>> = {
  together: () => {},
  alone: (scene) => scene.setLines('broken'),
  'without WebSockets': (scene) => {
    scene.setLines('calls');
    scene.write();
  },
  'while they save': (scene) => {
    for (const { saved } of scene.pages.values()) void saved.webSaveMap(false);
  },
  'while they close the map': async (scene) => {
    await scene.stop();
    for (const { saved } of scene.pages.values()) await saved.closeWithoutSaving();
  },
};

/** Each mishap and each moment once. To look for rare faults, take all pairs: GAMES=all */
const CASES = Object.keys(MOMENTS).flatMap((moment) =>
  Object.keys(MISHAPS)
    .filter((mishap) => moment === 'together' || mishap === 'the room is lost' || process.env.GAMES === 'all')
    .map((mishap) => [moment, mishap] as const),
);

test.concurrent.each(CASES)('%s: %s', async (moment, mishap) => {
  const scene = await Scene.begin();
  const maps = new Set(Array.from(scene.pages.values(), ({ controller }) => controller.activeMap));
  await MOMENTS[moment]?.(scene);
  scene.write();
  await scene.stop();
  scene.write();
  await MISHAPS[mishap]?.(scene);
  await scene.run();
  scene.write();
  scene.setLines('open');
  await scene.settle();
  // No page has reopened its map, so undo still works.
  for (const { controller } of scene.pages.values()) expect(maps.has(controller.activeMap)).toBe(true);
  for (const { warnings } of scene.pages.values()) warnings.length = 0;
  await scene.open('cara');
  await scene.settle();
  await scene.save('ada');
  scene.write();
  await scene.settle();
  await scene.save('ben');
  await scene.stop();
  await scene.run();
  await scene.open('reader');
  await scene.settle();
  await scene.end();
});

test.concurrent('a map that is lost while people work on it is there again, and nobody notices', async () => {
  const scene = await Scene.begin();
  await scene.stop();
  await loseRoom(scene);
  await scene.run();
  scene.write();
  await scene.settle();
  await loseMap(scene);
  scene.write();
  await scene.save('ada');
  await scene.open('cara');
  await scene.settle();
  await scene.end();
});

/** Somebody else opens the map meanwhile, saves it and leaves. */
async function goOnWithoutThem(scene: Scene, mishap: (scene: Scene) => Promise<unknown>): Promise<void> {
  scene.rename('ada');
  await scene.settle();
  scene.setLines('broken');
  scene.write();
  await scene.stop();
  await mishap(scene);
  await scene.run();
  await scene.open('cara');
  scene.writeBy('cara');
  scene.rename('cara');
  await scene.save('cara');
  await scene.leave('cara');
  scene.setLines('open');
}

test.concurrent('whoever saves while others paste a thousand topics saves them, too', async () => {
  const scene = await Scene.begin();
  await scene.settle();
  const ada = scene.pages.get('ada') as Page;
  const map = ada.controller.activeMap as MindMap;
  const pasted = Array.from({ length: 1000 }, (_, line) => `line ${line}`);
  selectOnly(map, map.central);
  pasteText(map, pasted.join('\n'));
  scene.written.push(...pasted);
  await vi.waitFor(() => expect(sessionOn(ada).areChangesInRoom).toBe(true), PATIENCE);
  await scene.save('ben');
  await scene.settle();
  const file = await readFile(join(scene.mapFolder, 'map.jsonl'), 'utf8');
  expect(pasted.filter((text) => !file.includes(`"${text}"`))).toEqual([]);
  await scene.end();
});

test.concurrent('whoever undoes and redoes words that others have deleted at once still reads of them', async () => {
  const scene = await Scene.begin();
  await scene.settle();
  const [ada, ben] = [scene.pages.get('ada') as Page, scene.pages.get('ben') as Page];
  scene.writeBy('ada');
  await scene.settle();
  const map = ben.controller.activeMap as MindMap;
  const text = scene.written.pop();
  selectOnly(map, map.topics.find((topic) => topic.text.getValue() === text) ?? null);
  // Makes the deletion count as right after the writing, however long a busy machine takes.
  vi.spyOn(sessionOn(ben), 'now').mockReturnValue(0);
  deleteSelected(map);
  await scene.settle();
  const stack = ada.controller.activeMap?.stack;
  for (const way of ['undo', 'undo', 'redo', 'redo'] as const) stack?.[way]();
  expect(ada.mapNews).toEqual([`Somebody else has deleted what you had just written: “${text}”`]);
  expect(ada.newsOver).toEqual([]);
  await scene.end();
});

test.concurrent('who has written what somebody else then saves has nothing left to save', async () => {
  const scene = await Scene.begin();
  const { controller } = scene.pages.get('ben') as Page;
  await scene.settle();
  expect(controller.hasChanges).toBe(true);
  await scene.save('ada');
  await vi.waitFor(() => expect(controller.hasChanges).toBe(false), PATIENCE);
  scene.writeBy('ben');
  expect(controller.hasChanges).toBe(true);
  await scene.end();
});

test.concurrent('saved work still counts as saved when somebody else opens the map, even if others have saved before', async () => {
  const scene = await Scene.begin();
  const ben = sessionOn(scene.pages.get('ben') as Page);
  await scene.settle();
  await scene.save('ben');
  const cara = sessionOn(await scene.open('cara'));
  await vi.waitFor(() => expect(ben.whoIs(cara.page)).toBeDefined(), PATIENCE);
  expect(ben.hasOwnWork).toBe(false);
  await scene.end();
});

test.concurrent('whoever takes up what an earlier page has written soon knows that the room has it', async () => {
  const scene = await Scene.begin();
  const browser = new BrowserOfPages(scene);
  await scene.open('before', scene.key, browser);
  const { sharing } = await scene.open('after', scene.key, browser);
  scene.writeBy('before');
  await scene.settle();
  // Closes the page before it has heard that its text has arrived.
  scene.close('before');
  for (const state of ['broken', 'open'] as const) browser.setLine('after', state);
  await vi.waitFor(async () => expect(await sharing.hasUnsentChanges(scene.key)).toBe(false), 10_000);
  await scene.end();
});

test.concurrent('without HTTPS, too, a note keeps what somebody has written who left before another page was back', async () => {
  const scene = await Scene.begin();
  for (const name of ['ada', 'ben']) scene.close(name);
  const words: string[] = [];
  const write = (name: string) => {
    const { central } = scene.pages.get(name)?.controller.activeMap ?? {};
    if (central) writeNote(central.map, `${central.note.html.getValue()}<p>${name}</p>`, central);
    words.push(name);
  };
  const leave = async (name: string) => {
    const session = sessionOn(scene.pages.get(name) as Page);
    await vi.waitFor(() => expect(session.areChangesInRoom).toBe(true), PATIENCE);
    scene.close(name);
  };
  // Which of two notes replaces the other is chance.
  for (let round = 0; round < 6; round++) {
    const [away, there] = [`away ${round}`, `there ${round}`];
    const browser = new BrowserOfPages(scene, false);
    for (const name of [away, there]) await scene.open(name, scene.key, browser);
    browser.setLine(away, 'broken');
    for (const name of [away, there]) write(name);
    await leave(there);
    browser.setLine(away, 'open');
    await leave(away);
  }
  const { controller } = await scene.open('reader');
  const note = controller.activeMap?.central?.note.html.getValue();
  expect(words.filter((word) => !note?.includes(word))).toEqual([]);
  await scene.end();
});

test.concurrent('without WebSockets, a page that could not be closed hears of the others again', async () => {
  const scene = await Scene.begin();
  scene.setLines('calls');
  await scene.stop();
  await scene.pages.get('ada')?.saved.closeWithoutSaving();
  await scene.run();
  scene.writeBy('ben');
  await scene.settle();
  await scene.end();
});

test.concurrent('without WebSockets, what was written while a room was gone arrives as soon as it is back', async () => {
  const scene = await Scene.begin();
  await scene.settle();
  scene.close('ben');
  scene.setLines('calls');
  await scene.stop();
  await loseRoom(scene);
  await scene.run();
  scene.write();
  const { controller, sharing } = scene.pages.get('ada') as Page;
  const session = sharing.sessionOf(controller.activeMap);
  // Pages ask the room again after 15 seconds at the latest.
  await vi.waitFor(() => expect(session?.unsent.size).toBe(0), 14_000);
  await scene.end();
});

test.concurrent.each([
  ['saved more since the room was lost', loseRoom],
  ['gone on with an older copy', putOldestBack],
])('others have %s: everybody gets both', async (_what, mishap) => {
  const scene = await Scene.begin();
  await goOnWithoutThem(scene, mishap);
  await scene.settle();
  await scene.save('ada');
  scene.write();
  await scene.settle();
  await scene.save('ben');
  await scene.stop();
  await scene.run();
  await scene.open('reader');
  await scene.settle();
  expect(scene.names).toEqual(['by cara', 'by cara', 'by cara']);
  await scene.end();
});

test('the service has no use for what was written: the work goes on in a new map', async () => {
  const scene = await Scene.begin();
  await scene.settle();
  scene.close('ben');
  const judge = vi.spyOn(UpdateChecker.prototype, 'judge').mockReturnValue('refused');
  scene.write();
  const ada = scene.pages.get('ada') as Page;
  await vi.waitFor(() => expect(policyOf(ada)?.saving).toBe('offer'), PATIENCE);
  judge.mockRestore();
  await scene.save('ada');
  const { identity } = ada;
  await vi.waitFor(() => expect([scene.key, '00000000']).not.toContain(identity.mapKey), PATIENCE);
  await scene.settle();
  await scene.stop();
  await scene.run();
  await scene.open('reader', identity.mapKey);
  await scene.settle();
  await scene.end();
});

test('whoever discards what the service has no use for leaves the map, and keeps what was there before', async () => {
  const scene = await Scene.begin();
  await scene.settle();
  for (const name of ['ada', 'ben']) scene.close(name);
  const browser = new BrowserOfPages(scene);
  const ada = await scene.open('ada', scene.key, browser);
  const judge = vi.spyOn(UpdateChecker.prototype, 'judge').mockReturnValue('refused');
  scene.writeBy('ada');
  await vi.waitFor(() => expect(policyOf(ada)?.saving).toBe('offer'), PATIENCE);
  judge.mockRestore();
  await ada.saved.closeWithoutSaving();
  expect(ada.visited).toEqual(['/UserSpace/Index']);
  scene.close('ada');
  scene.written.pop();
  await scene.open('next', scene.key, browser);
  await scene.settle();
  await scene.end();
});

test.concurrent('what a room cannot keep stays in the browser until it can, and people know that', async () => {
  const scene = await Scene.begin();
  const file = join(scene.mapFolder, 'room.values');
  const ada = scene.pages.get('ada') as Page;
  const session = ada.sharing.sessionOf(ada.controller.activeMap);
  await scene.settle();
  await vi.waitFor(() => expect(session?.unsent.size).toBe(0), PATIENCE);
  await rm(file);
  await mkdir(file);
  scene.write();
  await vi.waitFor(() => expect(session?.sharingState.policy.problem).toBe('unkept'), PATIENCE);
  await scene.settle();
  expect(session?.unsent.size).toBeGreaterThan(0);
  await rm(file, { recursive: true });
  await vi.waitFor(() => expect(session?.unsent.size).toBe(0), PATIENCE);
  expect(policyOf(ada)).toMatchObject({ sending: 'bySocket', problem: false });
  await scene.end();
});

test('people can write and save while the system clock is changed', async () => {
  const scene = await Scene.begin();
  vi.useFakeTimers({ toFake: ['Date'] });
  for (const days of [2, -4, 2]) {
    vi.setSystemTime(Date.now() + days * 86_400_000);
    scene.write();
    await scene.settle();
    await scene.save('ada');
  }
  vi.useRealTimers();
  await scene.end();
});

test('what a page brings back into an older copy of the map counts as unsaved, even if it was saved before the page came', async () => {
  const scene = await Scene.begin();
  await scene.settle();
  await scene.save('ben');
  const cara = await scene.open('cara');
  for (const name of ['ada', 'ben']) scene.close(name);
  await scene.stop();
  await putOldestBack(scene);
  await scene.run();
  // The page may not have noticed yet that its room was gone.
  const isBack = () => cara.sharing.sessionOf(cara.controller.activeMap)?.prepareSave();
  await vi.waitFor(async () => expect(await isBack()).toBe(true), PATIENCE);
  scene.close('cara');
  await scene.stop();
  await scene.run();
  // Long after a restart, the service no longer waits for earlier pages, and ends rooms whose changes are saved.
  const now = performance.now.bind(performance);
  const clock = vi.spyOn(performance, 'now').mockImplementation(() => now() + 3_600_000);
  await scene.open('reader');
  await scene.settle();
  clock.mockRestore();
  await scene.end();
});

test.concurrent('whoever saves with something in hand also saves what others have written meanwhile', async () => {
  const scene = await Scene.begin();
  await scene.settle();
  let isBusy = false;
  const activity = { isBusy: () => isBusy, holds: () => false };
  const browser = new BrowserOfPages(scene);
  const cara = browser.open('cara', scene.key, { ...NO_USER, activity });
  await cara.web.beginFromQuery();
  await vi.waitFor(() => expect(policyOf(cara)?.sending).toBe('bySocket'), PATIENCE);
  isBusy = true;
  scene.writeBy('ben');
  await vi.waitFor(
    () => expect(sessionOn(scene.pages.get('ben') as Page).areChangesInRoom).toBe(true),
    PATIENCE,
  );
  const saving = cara.saved.webSaveMap(false);
  // A save that did not wait for the user would be finished after this time.
  await sessionOn(cara).sharingState.until(() => false, 500);
  isBusy = false;
  cara.activitySignal.notify();
  await saving;
  expect(await readFile(join(scene.mapFolder, 'map.jsonl'), 'utf8')).toContain(`"${scene.written.at(-1)}"`);
  browser.close('cara');
  await scene.end();
});
