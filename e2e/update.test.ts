import type { Frame, Page, Route } from 'playwright-core';
import { expect, test } from 'vitest';
import {
  call,
  openNewMap,
  stopTime,
  topicTexts,
  waitOnPage,
  waitUntilReady,
  wouldAsk,
} from './testing/editor.ts';
import { useProduct } from './testing/service.ts';

const product = useProduct();

/** Makes the page send an old version number once `isOutdated` is set, as a page from before an update does. */
function speakAsBefore(): void {
  const { WebSocket: Line, fetch } = window;
  const asBefore = (address: unknown) =>
    String(address).replace(/(?<=[?&]version=)\w+/, (now) => ('isOutdated' in window ? '0' : now));
  window.fetch = (address, options) => fetch(asBefore(address), options);
  window.WebSocket = class extends Line {
    constructor(address: string | URL) {
      super(asBefore(address));
    }
  };
}

/**
 * Restarts the service, which then takes the page for one from before an update. The page's clock stands still meanwhile: on a
 * busy machine, the restart takes longer than the pause in typing after which the page reloads.
 */
async function updateUnder(page: Page | Frame): Promise<void> {
  await stopTime(page);
  await page.evaluate(() => Object.assign(window, { isOutdated: true }));
  // Ended as by an administrator, it unlocks its folder: after a crash, the next one has to wait for that.
  await product.service.kill('SIGTERM');
  await product.service.run();
  await expect.poll(() => page.locator('#working_alone').textContent()).toContain('has been updated');
}

/** Lets the time of a pause pass at once: longer than between two topics, so the page reloads. */
const pause = (page: Page | Frame) => stopTime(page, 3500);

/** The same with a pause so long that the page reloads even in the middle of a text. */
const pauseInText = (page: Page | Frame) => stopTime(page, 11_000);

/** Updates the service while somebody is writing the text of a new topic. Returns the address of the page. */
async function updateUnderWriter(page: Page): Promise<string> {
  await page.addInitScript(speakAsBefore);
  await openNewMap(page);
  await page.keyboard.press('Insert');
  await page.keyboard.type('half');
  await updateUnder(page);
  return page.url();
}

async function opened(next: Frame): Promise<Frame> {
  await next.waitForSelector('#beginning', { state: 'detached' });
  await waitUntilReady(next);
  return next;
}

/** The updated page as soon as it waits, in a frame over the old one, for the user to pause. */
async function waitingPage(page: Page): Promise<Frame> {
  const last = () => page.frames().at(-1) as Frame;
  await expect
    .poll(() => last() !== page.mainFrame() && last().locator('body').getAttribute('data-ready'))
    .toBe('true');
  return last();
}

/** The updated page. As a rule, it has come up in a frame over the old one. */
async function updated(page: Page, address: string): Promise<Frame> {
  await expect.poll(() => page.url()).not.toBe(address);
  return opened(page.frames().at(-1) as Frame);
}

test('a page from before an update reloads when the user pauses, and goes on with the same topic', async () => {
  const { page } = product;
  const address = await updateUnderWriter(page);
  await waitingPage(page);
  await pause(page);
  await waitOnPage(page, 1000);
  await page.keyboard.type(' and half');
  expect(page.url()).toBe(address);

  await page.keyboard.press('Enter');
  await pause(page);
  const next = await updated(page, address);
  expect(await topicTexts(next)).toEqual(['Plan', 'half and half']);
  await page.keyboard.press('Enter');
  await page.keyboard.type('next');
  await page.keyboard.press('Enter');
  expect(await topicTexts(next)).toEqual(['Plan', 'half and half', 'next']);
});

const TABLET = {
  userAgent: 'Android',
  hasTouch: true,
  isMobile: true,
  viewport: { width: 1100, height: 800 },
};

const DEVICES = [
  ['laptop', {}],
  ['tablet', TABLET],
] as const;

/** Types without a pause until the next page is there. Returns that page, and what was typed. */
async function typeUntil(page: Page, isThere: Promise<Frame>): Promise<[Frame, string]> {
  // Time passes so fast that each letter seems to come after a long pause.
  await page.evaluate(() => {
    let now = performance.now();
    Object.assign(performance, { now: () => (now += 11_000) });
  });
  const letters = 'abcdefghijklmnopqrstuvwxyz';
  let typed = '';
  let isOver = false;
  const over = isThere.finally(() => {
    isOver = true;
  });
  while (!isOver) {
    await page.keyboard.type(letters);
    typed += letters;
  }
  const next = await over;
  await page.keyboard.press('Enter');
  return [next, typed];
}

test.each(DEVICES)('on a %s, no letter is lost while the updated page takes over', async (_, device) => {
  const context = await product.newContext(device);
  const page = await context.newPage();
  const address = await updateUnderWriter(page);
  const [next, typed] = await typeUntil(page, updated(page, address));
  expect(await topicTexts(next)).toEqual(['Plan', `half${typed}`]);
});

test('no letter is lost when the service is updated again before the updated page takes over', async () => {
  const { page } = product;
  await updateUnderWriter(page);
  const last = () => page.frames().at(-1) as Frame;
  const waiting = await waitingPage(page);
  await waiting.evaluate(() => Object.assign(window, { isOutdated: true }));
  const isOver = expect.poll(() => last() === waiting).toBe(false);
  const [next, typed] = await typeUntil(
    page,
    isOver.then(() => opened(last())),
  );
  expect(await topicTexts(next)).toEqual(['Plan', `half${typed}`]);
});

