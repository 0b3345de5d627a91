import { afterAll, beforeAll, expect, type TestContext, test } from 'vitest';
import { gameSeeds, SeededRandom } from '../src/history/testing/draw.ts';
import { changeText } from '../src/model/live/commands/changeText.ts';
import { createSubtopic } from '../src/model/live/commands/createTopics.ts';
import { mapOf } from '../src/model/live/testing/outline.ts';
import { mapSchema } from '../src/model/records/mapDocument.ts';
import { toJson } from '../src/model/records/schema.ts';
import {
  ALL_ACTS,
  type OpenPage,
  RandomWriter,
  wordsIn,
  wordsOn,
  wordsOnTopic,
} from '../src/sharing/testing/writer.ts';
import { BrowserOfPages } from '../src/shell/testing/browserOfPages.ts';
import { ServiceProcess } from './testing/service.ts';

let service: ServiceProcess;
beforeAll(async () => {
  service = await ServiceProcess.start();
});
afterAll(() => service.stop());

/** Further games can be played many at once: --maxConcurrency=20 */
const seeds = gameSeeds(0, 4);

const pause = (milliseconds: number) => new Promise((resolve) => setTimeout(resolve, milliseconds));

/** Tries again if the service is down, since another game may just have killed it. */
const post = (path: string, body: string): Promise<Response> =>
  fetch(service.address + path, {
    method: 'POST',
    body,
    redirect: 'manual',
    headers: { 'content-type': 'application/x-www-form-urlencoded' },
  }).catch(() => pause(100).then(() => post(path, body)));

let restarting: Promise<void> | undefined;
function killService(): Promise<void> {
  restarting ??= service
    .kill()
    .then(() => service.run())
    .finally(() => {
      restarting = undefined;
    });
  return restarting;
}

type Shell = ReturnType<BrowserOfPages['open']>;

/** Whether news tell of words that were lost. Words that came back are on the map. */
const isLoss = (news: string) => !news.includes('It is back');

const OUTLINE = 'C\n  A\n    A1\n  B\n    B1';

/** Somebody with a browser, who opens one page after the other. */
class Person extends RandomWriter {
  #shell: Shell | undefined;
  #page = '';
  #pages = 0;
  /** The words that the last page showed when it closed. */
  seen: ReadonlySet<string> = new Set(wordsIn(OUTLINE));

  constructor(
    name: string,
    private readonly key: string,
    private readonly browser = new BrowserOfPages(service),
  ) {
    super(name);
  }

  get map() {
    return this.#shell?.controller.activeMap;
  }

