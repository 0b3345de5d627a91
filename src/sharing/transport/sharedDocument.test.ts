/*
 * Checks that the reported size is a running total over applied updates and own writes.
 */
import { expect, test } from 'vitest';
import { SharedDocument } from './sharedDocument.ts';

test('a shared document tells how much has been written, here and by others', () => {
  const [ada, ben] = [new SharedDocument(), new SharedDocument()];
  const sizes: number[] = [];
  ben.onGrowth((bytes) => sizes.push(bytes));
  ada.onWritten((update) => ben.apply(update));
  ada.write(new Map([['hers', 'x'.repeat(100)]]));
  ben.write(new Map([['his', 'y'.repeat(50)]]));
  const [first = 0, second = 0] = sizes;
  // Updates also carry keys and encoding, so the texts of 100 and 50 characters give only lower
  // bounds.
  expect([sizes.length, first > 100, second - first > 50]).toEqual([2, true, true]);
});