test('where no page may stand in a frame, whoever goes on before the updated one is there stays until the next pause', async () => {
  const { page } = product;
  const isPage = (url: URL) => url.pathname.startsWith('/Editor/Edit/');
  const going = new Promise<void>((resolve) => {
    const hold = () => resolve();
    void page.route(isPage, hold, { times: 1 });
  });
  // This route is added last, so it is asked first.
  const headers = { 'X-Frame-Options': 'DENY' };
  const refuseFrame = (route: Route) => route.fulfill({ headers, contentType: 'text/html', body: '' });
  await page.route(isPage, refuseFrame, { times: 1 });
  const address = await updateUnderWriter(page);
  await pauseInText(page);
  await going;
  await page.keyboard.type('way');
  await page.keyboard.press('Enter');
  await page.keyboard.press('Enter');
  await page.keyboard.type('next');
  await page.keyboard.press('Enter');
  expect([page.url(), await topicTexts(page)]).toEqual([address, ['Plan', 'halfway', 'next']]);
  await pause(page);
  const next = await updated(page, address);
  expect([next, await topicTexts(next)]).toEqual([page.mainFrame(), ['Plan', 'halfway', 'next']]);
});

test.each(DEVICES)('on a %s, a save and writing in a note go on after an update', async (_, device) => {
  const context = await product.newContext(device);
  const page = await context.newPage();
  await page.addInitScript(speakAsBefore);
  await openNewMap(page);
  await page.click('#icon_notes');
  await page.locator('.jodit-wysiwyg').waitFor();
  await page.keyboard.type('fist');
  for (const key of ['ArrowLeft', 'ArrowLeft']) await page.keyboard.press(key);
  await updateUnder(page);
  const address = page.url();
  await page.keyboard.press('Control+S');
  await pause(page);
  const next = await updated(page, address);
  await expect.poll(() => next.locator('.jodit-wysiwyg').textContent()).toBe('fist');
  await expect.poll(() => call(next, 'stackIsOnZero')).toBe(true);
  await page.keyboard.type('r');
  await expect.poll(() => next.locator('.jodit-wysiwyg').textContent()).toBe('first');
});

test('after an update, "Discard" still leaves the map, without what was changed on this visit', async () => {
  const { page } = product;
  await page.addInitScript(speakAsBefore);
  await openNewMap(page);
  const add = async (text: string) => {
    await page.keyboard.press('Insert');
    await page.keyboard.type(text);
    await page.keyboard.press('Enter');
    await expect.poll(() => wouldAsk(page)).toBe(false);
  };
  await add('earlier');
  await page.reload();
  await waitUntilReady(page);
  await add('wrong');
  await updateUnder(page);
  await page.getByRole('button', { name: 'Close' }).click();
  await page.locator('#btnDiscard').click();
  await page.waitForURL('**/UserSpace/Index');
  await page.getByRole('link', { name: 'Plan' }).first().click();
  await waitUntilReady(page);
  expect(await topicTexts(page)).toEqual(['Plan', 'earlier']);
});

test('a page on which somebody only reads a map reloads after an update, too', async () => {
  const { page } = product;
  await page.addInitScript(speakAsBefore);
  await openNewMap(page);
  const key = await call(page, 'getActiveMapKey');
  const taken = await page.request.post(`/UserSpace/ForceOpen?mapKey=${key}&readOnly=true`);
  await page.goto((await taken.json()).result);
  await waitUntilReady(page);
  await updateUnder(page);
  const address = page.url();
  await pause(page);
  expect(await topicTexts(await updated(page, address))).toEqual(['Plan']);
});

test('a second update takes the place of the first one, and a window that nobody has seen for long needs no frame', async () => {
  const { page } = product;
  const address = await updateUnderWriter(page);
  await page.keyboard.press('Enter');
  await pause(page);
  const next = await updated(page, address);
  const nextAddress = page.url();
  const held = await page.evaluateHandle(() => new WeakRef(frames[0]?.document ?? document));
  await page.keyboard.press('Enter');
  await page.keyboard.type('ne');
  await updateUnder(next);
  await pauseInText(next);
  const last = await updated(page, nextAddress);
  expect(page.frames()).toEqual([page.mainFrame(), last]);
  const isHeld = async () => {
    await page.requestGC();
    return held.evaluate((ref) => ref.deref() !== undefined);
  };
  await expect.poll(isHeld).toBe(false);
  await page.keyboard.type('xt');
  await last.evaluate(() => {
    const { setTimeout: later } = window;
    Object.assign(window, { setTimeout: (work: () => void) => later(work) });
    Object.defineProperty(document, 'hidden', { value: true });
    document.dispatchEvent(new Event('visibilitychange'));
  });
  await expect.poll(() => page.frames().length).toBe(1);
  await waitUntilReady(page);
  await page.keyboard.type(' and last');
  await page.keyboard.press('Enter');
  expect(await topicTexts(page)).toEqual(['Plan', 'half', 'next and last']);
});
