import { expect, test, vi } from 'vitest';
import { SharedDocument } from './sharedDocument.ts';

test('thousands of values go out when the page has shown them, or before anything else is heard or said', () => {
  vi.useFakeTimers();
  const [ada, ben] = [new SharedDocument(), new SharedDocument()];
  const told: string[] = [];
  ada.onWritten(() => told.push('update'));
  ada.onArrival(() => told.push('news'));
  const write = (text: string) => {
    ada.write(new Map(Array.from({ length: 5000 }, (_, number) => [`key ${number}`, text])));
    expect(told.splice(0)).toEqual([]);
  };
  write('first');
  vi.runAllTimers();
  expect(told.splice(0)).toEqual(['update']);

  write('second');
  ben.write(new Map([['other', 'by Ben']]));
  ada.take(ben.since());
  expect(told.splice(0)).toEqual(['update', 'news']);

  write('third');
  ada.write(new Map([['key 7', 'last']]));
  expect(told).toEqual(['update']);
  ben.take(ada.since(ben.state));
  expect(new Map(ben.values)).toEqual(new Map(ada.values));
  expect(new Map(ben.values).get('key 7')).toBe('last');
  vi.useRealTimers();
});
