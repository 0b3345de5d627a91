import { expect, test } from 'vitest';
import { closeTruncated } from './cutMap.ts';

const WHOLE = '{"name":"a \\"}]\\\\","topics":[{"id":1,"in":[{"x":1},{"x":2}]},{"id":2}],"typ":"t"}';

test('a record that was cut anywhere keeps all items that are whole', () => {
  expect(closeTruncated(WHOLE)).toBe(WHOLE);
  const found = new Set<string>();
  // Before that there is nothing to close.
  for (let end = 1; end < WHOLE.length; end++) {
    const closed = closeTruncated(`${WHOLE.slice(0, end)}\0\0`);
    const { topics } = JSON.parse(closed);
    found.add(JSON.stringify(topics));
  }
  const first = { id: 1, in: [{ x: 1 }, { x: 2 }] };
  const lists = [undefined, [], [first], [first, { id: 2 }]];
  expect([...found]).toEqual(lists.map((list) => JSON.stringify(list)));
});
