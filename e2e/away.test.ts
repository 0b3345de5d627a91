import { afterAll, beforeAll, expect, test } from 'vitest';
import { Draw } from '../src/history/testing/draw.ts';
import { changeText } from '../src/model/live/commands/changeText.ts';
import { createSubtopic } from '../src/model/live/commands/createTopics.ts';
import { mapOf } from '../src/model/live/testing/outline.ts';
import { mapSchema } from '../src/model/records/mapDocument.ts';
import { toJson } from '../src/model/records/schema.ts';
import { BrowserOfPages } from '../src/shell/testing/browserOfPages.ts';
import { ServiceProcess } from './testing/service.ts';

let service: ServiceProcess;
let browser: BrowserOfPages;
beforeAll(async () => {
  service = await ServiceProcess.start();
  browser = new BrowserOfPages(service);
});
afterAll(() => service.stop());

/** To look for rare faults, play more games: GAMES=1000-1300 */
const [first = 0, last = 4] = (process.env.GAMES ?? '').split('-').filter(Boolean).map(Number);
const seeds = Array.from({ length: last - first }, (_, game) => first + game);

const pause = (milliseconds: number) => new Promise((resolve) => setTimeout(resolve, milliseconds));
const post = (path: string, body: string) =>
  fetch(service.address + path, {
    method: 'POST',
    body,
    redirect: 'manual',
    headers: { 'content-type': 'application/x-www-form-urlencoded' },
  });

type Shell = ReturnType<BrowserOfPages['open']>;

/** Somebody who writes topics of their own, in one page after the other. */
class Writer {
  #shell: Shell | undefined;
  #page = '';
  #pages = 0;
  readonly texts: string[] = [];

  constructor(
    private readonly name: string,
    private readonly key: string,
  ) {}

  get map() {
    return this.#shell?.controller.activeMap;
  }

  async open(): Promise<void> {
    this.#page = `${this.name}-${this.#pages++}`;
    const shell = browser.open(this.#page, this.key);
    await shell.web.beginFromQuery();
    // The list of maps, when it was deleted, or the service does not run.
    this.#shell = shell.controller.activeMap ? shell : undefined;
  }

  write(): void {
    const central = this.map?.central;
    if (!central) return;
    const text = `${this.name} ${this.texts.length}`;
    changeText(createSubtopic(central), text);
    this.texts.push(text);
  }

  line(state: 'open' | 'hanging' | 'broken'): void {
    browser.setLine(this.#page, state);
  }

  save(): void {
    void this.#shell?.saved.webSaveMap(false);
  }

  close(): void {
    browser.close(this.#page);
    this.#shell = undefined;
  }
}

async function storePlan(): Promise<string> {
  const plan = JSON.stringify(toJson(mapSchema, mapOf('C\n  A', { name: 'Plan' })));
  return (await (await post('/Editor/FirstSave?close=true', plan)).json()).mapKey;
}

async function play(seed: number): Promise<void> {
  const draw = new Draw(seed);
  const mapKey = await storePlan();
  const writers = ['ada', 'ben'].map((name) => new Writer(`${name}${seed}`, mapKey));
  for (const writer of writers) await writer.open();
  for (let turn = 0; turn < 25; turn++) {
    const writer = draw.oneOf(writers);
    if (!writer) continue;
    if (!writer.map) await writer.open();
    writer.write();
    const happening = draw.below(12);
    if (happening < 2) writer.line('hanging');
    if (happening === 2) writer.line('broken');
    if (happening > 8) writer.line('open');
    if (happening === 3) writer.save();
    if (happening === 4 || happening === 5) writer.close();
    if (happening === 6) await post('/UserSpace/Delete', `map=${mapKey}`);
    if (happening === 7 && draw.below(3) === 0) {
      await service.kill();
      await service.run();
    }
    await pause(draw.below(400));
  }
  for (const writer of writers) writer.close();
  await post('/UserSpace/Restore', `map=${mapKey}`);
  const reader = new Writer(`reader${seed}`, mapKey);
  const written = writers.flatMap(({ texts }) => texts).sort();
  await expect
    .poll(
      async () => {
        if (!reader.map) await reader.open();
        const texts = reader.map?.topics.map(({ text }) => text.getValue()) ?? [];
        return texts.filter((text) => !['A', 'C'].includes(text)).sort();
      },
      { timeout: 60_000 },
    )
    .toEqual(written);
  reader.close();
}

test.each(seeds)('what was written is there in the end, whatever lines and pages do: seed %i', play);

test('what a window wrote that closed without a line comes with another one that is still open', async () => {
  const mapKey = await storePlan();
  const [closing, staying] = [new Writer('first', mapKey), new Writer('second', mapKey)];
  for (const writer of [closing, staying]) {
    await writer.open();
    writer.line('broken');
  }
  closing.write();
  closing.close();
  staying.line('open');
  await expect.poll(() => staying.map?.topics.map(({ text }) => text.getValue())).toContain('first 0');
  staying.close();
});

test('words that a closed window wrote on a topic which another one does not know yet find it there', async () => {
  const mapKey = await storePlan();
  const [closing, staying] = [new Writer('one', mapKey), new Writer('other', mapKey)];
  for (const writer of [closing, staying]) await writer.open();
  staying.line('broken');
  closing.write();
  // The room has the topic by then.
  await pause(1000);
  closing.line('broken');
  const topic = closing.map?.topics.at(-1);
  if (topic) changeText(topic, 'written alone');
  closing.close();
  staying.line('open');
  const texts = () => staying.map?.topics.map(({ text }) => text.getValue()).sort();
  await expect.poll(texts).toContain('written alone');
  // The topic itself may come only now.
  await pause(1000);
  expect(texts()).toEqual(['A', 'C', 'written alone']);
  staying.close();
});
