import { test } from 'vitest';
import { COMMANDS } from './testing/commands.ts';
import { styledMap } from './testing/maps.ts';
import { playRandomly } from './testing/randomCommands.ts';

/** To look for rare faults, play more games: GAMES=1000-1300 */
const [first = 0, last = 8] = (process.env.GAMES ?? '').split('-').filter(Boolean).map(Number);
const seeds = Array.from({ length: last - first }, (_, game) => first + game);

test.each(seeds)('any sequence of edits can be undone and redone: seed %i', { timeout: 60_000 }, (seed) =>
  playRandomly({ map: styledMap(seed % 28), commands: COMMANDS, seed, steps: 120 }),
);
