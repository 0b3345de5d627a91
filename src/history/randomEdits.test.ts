import { expect, test } from 'vitest';
import { gameSeeds, SeededRandom } from './testing/draw.ts';
import { HistoryPoints } from './testing/historyPoints.ts';
import { differences, stateOf } from './testing/mapState.ts';
import { styledMap } from './testing/maps.ts';
import { openShared } from './testing/openWithHistory.ts';
import { letTimePass, playRandomly, takeTurn } from './testing/randomGame.ts';

const seeds = gameSeeds(0, 5);
const timeout = 60_000;

test.each(seeds)('any sequence of edits can be undone and redone: seed %i', { timeout }, (seed) =>
  playRandomly({
    seed,
    turns: 120,
    async play(turns) {
      const points = new HistoryPoints(styledMap(seed % 28));
      for (const turn of turns) await points.play(turn);
    },
  }),
);

test.each(seeds)('two people who edit and undo in turns see the same: seed %i', { timeout }, (seed) =>
  playRandomly({
    seed,
    turns: 40,
    async play(turns) {
      const { mine, theirs } = openShared(styledMap(seed % 28));
      for (const turn of turns) {
        const draw = new SeededRandom(turn.seed);
        takeTurn(draw.below(2) ? mine : theirs, turn, draw);
        for (const opened of [mine, theirs]) await letTimePass(opened, 1000);
        const [here, there] = [mine, theirs].map(({ map }) => stateOf(map, { withOrder: false }));
        if (here && there) expect(differences(here, there, 3)).toEqual([]);
      }
    },
  }),
);
