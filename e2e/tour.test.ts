import type { BrowserContextOptions, Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { Point } from '../src/foundation/geometry/point.ts';
import { isTextStep, isTimer, type TourStep } from '../src/interaction/tour/step.ts';
import { ItemType } from '../src/model/properties/editEnums.ts';
import { TOUR_STEPS } from '../src/ui/tour/steps.ts';
import { Finger } from './hands/finger.ts';
import { call, closeWindow, openNewMap, waitOnPage, waitUntilReady } from './testing/editor.ts';
import { useProduct } from './testing/service.ts';

const product = useProduct();

type Hand = Pick<Finger, 'press' | 'moveTo' | 'lift' | 'tap' | 'doubleTap'>;

const mouseOn = ({ mouse }: Page): Hand => ({
  async press({ x, y }) {
    await mouse.move(x, y);
    await mouse.down();
  },
  moveTo: ({ x, y }) => mouse.move(x, y, { steps: 8 }),
  lift: () => mouse.up(),
  tap: ({ x, y }) => mouse.click(x, y),
  doubleTap: ({ x, y }) => mouse.dblclick(x, y),
});

/** Shortens the tour's pauses, which are only for reading. */
function shortenPauses(): void {
  const waiting = setInterval(() => {
    const library = Reflect.get(globalThis, 'orvella')?.frontend?.quickTourLibrary;
    if (!library?.states.length) return;
    clearInterval(waiting);
    library.states = library.states.map((step: TourStep) =>
      step.commandName === 'timer' ? { ...step, commandSelector: '300' } : step,
    );
  }, 5);
}

const offerOn = (page: Page) => page.getByRole('button', { name: 'A guided tour' });

/** Begins a new map with the tour, which is offered to everybody who has made no map yet. */
async function beginTour(page: Page): Promise<void> {
  await page.addInitScript(shortenPauses);
  await page.goto('/UserSpace/Index');
  await offerOn(page).click();
  await waitUntilReady(page);
}

/** The part of the page that the tour leaves uncovered, once it doesn't move any more: left, top, right, bottom. */
async function holeOn(page: Page): Promise<readonly [number, number, number, number]> {
  const measure = () =>
    page.evaluate(() => {
      const veil = document.querySelector<HTMLCanvasElement>('#myCanvasQT');
      const pixels = veil?.getContext('2d')?.getImageData(0, 0, veil.width, veil.height).data ?? [];
      const { width = 1 } = veil ?? {};
      const ratio = width / innerWidth;
      const hole: [number, number, number, number] = [1e9, 1e9, 0, 0];
      for (let at = 3; at < pixels.length; at += 4) {
        if (pixels[at] !== 0) continue;
        const x = (((at - 3) / 4) % width) / ratio;
        const y = Math.floor((at - 3) / 4 / width) / ratio;
        hole[0] = Math.min(hole[0], x);
        hole[1] = Math.min(hole[1], y);
        hole[2] = Math.max(hole[2], x);
        hole[3] = Math.max(hole[3], y);
      }
      return hole;
    });
  // Pauses between two measures, so that they are not from the same frame.
  for (let before = await measure(); ; ) {
    await waitOnPage(page, 120);
    const now = await measure();
    if (String(before) === String(now)) return now;
    before = now;
  }
}

/** Does what a step asks for, at the place that it shows. */
async function follow(page: Page, hand: Hand, step: TourStep): Promise<void> {
  const { commandName, commandSelector = '', commandHitAnywhere, zoneType } = step;
  if (isTimer(step)) return;
  await waitOnPage(page, 60);
  const [left, top, right, bottom] = await holeOn(page);
  const middle = new Point((left + right) / 2, (top + bottom) / 2);
  if (isTextStep(step)) {
    await page.keyboard.type('Bicycles');
    await hand.tap(new Point(middle.x, bottom + 60));
  } else if (commandHitAnywhere) {
    await hand.moveTo(middle);
    await hand.lift();
  } else if (commandName === 'hovermove') await page.mouse.move(middle.x + 4, middle.y, { steps: 5 });
  else if (commandName === 'touch') await hand.press(middle);
  else if (commandName === 'doubletap') await hand.doubleTap(middle);
  else if (commandSelector.startsWith('@')) {
    const boxes = await page.locator(`.${commandSelector.slice(1)}:visible`).evaluateAll((elements) =>
      elements.map((element) => {
        const { x, y, width, height } = element.getBoundingClientRect();
        return [x + width / 2, y + height / 2] as const;
      }),
    );
    const seen = boxes.filter(([x, y]) => x > left && x < right && y > top && y < bottom);
    await hand.tap(new Point(...(seen[3] ?? seen[0] ?? [0, 0])));
  } else if (commandSelector === 'only') {
    const wanted = zoneType === 'relation' ? ItemType.relation : ItemType.map;
    for (let y = top + 3; y < bottom; y += 6)
      for (let x = Math.max(left, 100); x < right; x += 6) {
        const { itemType } = await call<{ itemType: number }>(page, 'function', 'hitTest', `${x},${y}`);
        if (itemType === wanted) return hand.tap(new Point(x, y));
      }
  } else await hand.tap(middle);
}

test.each<[string, BrowserContextOptions]>([
  ['a desktop', { viewport: { width: 1440, height: 900 } }],
  ['a tablet', { viewport: { width: 820, height: 1180 }, hasTouch: true, isMobile: true }],
  ['a phone', { viewport: { width: 360, height: 740 }, hasTouch: true, isMobile: true }],
])('the guided tour can be followed to its end on %s', async (_, device) => {
  const page = await (await product.newContext(device)).newPage();
  await beginTour(page);
  const hand = device.hasTouch ? await Finger.on(page) : mouseOn(page);
  const told = page.locator('#spoken');
  for (const step of TOUR_STEPS) {
    if (device.hasTouch && step.mouseOnly) continue;
    const text = (step.description ?? '').replaceAll(';', ' ');
    await expect.poll(() => told.textContent(), { interval: 15 }).toContain(text);
    await follow(page, hand, step);
  }
  await expect.poll(() => page.evaluate(() => localStorage.getItem('tessaly-QuickTour-state'))).toBe('ended');
  const { topics, relationships, boundaries } = await call<Record<string, unknown[]>>(
    page,
    'coreSaveMapJSON',
  );
  expect([topics, relationships, boundaries].map((items) => items?.length)).toEqual([4, 1, 1]);
  await page.goto('/UserSpace/Index');
  expect(await offerOn(page).isVisible()).toBe(false);
});

test('the menu leads back to the guided tour, in a map of its own', async () => {
  const { page, context } = product;
  await openNewMap(page);
  await page.click('#icon_hamburger');
  const [tour] = await Promise.all([context.waitForEvent('page'), page.click('#hamb_tour')]);
  await expect.poll(() => tour.locator('#spoken').textContent()).toContain('Press the topic in the middle');
  expect(await tour.locator('#zoom_menu').isVisible()).toBe(false);
  // A host may find out the user's language only now.
  await tour.evaluate(() =>
    Object.assign(Reflect.get(globalThis, 'orvella'), { quickTourConfirm: 'Noch einmal?' }),
  );
  await tour.keyboard.press('Escape');
  await tour.getByText('Noch einmal?').waitFor();
  await expect.poll(() => tour.locator('#zoom_menu').isVisible()).toBe(true);
  expect(await page.locator('#zoom_menu').isVisible()).toBe(true);
});

test('the guided tour is on in one tab at a time, and comes back if that tab goes before its end', async () => {
  const { page, context } = product;
  const isOnTour = (tab: Page) =>
    tab
      .locator('#spoken')
      .evaluate(({ textContent }) => textContent?.includes('Press the topic in the middle'));
  await beginTour(page);
  await expect.poll(() => isOnTour(page)).toBe(true);
  const second = await context.newPage();
  await openNewMap(second);
  await closeWindow(page);
  const third = await context.newPage();
  await openNewMap(third);
  await expect.poll(() => isOnTour(third)).toBe(true);
  expect(await isOnTour(second)).toBe(false);
});

test('a tour that has ended in one tab does not come back when another one with an unfinished tour is closed', async () => {
  const { page, context } = product;
  const stateOfTour = (tab: Page) => tab.evaluate(() => localStorage.getItem('tessaly-QuickTour-state'));
  await beginTour(page);
  await expect.poll(() => stateOfTour(page)).toBe('begun');
  const second = await context.newPage();
  await openNewMap(second);
  await second.click('#icon_hamburger');
  const [tour] = await Promise.all([context.waitForEvent('page'), second.click('#hamb_tour')]);
  await expect.poll(() => tour.locator('#spoken').textContent()).toContain('Press the topic in the middle');
  await tour.keyboard.press('Escape');
  await tour.getByRole('button', { name: 'Yes' }).click();
  await closeWindow(page);
  expect(await stateOfTour(second)).toBe('ended');
});
