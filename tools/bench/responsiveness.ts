/** How fast the running page reacts: from an event of the mouse or the keyboard until the frame that shows it is painted. */

import type { Browser, Page } from 'playwright-core';
import type { EntryPointName } from '../../src/shell/entryPoints/entryPoints.ts';
import { withProduct } from './product.ts';

/** Events of each kind. They take two seconds, since the first frames are slow while the browser still compiles the code. */
const RUNS = 121;

/** For changes that start an animation: their number, and the milliseconds until it is over and the next one is made. */
const LONG_RUNS = 9;
const ANIMATION_MS = 800;

/** Steps of the zoom buttons until the window shows a tenth of the area. */
const TO_A_TENTH = Math.log(Math.sqrt(10)) / Math.log(1.1);

/** Runs in the page before its own scripts: notes how long each frame takes, with the painting. */
function watchFrames(): void {
  const request = window.requestAnimationFrame.bind(window);
  const bench = { spent: 0, request };
  Object.assign(window, { bench });
  window.requestAnimationFrame = (work) =>
    request((now) => {
      const start = performance.now();
      work(now);
      // A canvas only notes what it has to draw. Reading a pixel makes it paint.
      document.querySelector<HTMLCanvasElement>('#myCanvas')?.getContext('2d')?.getImageData(0, 0, 1, 1);
      bench.spent += performance.now() - start;
    });
}

/** A gesture that is measured. */
interface Gesture {
  /** What is done in each frame. */
  readonly kind: 'drag' | 'wheel' | 'type';
  readonly runs: number;
  readonly x: number;
  readonly y: number;
}

/** Runs in the page. The time of each event together with that of the frame after it. */
async function timesOfGesture({ kind, runs, x, y }: Gesture): Promise<number[]> {
  const bench: { spent: number; request: typeof requestAnimationFrame } = Reflect.get(window, 'bench');
  const call = (name: EntryPointName, ...values: unknown[]) =>
    Reflect.get(window, `orvella_backend_${name}`)(...values);
  const canvas = document.querySelector('#myCanvas');
  const nextFrame = () => new Promise(bench.request);
  const point = (type: string, dx: number, dy: number, buttons: number) => {
    const place = { clientX: x + dx, clientY: y + dy, bubbles: true, cancelable: true };
    canvas?.dispatchEvent(
      new PointerEvent(type, { ...place, pointerId: 7, isPrimary: true, pointerType: 'mouse', buttons }),
    );
  };
  const steps = {
    drag: (run: number) => point('pointermove', 9 * (run % 20), 6 * (run % 20), 1),
    wheel: () =>
      canvas?.dispatchEvent(new WheelEvent('wheel', { clientX: x, clientY: y, deltaY: -4, bubbles: true })),
    type: (run: number) => {
      if (run === 0) call('addTopic');
      else call('changeText', 'a new topic'.slice(0, run % 8));
    },
  };
  if (kind === 'type') call('function', 'selectCentralTopic', 'false');
  if (kind === 'drag') {
    point('pointerdown', 0, 0, 1);
    // Far enough to count as a drag, and not as a click by a shaky hand.
    for (let i = 1; i < 8; i++) {
      point('pointermove', 3 * i, 2 * i, 1);
      await nextFrame();
    }
  }
  const times: number[] = [];
  for (let run = 0; run < runs; run++) {
    await nextFrame();
    bench.spent = 0;
    const start = performance.now();
    steps[kind](run);
    const handling = performance.now() - start;
    await nextFrame();
    times.push(handling + bench.spent);
  }
  if (kind === 'drag') {
    // Rests before the end, so that the topic isn't thrown.
    await new Promise((resolve) => setTimeout(resolve, 120));
    point('pointerup', 9 * ((runs - 1) % 20), 6 * ((runs - 1) % 20), 0);
  }
  return times;
}

interface Changes {
  readonly runs: number;
  /** Milliseconds until the next one. */
  readonly time: number;
}

/** Runs in the page. The times of new topics until the first frame is there, and that of the slowest frame after each. */
async function timesOfTopics({ runs, time }: Changes): Promise<number[][]> {
  const bench: { spent: number; request: typeof requestAnimationFrame } = Reflect.get(window, 'bench');
  const call = (name: EntryPointName, ...values: unknown[]) =>
    Reflect.get(window, `orvella_backend_${name}`)(...values);
  const nextFrame = () => new Promise(bench.request);
  const [first, slowest]: [number[], number[]] = [[], []];
  const slowestFrame = async () => {
    const end = performance.now() + time;
    let most = 0;
    while (performance.now() < end) {
      bench.spent = 0;
      await nextFrame();
      most = Math.max(most, bench.spent);
    }
    return most;
  };
  for (let run = 0; run < runs; run++) {
    call('function', 'selectCentralTopic', 'false');
    await slowestFrame();
    bench.spent = 0;
    const start = performance.now();
    call('addTopic');
    const handling = performance.now() - start;
    await nextFrame();
    first.push(handling + bench.spent);
    slowest.push(await slowestFrame());
    call('undo');
  }
  return [first, slowest];
}

