/*
 * Checks that `fitTopicImage` scales by the smaller ratio: 30 by 90 gives min(3.33, 1.11), so 33.3
 * by 100, printed as 33,100.
 */
import { expect, test } from 'vitest';
import { Size } from '../../../foundation/geometry/point.ts';
import { fitTopicImage } from './topicImageSize.ts';

test('images fill 100 by 100 in their own form, also those without a size', () => {
  const cases = [
    ['400,200', '100,50'],
    ['20,10', '100,50'],
    ['30,90', '33,100'],
    ['0,0', '100,100'],
  ] as const;
  for (const [natural, shown] of cases) expect(String(fitTopicImage(Size.parse(natural)))).toBe(shown);
});
