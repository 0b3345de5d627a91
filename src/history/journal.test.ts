import { expect, test } from 'vitest';
import type { MapChange } from '../model/live/mapJournal.ts';
import { SeededRandom } from './testing/draw.ts';
import { differences, type MapState, stateOf } from './testing/mapState.ts';
import { styledMap } from './testing/maps.ts';
import { type MapWithHistory, openShared } from './testing/openWithHistory.ts';
import { letTimePass, playRandomly, takeTurn } from './testing/randomGame.ts';

/** The changes that the journal has noted, in the form in which `seen` tells the differences of two states. */
function told({ created, deleted, parents, hidden, revealed }: MapChange): Record<string, string[]> {
  const idsOf = (items: Iterable<{ id: string }>) => Array.from(items, ({ id }) => id).toSorted();
  return {
    created: idsOf(created),
    deleted: idsOf(deleted),
    parents: idsOf(parents.keys()),
    visible: idsOf([...hidden, ...revealed]),
  };
}

function seen(before: MapState, after: MapState): Record<string, string[]> {
  const itemOf = (key: string) => key.split(' ')[1] ?? '';
  const only = (state: MapState, other: MapState) => {
    const others = new Set([...other.keys()].map(itemOf));
    const items = [...state.keys()].filter((key) => key.endsWith(' callouts')).map(itemOf);
    return items.filter((id) => !others.has(id)).toSorted();
  };
  const changed = (name: string) =>
    [...after.keys()]
      .filter((key) => key.endsWith(` ${name}`) && before.has(key) && before.get(key) !== after.get(key))
      .map(itemOf)
      .toSorted();
  return {
    created: only(after, before),
    deleted: only(before, after),
    parents: changed('parent'),
    visible: changed('visible'),
  };
}

/** The journal notes no lists of custom properties, as these are not drawn. */
const isDrawn = (difference: string) => !difference.startsWith('custom property');

/**
 * Checks that the journal notes each change completely: its notes must bring the map back to what it was. Returns a function to
 * call when anything but an edit may have changed the map, such as a picture that was loaded.
 */
function watch({ map }: MapWithHistory): () => void {
  let before = stateOf(map);
  map.journal.onChange((changes) => {
    const after = stateOf(map);
    expect(told(changes)).toEqual(seen(before, after));
    changes.notes.exchange();
    expect(differences(before, stateOf(map), 0.001).filter(isDrawn)).toEqual([]);
    changes.notes.exchange();
    expect(differences(after, stateOf(map), 0.001)).toEqual([]);
    before = after;
  });
  return () => {
    before = stateOf(map);
  };
}

test.each([0, 1, 2, 3])('the journal tells all that an edit changes: seed %i', (seed) =>
  playRandomly({
    seed,
    turns: 60,
    async play(turns) {
      const { mine, theirs } = openShared(styledMap(seed % 28));
      const lookAgain = watch(theirs);
      for (const turn of turns) {
        takeTurn(mine, turn, new SeededRandom(turn.seed));
        for (const opened of [mine, theirs]) await letTimePass(opened, 1000);
        lookAgain();
      }
    },
  }),
);
