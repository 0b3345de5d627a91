import { inflateSync } from 'node:zlib';
import { toBase64 } from 'lib0/buffer';
import { afterEach, expect, test, vi } from 'vitest';
import { answer, PACKED, piece, question, readMessage, update } from '../../../sharing/transport/messages.ts';
import { SharedDocument } from '../../../sharing/transport/sharedDocument.ts';
import { ServiceClient } from '../service/client.ts';
import type { Browser } from './browser.ts';
import { RoomExchange } from './roomExchange.ts';
import { SharingState } from './sharingState.ts';
import { UnsentChanges } from './unsentChanges.ts';

let sharingState: SharingState;
afterEach(() => {
  sharingState.handle('leave');
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

/** A page with an open connection and one change that the room has not confirmed. */
function openExchange(fetch: typeof globalThis.fetch = () => Promise.reject(new TypeError())) {
  const said: (string | undefined)[] = [];
  const connections: WebSocket[] = [];
  class FakeWebSocket {
    static readonly OPEN = 1;
    readonly readyState = 1;
    constructor() {
      connections.push(this as unknown as WebSocket);
    }
    send(bytes: Uint8Array) {
      const [first] = new Uint8Array(bytes);
      said.push(
        first === PACKED ? `packed ${readMessage(inflateSync(bytes))?.kind}` : readMessage(bytes)?.kind,
      );
    }
    close() {}
  }
  const events = new EventTarget();
  const browser = { address: 'http://maps.test/', WebSocket: FakeWebSocket, events } as unknown as Browser;
  const room = new SharedDocument();
  const document = new SharedDocument();
  const unsentChanges = new UnsentChanges(browser, 'map', 'page');
  sharingState = new SharingState(() => exchange.applyPolicy());
  const exchange = new RoomExchange({
    sharingState,
    browser,
    service: new ServiceClient(fetch),
    room: { mapKey: 'map', room: 'room', page: 'page' },
    document,
    unsentChanges,
    onAsk: () => () => {},
    onPeople: () => {},
    onClock: () => {},
    onNews: () => {},
  });
  sharingState.handle('enter');
  const open = () => connections.at(-1)?.onopen?.(new Event('open'));
  open();
  unsentChanges.note(new Map([['key', 'text']]));
  const hear = (bytes: Uint8Array) => connections.at(-1)?.onmessage?.({ data: bytes } as MessageEvent);
  return {
    document,
    exchange,
    events,
    connections,
    leftBehind: unsentChanges,
    open,
    said,
    ask: () => hear(question(room.doc)),
    answer: () => hear(answer(room.doc, document.state)),
    hear,
  };
}

test('changes that the room asks for before its answer count as received only after another question', async () => {
  const { exchange, leftBehind, said, ...room } = openExchange();
  const caughtUp = vi.fn();
  void exchange.catchUp().then(caughtUp);
  room.ask();
  room.answer();
  await expect.poll(() => said).toEqual(['question', 'answer', 'question']);
  expect([caughtUp.mock.calls, leftBehind.all.size]).toEqual([[], 1]);
  room.answer();
  await expect.poll(() => caughtUp).toHaveBeenCalledWith(true);
  expect(leftBehind.all.size).toBe(0);
});

test('the browser keeps changes until the room has them on its disk', async () => {
  const { exchange, leftBehind, ...room } = openExchange();
  for (const [disk, kept] of [
    ['lack', 1],
    ['keep', 0],
  ] as const) {
    sharingState.handle(disk);
    const isCaughtUp = exchange.catchUp();
    room.answer();
    expect([await isCaughtUp, leftBehind.all.size]).toEqual([true, kept]);
  }
});

test('a new connection is opened at once when the network is back', () => {
  const { events, connections } = openExchange();
  events.dispatchEvent(new Event('offline'));
  expect(connections).toHaveLength(1);
  events.dispatchEvent(new Event('online'));
  expect(connections).toHaveLength(2);
});

test('long messages go packed, and what is said meanwhile waits for them', async () => {
  const { document, exchange, said } = openExchange();
  document.write(new Map([['key', 'long '.repeat(100_000)]]));
  document.write(new Map([['key', 'short']]));
  void exchange.catchUp();
  await expect.poll(() => said).toEqual(['packed update', 'update', 'question']);
  document.write(new Map([['key', 'later']]));
  expect(said.at(-1)).toBe('update');
});

test('a few words are on their way as soon as they are written, but not as much as waits in a slow connection', () => {
  const { exchange, leftBehind } = openExchange();
  expect(exchange.hasSentAll).toBe(true);
  for (const key of ['one', 'two']) leftBehind.note(new Map([[key, 'ü'.repeat(4000)]]));
  expect(exchange.hasSentAll).toBe(false);
});

test('without the means to pack them, long messages go as they are', async () => {
  vi.stubGlobal('CompressionStream', undefined);
  const { document, exchange, said } = openExchange();
  document.write(new Map([['key', 'long '.repeat(100_000)]]));
  void exchange.catchUp();
  await expect.poll(() => said).toEqual(['update', 'question']);
});

test('a connection is given up when nobody answers, however much is typed here or by others, and not while something moves', async () => {
  vi.useFakeTimers();
  const { answer, exchange, hear, open } = openExchange();
  const whenGivenUp = async (heard?: Uint8Array) => {
    let seconds = 0;
    for (; sharingState.policy.sending === 'bySocket'; seconds++) {
      void exchange.catchUp();
      if (heard && seconds < 60) hear(heard);
      await vi.advanceTimersByTimeAsync(1000);
    }
    const { problem } = sharingState.policy;
    // The page has opened a new connection by then.
    await vi.advanceTimersByTimeAsync(1000);
    open();
    answer();
    return { seconds, told: problem };
  };
  expect(await whenGivenUp()).toEqual({ seconds: 8, told: true });
  // If only answers are late, the page doesn't show a missing connection.
  expect(await whenGivenUp(update(new SharedDocument().since()))).toEqual({ seconds: 8, told: false });
  expect(await whenGivenUp(piece(Uint8Array.of(1), false))).toEqual({ seconds: 67, told: true });
  // A question that the last connection left open is no reason to give up the next one.
  void exchange.catchUp();
  for (const happening of ['break', 'open'] as const) sharingState.handle(happening);
  await vi.advanceTimersByTimeAsync(7500);
  expect(sharingState.policy.sending).toBe('bySocket');
});

test('a connection that neither opens nor breaks is given up, and people know that they are alone', async () => {
  vi.useFakeTimers();
  const { connections } = openExchange();
  for (const happening of ['leave', 'stay'] as const) sharingState.handle(happening);
  expect([sharingState.policy.problem, connections.length]).toEqual([false, 2]);
  await vi.advanceTimersByTimeAsync(16_000);
  expect([sharingState.policy.problem, connections.length]).toEqual([true, 3]);
});

test('HTTP calls in place of the connection run one at a time', async () => {
  const calls: ((reply: Response) => void)[] = [];
  const { exchange } = openExchange(() => new Promise((resolve) => calls.push(resolve)));
  sharingState.handle('break');
  const caughtUp = [1, 2, 3].map(() => exchange.catchUp());
  const reply = async (count: number) => {
    await expect.poll(() => calls).toHaveLength(count);
    calls.at(-1)?.(Response.json({ error: 0, messages: [] }));
  };
  await reply(1);
  expect(await Promise.all(caughtUp)).toEqual([true, true, true]);
  const first = exchange.catchUp();
  await expect.poll(() => calls).toHaveLength(2);
  const later = [1, 2, 3].map(() => exchange.catchUp());
  await reply(2);
  expect(await first).toBe(true);
  await reply(3);
  expect(await Promise.all(later)).toEqual([true, true, true]);
  expect(calls).toHaveLength(3);
  const damaged = exchange.catchUp();
  await expect.poll(() => calls).toHaveLength(4);
  calls.at(-1)?.(Response.json({ error: 0, messages: [toBase64(update(Uint8Array.of(1)))] }));
  await expect(damaged).rejects.toThrow();
  const next = exchange.catchUp();
  await reply(5);
  expect(await next).toBe(true);
});
