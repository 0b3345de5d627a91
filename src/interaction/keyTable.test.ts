import { expect, test } from 'vitest';
import type { KeyName } from './input/keyNames.ts';
import { KEY_TABLE, PAGE_KEYS, pageCommandOf, shortcutOf } from './keyTable.ts';

test.each([...KEY_TABLE, ...PAGE_KEYS])('$keys does $does, and no other command takes the keys', (row) => {
  const [key = '', ...others] = row.keys.toLowerCase().split('+').reverse();
  const isHeld = (name: string) => others.includes(name);
  const held = { ctrl: isHeld('ctrl'), shift: isHeld('shift'), space: isHeld('space'), super: false };
  const name = key as KeyName;
  expect(pageCommandOf(name, held) ?? shortcutOf(name, held)?.does).toBe(row.does);
});
