import { createHash } from 'node:crypto';
import { expect, test } from 'vitest';
import * as tables from '../model/properties/fields.ts';
import { ASPECT } from './values.ts';
import { SHARING_VERSION } from './version.ts';

const WHAT_TO_DO = `
The stored fields, or the kinds of shared values, are no longer those of this version.
Somebody may have the editor open while the service is updated: that page doesn't know the new ones, and would save the map without them.
1. Raise SHARING_VERSION in src/sharing/version.ts by one. Such a page then opens the map anew, with all that was written there.
2. Put the text that was found here in the place of the one that this test expects.
`;

test('whoever changes the stored fields, or the kinds of shared values, raises the version', () => {
  const fields = Object.entries(tables).map(([item, rows]) => [
    item,
    Object.entries(rows).filter(([, { place }]) => place !== 'live'),
  ]);
  const hash = createHash('sha256').update(JSON.stringify([fields, ASPECT]));
  expect(`${SHARING_VERSION}: ${hash.digest('hex').slice(0, 16)}`, WHAT_TO_DO).toBe('6: 8fe7ccb942b96887');
});
