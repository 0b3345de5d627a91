import { expect, test } from 'vitest';
import { EXPORTED, IMPORTED } from './formatTable.ts';

test.each(IMPORTED)('$name is in the export menu if the editor can write it', async ({ type, load }) => {
  expect(EXPORTED.some((format) => format.type === type)).toBe('write' in (await load()));
});
