import { createHash } from 'node:crypto';
import { expect, test } from 'vitest';
import * as toolkit from '../toolkit.ts';
import { ENTRY_POINTS } from './entryPoints.ts';

const WHAT_TO_DO = `
The names by which hosts call the editor, or which other programs take from the toolkit, are no longer the same. Nothing tells these
programs that one was renamed or removed, or takes something else: they just stop working.
If you have only added some, put the text that was found here in the place of the one that this test expects.
`;

test('functions that other programs call keep their names and arguments', () => {
  const calls = Object.entries(ENTRY_POINTS).map(([name, { args }]) => `${name}(${args.join()})`);
  const names = [...calls, ...Object.keys(toolkit)].sort();
  const hash = createHash('sha256').update(names.join('\n'));
  expect(`${names.length}: ${hash.digest('hex').slice(0, 16)}`, WHAT_TO_DO).toBe('412: 6729e57c179f0108');
});
