import { expect, it } from 'vitest';
import { baselineIn } from './baseline.ts';

it('puts letters at the same height in all browsers', () => {
  // What each browser measures for Arial at 15 pixels.
  const measured = { Chrome: [11.64, 14, 3], Firefox: [11.64, 14, 4], Safari: [14, 14, 3] } as const;
  for (const [top, fontBoundingBoxAscent, fontBoundingBoxDescent] of Object.values(measured)) {
    const line = baselineIn(15, top, { fontBoundingBoxAscent, fontBoundingBoxDescent });
    expect(Math.abs(line - 11.64)).toBeLessThan(1);
  }
});
