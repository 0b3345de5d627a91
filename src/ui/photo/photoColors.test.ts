/*
 * Checks `changeColors` on a single pixel, one factor at a time; its opacity of 128 must stay.
 */
import { expect, test } from 'vitest';
import { changeColors } from './photoColors.ts';

const AS_IS = { brightness: 1, contrast: 1, saturation: 1 };

// Without colour, 0.213 × 200 + 0.715 × 100 + 0.072 × 50 = 117.7, stored as 118.
test.each([
  ['nothing', {}, [200, 100, 50, 128]],
  ['half the brightness', { brightness: 0.5 }, [100, 50, 25, 128]],
  ['twice the brightness, which ends at white', { brightness: 2 }, [255, 200, 100, 128]],
  ['no contrast', { contrast: 0 }, [128, 128, 128, 128]],
  ['twice the contrast', { contrast: 2 }, [255, 72, 0, 128]],
  ['no colour', { saturation: 0 }, [118, 118, 118, 128]],
])('%s', (_, change, result) => {
  const pixels = Uint8ClampedArray.of(200, 100, 50, 128);
  changeColors(pixels, { ...AS_IS, ...change });
  expect([...pixels]).toEqual(result);
});
