import { beforeEach, expect, test, vi } from 'vitest';
import { LongWork, type Piecemeal } from './piecemeal.ts';
import { useSlowClock } from './testing/slowClock.ts';

const done: string[] = [];
const work = new LongWork(() => done.push('over'));
const pieces = function* (name: string, count = 3, meanwhile = () => {}): Piecemeal {
  for (let piece = 1; piece <= count; piece++) {
    done.push(`${name}${piece}`);
    meanwhile();
    yield;
  }
};
const allPieces = () => vi.waitFor(() => expect(work.isUnderWay).toBe(false));

useSlowClock();
beforeEach(() => {
  done.length = 0;
});

test('long work goes on by itself, a piece at a time, unless somebody needs it', async () => {
  work.start(pieces('a'));
  expect(done).toEqual(['a1']);
  await allPieces();
  expect(done).toEqual(['a1', 'a2', 'a3', 'over']);
  work.start(pieces('b'));
  work.finish();
  expect(done.slice(4)).toEqual(['b1', 'b2', 'b3', 'over']);
  await new Promise((resolve) => setTimeout(resolve, 20));
  expect(done).toHaveLength(8);
});

test('a second work waits for the first, and one that the first begins is a part of it', async () => {
  work.start(pieces('a', 2));
  work.start(pieces('b', 2));
  expect(done).toEqual(['a1', 'a2', 'over', 'b1']);
  await allPieces();
  expect(done.slice(4)).toEqual(['b2', 'over']);
  done.length = 0;
  work.start(
    pieces('c', 2, () => {
      work.finish();
      work.start(pieces('d', 2));
    }),
  );
  await allPieces();
  expect(done).toEqual(['c1', 'd1', 'd2', 'c2', 'd1', 'd2', 'over']);
});

test('an error reaches whoever began the work, and later the page, but not whoever needs what was worked on', () => {
  const tell = vi.fn();
  vi.stubGlobal('reportError', tell);
  const fault = new Error('Failed');
  const failAt = (piece: string) =>
    pieces('a', 3, () => {
      if (done.at(-1) === piece) throw fault;
    });
  expect(() => work.start(failAt('a1'))).toThrow(fault);
  work.start(failAt('a2'));
  work.finish();
  expect(tell).toHaveBeenCalledExactlyOnceWith(fault);
  expect(done).toEqual(['a1', 'over', 'a1', 'a2', 'over']);
  const port = { onmessage: () => {}, postMessage: () => {}, close: vi.fn() };
  vi.stubGlobal(
    'MessageChannel',
    class {
      port1 = port;
      port2 = port;
    },
  );
  work.start(failAt('a2'));
  expect(() => port.onmessage()).toThrow(fault);
  expect(port.close).toHaveBeenCalledOnce();
  work.start(pieces('b', 1));
  work.finish();
  expect(done.at(-1)).toBe('over');
});
