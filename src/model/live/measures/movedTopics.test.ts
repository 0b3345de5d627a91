/*
 * Plays seeded random turns on a styled map and checks after each one that values updated piece by
 * piece equal those worked out in full. Branch areas are compared with a union of boxes built
 * here, and relationship lines with those of a second routing in which all items count as changed.
 */
import { expect, test } from 'vitest';
import { SeededRandom } from '../../../history/testing/draw.ts';
import { styledMap } from '../../../history/testing/maps.ts';
import { openWithHistory } from '../../../history/testing/openWithHistory.ts';
import { letTimePass, playRandomly, takeTurn } from '../../../history/testing/randomGame.ts';
import { routeRelationships } from '../relationships/routeRelationships.ts';
import { branchWithCallouts } from '../walks.ts';
import { boxWithImage } from './boxWithImage.ts';

test.each([0, 1, 2])(
  'updating only what has moved gives the same areas and lines as updating everything: seed %i',
  (seed) =>
    playRandomly({
      seed,
      turns: 60,
      async play(turns) {
        const opened = openWithHistory(styledMap(seed));
        const { map } = opened;
        for (const turn of turns) {
          takeTurn(opened, turn, new SeededRandom(turn.seed));
          await letTimePass(opened, 100);
          for (const topic of map.topics) {
            const around = boxWithImage(topic);
            for (const below of branchWithCallouts(topic)) around.include(boxWithImage(below));
            expect(topic.box.branchArea(boxWithImage)).toEqual(around);
          }
          routeRelationships(map);
          // Runs once after each routing, so it reads the curves anew; their points become a
          // string at once, which later routing can't alter.
          const lines = () =>
            map.relationships.map(({ route, bezier }) => [route, String(bezier.get4Points())]);
          const before = lines();
          for (const item of map.allMapItems) map.changedSinceRouting.add(item);
          routeRelationships(map);
          expect(lines()).toEqual(before);
        }
      },
    }),
);
