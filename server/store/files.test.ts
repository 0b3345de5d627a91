import { setTimeout } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { fewAtATime } from './files.ts';

test('of thousands of things only a few are worked on at once, and the results stand in their order', async () => {
  const things = Array.from({ length: 1000 }, (_, at) => at);
  let underWay = 0;
  let most = 0;
  const results = await fewAtATime(things, async (thing) => {
    underWay += 1;
    most = Math.max(most, underWay);
    if (thing % 100 === 0) await setTimeout(1);
    underWay -= 1;
    return thing;
  });
  expect(results).toEqual(things);
  expect(most).toBeLessThan(50);
});
