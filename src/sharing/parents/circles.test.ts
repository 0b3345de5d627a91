import { expect, test } from 'vitest';
import { Guid } from '../../foundation/guid.ts';
import { closingCircles } from './circles.ts';

/** `hangs` tells what each item hangs on. Names in capitals are lines, which are not passed to `closingCircles`. */
function refused(hangs: Readonly<Record<string, string>>): string[] {
  const ids = new Map(Object.keys(hangs).map((name) => [name, Guid.create()]));
  const above = new Map(
    Object.entries(hangs).map(([name, parents]) => [
      ids.get(name),
      Array.from(parents, (parent) => ids.get(parent) ?? Guid.empty),
    ]),
  );
  const topics = [...ids].filter(([name]) => name === name.toLowerCase());
  const closing = closingCircles(
    topics.map(([, id]) => id),
    (id) => above.get(id) ?? [],
  );
  return topics.flatMap(([name, id]) => (closing.has(id) ? name : []));
}

test.each([
  ['a tree', { a: '', b: 'a', c: 'b', d: 'a' }, []],
  ['two on each other, with one below', { a: 'b', b: 'a', c: 'a' }, ['b']],
  ['one on itself', { a: 'a', b: 'a' }, ['a']],
  ['two circles', { a: 'b', c: 'd', b: 'a', d: 'c' }, ['b', 'd']],
  ['callouts of lines between each other', { a: 'L', b: 'M', L: 'bc', M: 'ca', c: '' }, ['b']],
  ['a line whose ends lead to the same topic', { a: '', b: 'a', c: 'a', d: 'L', L: 'bc' }, []],
])('%s: the last one that closes a circle hangs nowhere', (_, hangs, expected) => {
  expect(refused(hangs)).toEqual(expected);
});

test('a circle of thousands of topics is passed a few times, not thousands of times', () => {
  const ids = Array.from({ length: 3000 }, () => Guid.create());
  const places = new Map(ids.map((id, index) => [id, index]));
  let asked = 0;
  const above = (id: Guid) => {
    asked++;
    return [ids.at((places.get(id) ?? 0) - 1) ?? id];
  };
  expect([...closingCircles(ids, above)]).toEqual([ids.at(-1)]);
  expect(asked).toBeLessThan(10 * ids.length);
});
