import { expect, test } from 'vitest';
import { selectOnly } from '../selection.ts';
import { openTestMap } from '../testing/openTestMap.ts';
import { changeLink } from './notesAndLinks.ts';

test('links get a web address unless they have another', () => {
  const { map, topic } = openTestMap('C');
  selectOnly(map, topic('C'));
  const { link } = topic('C');
  for (const [typed, stored] of [
    ['example.org', 'http://example.org'],
    ['HTTPS://example.org', 'HTTPS://example.org'],
    ['mailto:ada@example.org', 'mailto:ada@example.org'],
    ['javascript:alert(1)', 'http://javascript:alert(1)'],
    ['', ''],
  ] as const) {
    changeLink(map, typed);
    expect([link.getValue(), link.isAutomatic()]).toEqual([stored, typed === '']);
  }
});
