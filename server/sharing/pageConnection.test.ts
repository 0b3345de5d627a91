/*
 * Drives a `PageConnection` through a fake WebSocket and a fake wire, without any network. The
 * tests bring bytes in with `come` or straight over the wire, decide with `take` when the service
 * has finished a message, and read the results from `heard`, `sent` and `state`. Connections share
 * a byte count and a queue for unpacking, so each one has to be ended after its test.
 */
import { EventEmitter } from 'node:events';
import type { Socket } from 'node:net';
import { deflateSync } from 'node:zlib';
import { afterEach, expect, test, vi } from 'vitest';
import type { WebSocket } from 'ws';
import { clock, news, piece, readMessage } from '../../src/sharing/transport/messages.ts';
import { PageConnection } from './pageConnection.ts';

const ended: (() => void)[] = [];
afterEach(() => {
  for (const end of ended.splice(0)) end();
  vi.useRealTimers();
});

/** A connection whose service handles a message only when the test calls `take`. */
function openConnection() {
  const state = { isPaused: false, isEnded: false };
  const sent: Uint8Array[] = [];
  // Emits the close event once only, so a connection that a test has already ended can be ended
  // again in `afterEach`.
  const end = () => {
    if (!state.isEnded) socket.emit('close', 1006);
    state.isEnded = true;
  };
  const socket = Object.assign(new EventEmitter(), {
    send: (bytes: Uint8Array) => sent.push(bytes),
    pause: () => Object.assign(socket, { isPaused: true }),
    resume: () => Object.assign(socket, { isPaused: false }),
    isPaused: false,
    ping: () => {},
    terminate: end,
  });
  ended.push(end);
  const wire = new EventEmitter();
  const heard: string[] = [];
  // Does nothing until `hear` is called, and then resolves the promise of the latest message.
  let take = () => {};
  const connection = new PageConnection({
    socket: socket as unknown as WebSocket,
    wire: wire as Socket,
    pieces: 'packed',
    hear: (bytes) => {
      const message = bytes && readMessage(bytes);
      heard.push(message?.kind === 'news' ? message.text.slice(0, 5) : 'nothing');
      return new Promise((resolve) => {
        take = resolve;
      });
    },
    leave: () => heard.push('left'),
  });
  // The wire comes first, as in a real connection: its bytes are counted before the message made
  // of them is handled.
  const come = (bytes: Uint8Array) => {
    wire.emit('data', bytes);
    socket.emit('message', Buffer.from(bytes), true);
  };
  return { connection, socket, state, sent, heard, come, take: () => take(), wire };
}

test('one message of a page is handled at a time; nothing more is read meanwhile, and the page leaves after the last one', async () => {
  const { come, heard, socket, state, take } = openConnection();
  const long = deflateSync(news(`long ${'x'.repeat(100_000)}`));
  come(piece(long.subarray(0, 50), false));
  expect(socket.isPaused).toBe(false);
  // Only the last piece completes a message, so the socket pauses here and not at the first piece.
  come(piece(long.subarray(50), true));
  // Stands for a message that was already read when the socket paused. It has to wait, but isn't
  // lost, even though the connection ends before its turn.
  come(news('short'));
  expect(socket.isPaused).toBe(true);
  await expect.poll(() => heard).toEqual(['long ']);
  socket.terminate();
  expect(state.isEnded).toBe(true);
  take();
  await expect.poll(() => heard).toEqual(['long ', 'short']);
  take();
  await expect.poll(() => heard).toEqual(['long ', 'short', 'left']);
  expect(socket.isPaused).toBe(false);
});

test('unfinished messages are dropped with their connection, and all connections together have a limit', () => {
  // Only the length is looked at, so no real memory is needed.
  const bring = ({ wire }: ReturnType<typeof openConnection>, megabytes: number) =>
    wire.emit('data', { length: megabytes * 1024 * 1024 });
  const [large, small, later] = [openConnection(), openConnection(), openConnection()];
  // Together 260 MB, which is over the limit of 256, so the connection with the most bytes has to
  // go.
  bring(large, 200);
  bring(small, 50);
  bring(later, 10);
  const areEnded = () => [large, small, later].map(({ state }) => state.isEnded);
  expect(areEnded()).toEqual([true, false, false]);
  small.socket.terminate();
  // 10 and 200 make 210 MB, which fits. If the 50 MB of `small` still counted, it would be 260 and
  // `later` would end.
  bring(later, 200);
  expect(areEnded()).toEqual([true, true, false]);
});

test('a dead connection ends when the second ping is due, also while a long message is on its way; a slow or busy one stays', async () => {
  vi.useFakeTimers();
  const [dead, slow, busy] = [openConnection(), openConnection(), openConnection()];
  for (const { connection } of [dead, slow, busy]) connection.send(news('x'.repeat(1_000_000)));
  busy.come(deflateSync(news('takes long')));
  for (let seconds = 0; seconds < 60; seconds += 5) {
    slow.wire.emit('data', { length: 1 });
    await vi.advanceTimersByTimeAsync(5000);
    // The first ping goes out after 10 seconds and the second is due after 20. The round that
    // starts at 15 ends there, so `dead` is closed from then on.
    expect(dead.state.isEnded).toBe(seconds >= 15);
  }
  expect([slow.state.isEnded, busy.state.isEnded]).toEqual([false, false]);
  // The service has sent signs of life meanwhile, without which a page would give up.
  expect(busy.sent.filter((bytes) => readMessage(bytes)?.kind === 'ready').length).toBeGreaterThan(20);
  vi.useRealTimers();
  await expect.poll(() => busy.heard).toEqual(['takes']);
  // Packed messages of all connections pass through one queue, so this one must be finished or it
  // would hold up later ones.
  busy.take();
});

test('the time is sent at once, and does not wait behind a long message', () => {
  const { connection, sent } = openConnection();
  for (const message of [news('x'.repeat(1_000_000)), news('short'), clock(1)]) connection.send(message);
  // Looked at without waiting: both news are still in the outbox, while the clock has gone
  // straight to the socket.
  expect(sent.map((bytes) => readMessage(bytes)?.kind)).toEqual(['ready', 'clock']);
});
