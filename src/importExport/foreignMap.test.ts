import { expect, test } from 'vitest';
import { openTestMap } from '../model/live/testing/openTestMap.ts';
import { fillMap } from './foreignMap.ts';

test('however many relationships a file has, the lines of the map are led around its texts once', () => {
  const changesWith = (count: number) => {
    const { map } = openTestMap();
    let changes = 0;
    map.journal.onChange(() => changes++);
    const [from, to] = [{ text: 'a' }, { text: 'b' }];
    const relationships = Array.from({ length: count }, () => ({ from, to, label: 'joins', formats: {} }));
    fillMap(map, { topics: [from, to], relationships, spreadsFloats: false });
    expect(map.relationships).toHaveLength(count);
    return changes;
  };
  expect(changesWith(9)).toBe(changesWith(1));
});
