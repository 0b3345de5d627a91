import { expect, test } from 'vitest';
import { shortName } from './saveAs.ts';

test.each([
  ['a short name', 'Plans 2.0.txt', 'Plans 2.0.txt'],
  ['a long text', `${'plan '.repeat(99)} (editable).html`, `${'plan '.repeat(40).trim()} (editable).html`],
  ['letters of several bytes', `${'計'.repeat(126)}.png`, `${'計'.repeat(66)}.png`],
])('a file gets a name that file systems take, with its ending: %s', (_, name, short) => {
  expect(shortName(name)).toBe(short);
});
