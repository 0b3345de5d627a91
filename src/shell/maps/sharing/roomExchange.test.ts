import { expect, test, vi } from 'vitest';
import { answer, question, readMessage } from '../../../history/sharing/messages.ts';
import { SharedDocument } from '../../../history/sharing/sharedDocument.ts';
import { ServiceClient } from '../service/client.ts';
import type { Browser } from './browser.ts';
import { LeftBehind } from './leftBehind.ts';
import { Life } from './life.ts';
import { RoomExchange } from './roomExchange.ts';

test('what the room has asked for while it was asked itself has arrived only after another question', async () => {
  const said: (string | undefined)[] = [];
  let line: WebSocket | undefined;
  class Line {
    static readonly OPEN = 1;
    readonly readyState = 1;
    constructor() {
      line = this as unknown as WebSocket;
    }
    send(bytes: Uint8Array) {
      said.push(readMessage(bytes)?.kind);
    }
    close() {}
  }
  const browser = { address: 'http://maps.test/', WebSocket: Line, events: new EventTarget() };
  const room = new SharedDocument();
  const document = new SharedDocument();
  const leftBehind = new LeftBehind(browser as unknown as Browser, 'map', 'page');
  const life: Life = new Life(() => exchange.turn());
  const exchange = new RoomExchange({
    life,
    browser: browser as unknown as Browser,
    service: new ServiceClient(() => Promise.reject(new TypeError())),
    room: { mapKey: 'map', room: 'room', page: 'page' },
    document,
    leftBehind,
    onAsk: () => () => {},
    onPeople: () => {},
    onClock: () => {},
    onNews: () => {},
  });
  const hear = (bytes: Uint8Array) => line?.onmessage?.({ data: bytes } as MessageEvent);
  life.meet('enter');
  life.meet('open');
  leftBehind.note(new Map([['key', 'text']]));

  const caughtUp = vi.fn();
  void exchange.catchUp().then(caughtUp);
  hear(question(room.doc));
  hear(answer(room.doc, document.state));
  await expect.poll(() => said).toEqual(['question', 'answer', 'question']);
  expect([caughtUp.mock.calls, leftBehind.unsent.size]).toEqual([[], 1]);
  hear(answer(room.doc, document.state));
  await expect.poll(() => caughtUp).toHaveBeenCalledWith(true);
  expect(leftBehind.unsent.size).toBe(0);
  life.meet('leave');
});
