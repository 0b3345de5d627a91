/**
 * Measures maps that people edit together: how soon a step is on another screen, and how smooth a page stays while nineteen
 * others work on the same map.
 */
import type { Browser, Page } from 'playwright-core';
import { WebSocket } from 'ws';
import type { Guid } from '../../src/foundation/guid.ts';
import { PropertyId } from '../../src/model/properties/edits.ts';
import { update } from '../../src/sharing/transport/messages.ts';
import { SharedDocument } from '../../src/sharing/transport/sharedDocument.ts';
import { textOfKey, textOfValue } from '../../src/sharing/values.ts';
import { SHARING_VERSION } from '../../src/sharing/version.ts';
import { withProduct } from './product.ts';

const STEPS = 15;
const TOPICS = 1000;
const OTHERS = 19;
/** Milliseconds between two changes by each of the others, and for how long they go on. */
const PACE = 1000;
const TIME = 6000;

const median = (times: number[]) => times.toSorted((a, b) => a - b)[Math.floor(times.length / 2)] ?? 0;

export const measureTogether = (browser: Browser): Promise<Record<string, number>> =>
  withProduct(browser, async ({ address, store, open }) => {
    const mapKey = await store(TOPICS);
    const [one, other] = [await open(mapKey), await open(mapKey)];
    const delays: number[] = [];
    for (let step = 0; step < STEPS; step++) delays.push(await delayOfStep(one, other));
    await one.close();
    const frames = await framesAmong(other, address, mapKey);
    await other.close();
    return { 'on the other screen': median(delays), slowest: Math.max(...delays), ...frames };
  });

/** From the moment at which one page has made a topic until another one has drawn it. */
async function delayOfStep(one: Page, other: Page): Promise<number> {
  const drawn = other.evaluate(
    () =>
      new Promise<number>((resolve) => {
        // The page is told of a change right after the frame that shows it.
        const { frontend } = Reflect.get(globalThis, 'orvella');
        const { onBackendEvent } = frontend;
        frontend.onBackendEvent = (name: string, value: unknown) => {
          if (name !== 'doRefresh') return onBackendEvent(name, value);
          frontend.onBackendEvent = onBackendEvent;
          resolve(Date.now());
          return onBackendEvent(name, value);
        };
      }),
  );
  const made = await one.evaluate(() => {
    Reflect.get(globalThis, 'orvella_backend_function')('selectCentralTopic', 'false');
    Reflect.get(globalThis, 'orvella_backend_addTopic')();
    return Date.now();
  });
  return (await drawn) - made;
}

/** Somebody who changes the text of one topic after the other. */
function joinIn(address: string, map: BusyMap, page: string): () => void {
  const document = new SharedDocument();
  const line = `${address.replace('http', 'ws')}/Editor/Share/${map.mapKey}/${map.room}`;
  const socket = new WebSocket(`${line}?version=${SHARING_VERSION}`);
  document.onWritten((written) => socket.send(update(written)));
  let count = 0;
  const timer = setInterval(() => {
    const id = map.topics[Math.floor(Math.random() * map.topics.length)];
    if (!id || socket.readyState !== WebSocket.OPEN) return;
    const aspect = String(PropertyId.property_Change_Topic_Text);
    const value = { time: Date.now(), page, kind: Number(aspect), text: `change ${++count}` };
    document.write(new Map([[textOfKey({ id, aspect }), textOfValue(value)]]));
  }, PACE);
  return () => {
    clearInterval(timer);
    socket.close();
  };
}

/** A map on which many people work. */
interface BusyMap {
  readonly mapKey: string;
  readonly room: string;
  readonly topics: readonly Guid[];
}

/** The time between the frames of a page on which many others are at work. */
async function framesAmong(page: Page, address: string, mapKey: string): Promise<Record<string, number>> {
  const reply = await fetch(
    `${address}/Editor/Load?mapKey=${mapKey}&mapInstanceId=bench&share=true&version=${SHARING_VERSION}`,
  );
  const { topics, _room_ } = (await reply.json()) as { topics: { guid: Guid }[]; _room_: { id: string } };
  const map = { mapKey, room: _room_.id, topics: topics.map(({ guid }) => guid) };
  const leave = Array.from({ length: OTHERS }, (_, number) => joinIn(address, map, `somebody ${number}`));
  const times = await page.evaluate(
    (time) =>
      new Promise<number[]>((resolve) => {
        const frames: number[] = [];
        const start = performance.now();
        const next = (now: number) => {
          frames.push(now);
          if (now - start < time) requestAnimationFrame(next);
          else resolve(frames.slice(1).map((frame, index) => frame - (frames[index] ?? 0)));
        };
        requestAnimationFrame(next);
      }),
    TIME,
  );
  for (const go of leave) go();
  const sorted = times.toSorted((a, b) => a - b);
  return {
    'between frames': median(times),
    'of 20 frames the slowest': sorted[Math.floor(sorted.length * 0.95)] ?? 0,
  };
}
