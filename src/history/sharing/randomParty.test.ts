/*
 * Plays seeded random games in which guests edit copies of one map while messages are held back,
 * lines break and newcomers join. Each turn goes to one drawn guest, then messages are handed on
 * and something may happen to that guest's line. At the end everything is settled, one more guest
 * joins, and all records must equal the first.
 */
import { expect, test } from 'vitest';
import { Draw } from '../testing/draw.ts';
import { livedInMap, styledMap } from '../testing/maps.ts';
import { letTimePass, playRandomly, takeTurn } from '../testing/randomGame.ts';
import { asStored, openNewMap, Party } from './testing/party.ts';

/** To look for rare faults, play more games: GAMES=1000-1300 */
const [first = 0, last = 5] = (process.env.GAMES ?? '').split('-').filter(Boolean).map(Number);
/**
 * The second number is left out: by default the seeds are 0 to 4.
 */
const seeds = Array.from({ length: last - first }, (_, game) => first + game);

type Values = ReadonlyMap<string, unknown>;

/**
 * Values are compared by identity, and a path that one map lacks reads as undefined.
 */
function differences(one: Values = new Map(), other: Values): string[] {
  const paths = new Set([...one.keys(), ...other.keys()]);
  return [...paths].flatMap((path) => {
    const [a, b] = [one.get(path), other.get(path)];
    return a === b ? [] : [`${path}: ${a} or ${b}`];
  });
}

test.each(seeds)(
  'whoever edits together ends with the same map, whatever the lines do: seed %i',
  { timeout: 120_000 },
  (seed) =>
    playRandomly({
      seed,
      turns: 60,
      async play(turns) {
        // Seeds divisible by 7 take the lived-in map; seed 30 takes styledMap(2).
        const stored = seed % 7 ? styledMap(seed % 28) : livedInMap();
        const author = openNewMap(asStored(stored));
        // Much may have happened to a map before it is stored for the first time.
        const alone = seed % 3 === 0 ? turns.length / 4 : 0;
        for (const turn of turns.slice(0, alone)) takeTurn(author.opened, turn, new Draw(turn.seed));
        const party = new Party(stored, alone > 0 ? author : undefined);
        for (let i = 0; i < 3; i++) party.join();
        for (const turn of turns.slice(alone)) {
          // A draw of its own for each turn keeps its choices independent of how much earlier
          // turns have drawn.
          const draw = new Draw(turn.seed);
          const guest = draw.oneOf(party.guests);
          if (!guest) continue;
          takeTurn(guest.opened, turn, draw);
          if (draw.below(3) === 0) await letTimePass(guest.opened, draw.below(500));
          for (const other of party.guests) party.handOn(other.deliver(draw), other);
          const happening = draw.below(30);
          if (happening === 0 && party.guests.length < 5) party.join();
          if (happening === 1) guest.breakLine();
          if (happening === 2) guest.isDragging = !guest.isDragging;
          if (happening > 24 && !guest.isOnline) party.handOn([guest.comeBack()], guest);
        }
        // The last guest joins only after settling, so its record also shows what a newcomer gets.
        for (const { shared } of party.guests) shared.settle();
        party.settle();
        party.join();
        for (const { opened } of party.guests) await letTimePass(opened, 1000);
        const records = party.guests.map((guest) => guest.record());
        expect(records.slice(1).flatMap((record) => differences(records[0], record))).toEqual([]);
      },
    }),
);