async function mediansOfNewTopics(page: Page): Promise<number[]> {
  const times = await page.evaluate(timesOfTopics, { runs: LONG_RUNS, time: ANIMATION_MS });
  return times.map((each) => each.toSorted((a, b) => a - b)[LONG_RUNS >> 1] ?? Number.NaN);
}

async function medianOf(page: Page, kind: Gesture['kind'], x = 0, y = 0): Promise<number> {
  const times = await page.evaluate(timesOfGesture, { kind, runs: RUNS, x, y });
  return times.toSorted((a, b) => a - b)[RUNS >> 1] ?? Number.NaN;
}

interface Place {
  readonly x: number;
  readonly y: number;
}

/** Runs in the page: the places nearest to the middle of the window with a topic without subtopics, and with nothing. */
function findPlaces(): { topic: Place; free: Place } {
  const call = (name: EntryPointName, ...values: unknown[]) =>
    Reflect.get(window, `orvella_backend_${name}`)(...values);
  const { topics }: { topics: { guid: string; refId?: string }[] } = call('coreSaveMapJSON');
  const parents = new Set(topics.map(({ refId }) => refId));
  const leaves = new Set(topics.map(({ guid }) => guid).filter((id) => !parents.has(id)));
  const isAt = (x: number, y: number, wanted: (hit: { id: string; itemType: number }) => boolean) =>
    wanted(call('function', 'hitTest', `${Math.round(x)},${Math.round(y)}`));
  const nearest = (wanted: (hit: { id: string; itemType: number }) => boolean): Place => {
    for (let step = 0; step < 7000; step++) {
      const [x, y] = [720 + 0.1 * step * Math.cos(step), 450 + 0.1 * step * Math.sin(step)];
      if (isAt(x, y, wanted)) return { x: Math.round(x), y: Math.round(y) };
    }
    throw new Error('Nothing to take hold of');
  };
  return { topic: nearest(({ id }) => leaves.has(id)), free: nearest(({ itemType }) => itemType === 0) };
}

const GESTURES = ['pan', 'zoom', 'drag', 'type', 'new topic', 'then'] as const;

async function measureView(page: Page): Promise<number[]> {
  const call = (name: EntryPointName) =>
    page.evaluate((entry) => void Reflect.get(window, entry)(), `orvella_backend_${name}`);
  const { free } = await page.evaluate(findPlaces);
  const pan = await medianOf(page, 'drag', free.x, free.y);
  const zoom = await medianOf(page, 'wheel', 720, 450);
  const { topic } = await page.evaluate(findPlaces);
  const drag = await medianOf(page, 'drag', topic.x, topic.y);
  await call('undo');
  await page.waitForTimeout(400);
  const type = await medianOf(page, 'type');
  return [pan, zoom, drag, type, ...(await mediansOfNewTopics(page))];
}

/** Milliseconds by size of the map, for each gesture with the whole map in view, then with a tenth of it. */
export const measureResponsiveness = (
  browser: Browser,
  sizes: readonly number[],
): Promise<Map<number, number[]>> =>
  withProduct(browser, async ({ store, open }) => {
    const results = new Map<number, number[]>();
    for (const size of sizes) {
      const page = await open(await store(size), async (each) => {
        await each.addInitScript(watchFrames);
      });
      const view = async (zoomSteps: number) => {
        await page.evaluate((steps) => {
          if (steps === 0) Reflect.get(window, 'orvella_backend_viewReset')();
          else Reflect.get(window, 'orvella_backend_viewZoom')(steps);
        }, zoomSteps);
        await page.waitForTimeout(1300);
        return measureView(page);
      };
      const whole = await view(0);
      results.set(size, [...whole, ...(await view(TO_A_TENTH))]);
      await page.close();
    }
    return results;
  });

/** The titles of the columns: first for the whole map in view, then for a tenth of it. */
export const RESPONSIVENESS = [...GESTURES, ...GESTURES.map((gesture) => `${gesture} `)];
