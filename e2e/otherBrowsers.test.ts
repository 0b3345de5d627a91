/** The editor in Firefox, and in WebKit, the engine of Safari. All other tests run in Chromium. */
import { spawn } from 'node:child_process';
import { on, once } from 'node:events';
import { existsSync, mkdirSync } from 'node:fs';
import { expect, onTestFinished, test } from 'vitest';
import { WebSocket } from 'ws';
import { findProgram } from '../tools/lib/testBrowser.ts';
import { ServiceProcess } from './testing/service.ts';

interface Browser {
  goTo(url: string): Promise<unknown>;
  /** The value of an expression in the page. */
  read<T>(expression: string): Promise<T>;
  /** Moves the mouse or presses keys, in the words of the WebDriver standard. */
  act(type: 'key' | 'pointer' | 'wheel', ...actions: object[]): Promise<unknown>;
}

/** For the browser and its screen. Other test runs have other processes, and so other numbers. */
const port = 20_000 + (process.pid % 10_000);

/** Runs a program until the test ends. */
function start(program: string, ...args: string[]): void {
  const child = spawn(program, args, { env: { ...process.env, DISPLAY: `:${port}` }, stdio: 'ignore' });
  onTestFinished(async () => {
    if (child.kill()) await once(child, 'exit');
  });
}

/** A busy machine needs long to start a browser. */
const waitUntil = (condition: () => unknown) => expect.poll(condition, { timeout: 90_000 }).toBeTruthy();

/** Firefox speaks WebDriver BiDi: answers come in turn, and errors of the page between them. */
async function openFirefox(folder: string): Promise<Browser> {
  mkdirSync(`${folder}/firefox`);
  start('firefox-esr', '--headless', `--remote-debugging-port=${port}`, '--profile', `${folder}/firefox`);
  await waitUntil(() => fetch(`http://127.0.0.1:${port}`));
  const socket = new WebSocket(`ws://127.0.0.1:${port}/session`);
  await once(socket, 'open');
  const messages = on(socket, 'message');
  const errors: string[] = [];
  onTestFinished(() => expect(errors).toEqual([]));
  const send = async (method: string, params: object) => {
    socket.send(JSON.stringify({ id: 1, method, params }));
    for (;;) {
      const [data] = (await messages.next()).value;
      const { type, result, message, params } = JSON.parse(data);
      if (type === 'success') return result;
      if (type === 'error') throw new Error(message);
      if (params.level === 'error') errors.push(params.text);
    }
  };
  await send('session.new', { capabilities: {} });
  await send('session.subscribe', { events: ['log.entryAdded'] });
  const [{ context }] = (await send('browsingContext.getTree', {})).contexts;
  return {
    goTo: (url) => send('browsingContext.navigate', { context, url, wait: 'complete' }),
    async read(expression) {
      const asked = { expression: `JSON.stringify(${expression})`, target: { context }, awaitPromise: false };
      return JSON.parse((await send('script.evaluate', asked)).result.value);
    },
    act: (type, ...actions) =>
      send('input.performActions', { context, actions: [{ id: type, type, actions }] }),
  };
}

/** WebKit speaks the older WebDriver protocol, over HTTP, and needs a screen. */
async function openWebKit(): Promise<Browser> {
  start('Xvfb', `:${port}`);
  start('WebKitWebDriver', `--port=${port}`);
  await waitUntil(() => existsSync(`/tmp/.X11-unix/X${port}`) && fetch(`http://127.0.0.1:${port}/status`));
  let session = `http://127.0.0.1:${port}/session`;
  const post = (path: string, params: object, signal = AbortSignal.timeout(60_000)) =>
    fetch(session + path, { method: 'POST', body: JSON.stringify(params), signal });
  const send = async (path: string, params: object) => {
    // The editor shows its errors by `alert`, which may hold up a request. The next one then tells of it.
    const answer = await post(path, params).catch(() => post(path, params));
    const { value } = JSON.parse(await answer.text());
    if (!answer.ok) throw new Error(JSON.stringify(value));
    return value;
  };
  const capabilities = { alwaysMatch: { unhandledPromptBehavior: 'ignore' } };
  session += `/${(await send('', { capabilities })).sessionId}`;
  return {
    goTo: (url) => send('/url', { url }),
    read: (expression) => send('/execute/sync', { script: `return ${expression}`, args: [] }),
    act: (type, ...actions) => send('/actions', { actions: [{ id: type, type, actions }] }),
  };
}