  async join(): Promise<void> {
    this.#page = `${this.name}-${this.#pages++}`;
    const isInHand = (item: unknown) => item !== undefined && item === this.openPage?.inHand;
    const shell = this.browser.open(this.#page, this.key, {
      activity: {
        isBusy: () => false,
        holds: isInHand,
        seenText: (item) => (isInHand(item) ? this.openPage?.seenText : undefined),
      },
      handover: {
        isTyping: false,
        idleTime: Number.POSITIVE_INFINITY,
        typed: undefined,
        canReload: () => true,
        suspend: () => {
          this.finish();
          return undefined;
        },
        resume() {},
        commitText: () => {
          this.finish();
          return undefined;
        },
        onNextInput() {},
      },
    });
    await shell.web.beginFromQuery();
    // Without a map, the page shows the list: the map was deleted, or the service is down.
    if (!shell.controller.activeMap) return;
    this.#shell = shell;
    this.openPage = {
      get map() {
        return shell.controller.activeMap as OpenPage['map'];
      },
      inHand: undefined,
      seenText: undefined,
      endDrag: () => shell.activitySignal.notify(),
    };
  }

  line(state: 'open' | 'hanging' | 'broken'): void {
    this.browser.setLine(this.#page, state);
  }

  save(): void {
    void this.#shell?.saved.webSaveMap(false);
  }

  leave(): void {
    this.finish();
    this.listen();
    if (this.map) this.seen = wordsOn(this.map);
    this.browser.close(this.#page);
    this.#shell = undefined;
    this.openPage = undefined;
  }

  /** Notes the words that the page reports as lost. */
  listen(): void {
    for (const news of this.#shell?.mapNews.filter(isLoss) ?? [])
      for (const [, words = ''] of news.matchAll(/“([^”]*)”/g))
        for (const word of wordsIn(words)) this.known.add(word);
  }
}

async function storePlan(): Promise<string> {
  const plan = JSON.stringify(toJson(mapSchema, mapOf(OUTLINE, { name: 'Plan' })));
  return (await (await post('/Editor/FirstSave?close=true', plan)).json()).mapKey;
}

/** What happens to a page, its line, the map or the service after somebody has done something. */
const HAPPENINGS: Readonly<Record<string, (person: Person, key: string) => unknown>> = {
  'line hangs': (person) => person.line('hanging'),
  'line breaks': (person) => person.line('broken'),
  'line is back': (person) => person.line('open'),
  saves: (person) => person.save(),
  leaves: (person) => person.leave(),
  'map deleted': (_, key) => post('/UserSpace/Delete', `map=${key}`),
  'service killed': () => killService(),
  nothing() {},
};

const OFTEN = ['line hangs', 'line is back', 'line is back', 'leaves', 'nothing'];

async function play(seed: number, { expect }: TestContext): Promise<void> {
  const draw = new SeededRandom(seed);
  const key = await storePlan();
  const people = ['ada', 'ben', 'cara'].map((name) => new Person(name, key));
  const story: string[] = [];
  for (let turn = 0; turn < 25; turn++) {
    const person = draw.oneOf(people);
    const act = draw.oneOf(ALL_ACTS);
    const happening = draw.oneOf(draw.below(4) ? OFTEN : Object.keys(HAPPENINGS));
    if (!person || !act || !happening) continue;
    if (!person.openPage) await person.join();
    person.act(act, draw);
    await HAPPENINGS[happening]?.(person, key);
    story.push(`${person.name} ${act}, ${happening}`);
    await pause(draw.below(400));
  }
  for (const person of people) person.leave();
  await post('/UserSpace/Restore', `map=${key}`);

  const seen = new Set(people.flatMap((person) => [...person.seen]));
  const isGivenUp = (words: readonly string[]) => words.length > 0 && !words.some((word) => seen.has(word));
  const missing = async () => {
    for (const person of people) {
      if (!person.map) await person.join();
      person.listen();
    }
    const maps = people.flatMap(({ map }) => map ?? []);
    const found = new Set(maps.flatMap((map) => [...wordsOn(map)]));
    const known = new Set(people.flatMap((person) => [...person.known]));
    const typed = people.flatMap((person) => [...person.typed]);
    return {
      lost: typed.filter((word) => !found.has(word) && !known.has(word)),
      back: maps.flatMap((map) => map.topics.map(wordsOnTopic).filter(isGivenUp)),
    };
  };
  await expect.poll(missing, { timeout: 60_000, message: story.join('; ') }).toEqual({ lost: [], back: [] });
  for (const person of people) person.leave();
}

test.concurrent.for(seeds)(
  'each word that somebody has typed is there in the end, or somebody knows why not: seed %i',
  play,
);

const textsOn = ({ map }: Person) => map?.topics.map(({ text }) => text.getValue()).sort();

/** Writes a new topic. */
function write({ map }: Person, text: string): void {
  if (map?.central) changeText(createSubtopic(map.central), text);
}

test('what was written in a window that closed offline is sent by another one that is still open', async () => {
  const mapKey = await storePlan();
  const browser = new BrowserOfPages(service);
  const [closing, staying] = [new Person('first', mapKey, browser), new Person('second', mapKey, browser)];
  for (const writer of [closing, staying]) {
    await writer.join();
    writer.line('broken');
  }
  write(closing, 'first 0');
  closing.leave();
  staying.line('open');
  await expect.poll(() => textsOn(staying)).toContain('first 0');
  staying.leave();
});

/** Somebody else joins and waits for this text, so the room has it then. */
async function readerOf(text: string, mapKey: string): Promise<Person> {
  const reader = new Person(`reader of ${text}`, mapKey);
  await reader.join();
  await expect.poll(() => textsOn(reader)).toContain(text);
  return reader;
}

test('words of a closed window arrive on their topic, although the remaining window did not know that topic yet', async () => {
  const mapKey = await storePlan();
  const browser = new BrowserOfPages(service);
  const [closing, staying] = [new Person('one', mapKey, browser), new Person('other', mapKey, browser)];
  for (const writer of [closing, staying]) await writer.join();
  staying.line('broken');
  write(closing, 'one 0');
  (await readerOf('one 0', mapKey)).leave();
  closing.line('broken');
  const topic = closing.map?.topics.at(-1);
  if (topic) changeText(topic, 'written alone');
  closing.leave();
  staying.line('open');
  // The topic itself may come later than its text, but not later than what is written after both.
  const reader = await readerOf('written alone', mapKey);
  write(reader, 'last');
  await expect.poll(() => textsOn(staying)).toContain('last');
  expect(textsOn(staying)).toEqual(['A', 'A1', 'B', 'B1', 'C', 'last', 'written alone']);
  for (const person of [reader, staying]) person.leave();
});
