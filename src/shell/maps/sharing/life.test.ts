/** Two people write while everything goes wrong that can go wrong at the service, at every moment of their maps' life. */
import { cp, mkdir, mkdtemp, rename, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { type RunningService, runService } from '../../../../server/testing/service.ts';
import { changeText } from '../../../model/live/commands/changeText.ts';
import { createSubtopic } from '../../../model/live/commands/createTopics.ts';
import { mapOf } from '../../../model/live/testing/outline.ts';
import { mapSchema } from '../../../model/records/mapDocument.ts';
import { toJson } from '../../../model/records/schema.ts';
import { BrowserOfPages } from '../../testing/browserOfPages.ts';

const PLAN = toJson(mapSchema, mapOf('C', { name: 'Plan' }));

type Page = ReturnType<BrowserOfPages['open']>;

const textsOn = ({ controller }: Page) =>
  controller.activeMap?.topics
    .map(({ text }) => text.getValue())
    .filter((text) => text !== 'C')
    .sort();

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
    /** From before anybody came, and from when they had written a little. */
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
    await scene.write();
    await scene.save('early');
    scene.close('early');
    await Promise.all([scene.open('ada'), scene.open('ben')]);
    await scene.write();
    await scene.settle();
    await cp(folder, scene.copies[1], { recursive: true });
    await scene.write();
    await scene.save('ada');
    await scene.write();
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

  async open(name: string, key = this.key): Promise<Page> {
    const browser = new BrowserOfPages(this);
    const page = browser.open(name, key);
    this.#browsers.set(name, browser);
    this.pages.set(name, page);
    await page.web.beginFromQuery();
    return page;
  }

  close(name: string): void {
    this.#browsers.get(name)?.close(name);
    this.pages.delete(name);
  }

  setLines(state: 'open' | 'calls' | 'broken'): void {
    for (const [name, browser] of this.#browsers) if (this.pages.has(name)) browser.setLine(name, state);
  }

  /** Everybody writes a topic. */
  async write(): Promise<void> {
    for (const [name, { controller }] of this.pages) {
      const central = controller.activeMap?.central;
      const text = `${name} ${this.written.length}`;
      if (central) changeText(createSubtopic(central), text);
      this.written.push(text);
    }
  }

  /** Everybody sees everything. */
  async settle(): Promise<void> {
    const all = [...this.written].sort();
    for (const page of this.pages.values())
      await vi.waitFor(() => expect(textsOn(page)).toEqual(all), { timeout: 20_000 });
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

const putBack = async ({ folder }: Scene, copy: string) => {
  await rm(folder, { recursive: true });
  await cp(copy, folder, { recursive: true });
};

/** What happens to the service while it does not run. */
const MISHAPS: Readonly<Record<string, (scene: Scene) => Promise<unknown>>> = {
  nothing: async () => {},
  'the room is lost': ({ mapFolder }) => rm(join(mapFolder, 'room.values')),
  'an old copy comes back': (scene) => putBack(scene, scene.copies[1]),
  'a copy from before they came comes back': (scene) => putBack(scene, scene.copies[0]),
  'the map was deleted': ({ mapFolder }) =>
    rename(join(mapFolder, 'map.jsonl'), join(mapFolder, 'deleted.jsonl')),
};

/** How things stand with the pages by then. */
const MOMENTS: Readonly<Record<string, (scene: Scene) => Promise<unknown> | void>> = {
  together: () => {},
  alone: (scene) => scene.setLines('broken'),
  'without WebSockets': async (scene) => {
    scene.setLines('calls');
    await scene.write();
  },
  'while they save': (scene) => {
    for (const { saved } of scene.pages.values()) void saved.webSaveMap(false);
  },
  'while they close the map': async (scene) => {
    await scene.stop();
    for (const { saved } of scene.pages.values()) await saved.webCleanMap();
  },
};

const CASES = Object.keys(MOMENTS).flatMap((moment) =>
  Object.keys(MISHAPS).map((mishap) => [moment, mishap] as const),
);

test.concurrent.each(CASES)('%s: %s', async (moment, mishap) => {
  const scene = await Scene.begin();
  await MOMENTS[moment]?.(scene);
  await scene.write();
  await scene.stop();
  await scene.write();
  await MISHAPS[mishap]?.(scene);
  await scene.run();
  await scene.write();
  scene.setLines('open');
  await scene.settle();
  for (const { warnings } of scene.pages.values()) warnings.length = 0;
  await scene.save('ada');
  await scene.write();
  await scene.settle();
  await scene.save('ben');
  await scene.stop();
  await scene.run();
  await scene.open('reader');
  await scene.settle();
  await scene.end();
});