/** Keys that write nothing, as WebDriver calls them. */
const [TAB, ENTER, SHIFT, CONTROL, UP, F2] = ['\uE004', '\uE007', '\uE008', '\uE009', '\uE013', '\uE032'];
const press = { type: 'pointerDown', button: 0 };
const release = { type: 'pointerUp', button: 0 };
const MAP = '[data-ready=true]:not(:has(#overlay-loaderFrame))';
/** Where the selected topic is at the end of all animations. */
const SELECTED = "(orvella_backend_render(), orvella_backend_function('getSelectedItemGeometry', ''))";

test.for([
  ['Firefox', ['firefox-esr'], openFirefox],
  ['WebKit', ['WebKitWebDriver', 'Xvfb'], openWebKit],
] as const)('a map is made, changed and found again in %s', async ([name, programs, open], { skip }) => {
  if (!programs.every((program) => findProgram(program))) {
    console.warn(`${name} is not installed, so this test is skipped.`);
    skip();
  }
  const service = await ServiceProcess.start();
  onTestFinished(() => service.stop());
  const { goTo, read, act } = await open(service.dataFolder);
  const waitFor = (selector: string) => waitUntil(() => read(`!!document.querySelector('${selector}')`));
  /** Types one after the other; keys in the same text are held together. */
  const type = (...keys: string[]) => {
    const moves = (type: string, held: string) => [...held].map((value) => ({ type, value }));
    return act('key', ...keys.flatMap((held) => [...moves('keyDown', held), ...moves('keyUp', held)]));
  };
  /** Moves the mouse to a place near the left upper corner of what is measured. */
  const moveTo = async (measured: string) => {
    const { x, y } = await read<{ x: number; y: number }>(measured);
    return { type: 'pointerMove', x: x + 10, y: y + 10, duration: 200 };
  };

  await goTo(`${service.address}/`);
  // WebKit gives the focus to the field for the name only after the page has loaded.
  await waitUntil(() => read("document.activeElement.name === 'title'"));
  await type(...'Trip', ENTER);
  await waitFor(MAP);
  await type(TAB, ...'Food', ENTER, ENTER, ...'Tea', ENTER, F2, SHIFT + ENTER, ...'Milk', ENTER);
  const tea = await moveTo(SELECTED);
  await type(UP);
  const food = await moveTo(SELECTED);
  // The mouse rests, since it would throw the topic otherwise. Then it clicks on the inner ring, for subtopics.
  await act('pointer', tea, press, food, { type: 'pause', duration: 200 }, release);
  await act('pointer', { ...food, x: food.x + 30 }, press, release);
  await type(F2, `${CONTROL}a`, `${CONTROL}c`, ENTER, ENTER, F2, `${CONTROL}a`, `${CONTROL}v`, ENTER);
  const outline = await read("orvella_backend_coreExport('txt', 0, 0)");
  expect(outline).toBe('Trip\r\n\tFood\r\n\t\tTea Milk\r\n\t\tTea Milk\r\n');

  await act('pointer', await moveTo('icon_notes.getBoundingClientRect()'), press, release);
  await waitFor('.jodit-wysiwyg');
  await type(...'One', ENTER, ...'two', ENTER, ...'three', SHIFT + UP, ...' end');
  await act('pointer', await moveTo('notes_close.getBoundingClientRect()'), press, release);
  expect(await read('orvella_backend_getValueForNotes()')).toContain('<p>One</p><p>two end</p>');

  const before = await moveTo(SELECTED);
  await act('wheel', { type: 'scroll', x: 300, y: 300, deltaX: 0, deltaY: -120 });
  await expect.poll(() => moveTo(SELECTED)).not.toEqual(before);
  const topics = await read('orvella_backend_coreSaveMapJSON().topics');
  await type(ENTER, `${CONTROL}z`);
  await goTo(await read('location.href'));
  await waitFor(MAP);
  expect(await read('orvella_backend_coreSaveMapJSON().topics')).toEqual(topics);
});
