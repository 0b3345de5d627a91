import { expect, test, vi } from 'vitest';
import { SharedDocument } from './sharedDocument.ts';

test('thousands of values go out as one when the page has shown them, or before anything else is heard or said', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  const [ada, ben, eve] = [new SharedDocument(), new SharedDocument(), new SharedDocument()];
  const told: string[] = [];
  ada.onWritten((update) => {
    told.push('update');
    eve.take(update);
  });
  ada.onArrival(() => told.push('news'));
  const write = (text: string) => {
    ada.write(new Map(Array.from({ length: 5000 }, (_, number) => [`key ${number}`, text])));
    expect(told.splice(0)).toEqual([]);
  };
  for (const text of ['first', 'second']) {
    write(text);
    await vi.waitFor(() => expect(told.splice(0)).toEqual(['update']), 10_000);
    expect(eve.since()).toEqual(ada.since());
  }

  write('third');
  ben.write(new Map([['other', 'by Ben']]));
  ada.take(ben.since());
  expect(told.splice(0)).toEqual(['update', 'news']);

  write('fourth');
  // The first of them are written now.
  vi.runAllTimers();
  ada.write(new Map([['key 7', 'last']]));
  expect(told).toEqual(['update', 'update']);
  ben.take(ada.since(ben.state));
  expect(new Map(ben.values)).toEqual(new Map(ada.values));
  expect(new Map(ben.values).get('key 7')).toBe('last');
  vi.useRealTimers();
});
