import { expect, test } from 'vitest';
import { COMMANDS } from '../../history/testing/commands.ts';
import { SeededRandom } from '../../history/testing/draw.ts';
import { differences, stateOf } from '../../history/testing/mapState.ts';
import { styledMap } from '../../history/testing/maps.ts';
import { openWithHistory } from '../../history/testing/openWithHistory.ts';
import { playRandomly, takeTurn } from '../../history/testing/randomGame.ts';
import { cellOf } from '../properties/cell.ts';
import { clipboard } from './clipboard/clipboard.ts';
import { toggleFolded } from './commands/fold.ts';
import type { MindMap } from './map.ts';
import { partsOf } from './propertyCells.ts';
import { mapRecord } from './storage/saveMap.ts';
import { openTestMap } from './testing/openTestMap.ts';
import { allItems } from './walks.ts';

const OUTLINE = 'C\n  A\n    A1\n    A2\n      A21\n    (A3)\n  B\n    B1\n  D\nF\n  F1\n  F2';

/** Commands that change the tree, or the look of everything. */
const FAR_REACHING = [
  'createTopic',
  'createTopic',
  'createRelation',
  'createRelation',
  'createBoundary',
  'createSharedBoundary',
  'fold',
  'mapStyle',
  'detach',
  'reparent',
  'delete',
  'copy',
  'cut',
  'paste',
  'paste',
];

/** Saves the map, opens it again, and expects the same state. */
function expectSameWhenReopened(map: MindMap): void {
  const states = [map, openTestMap(mapRecord(map)).map].map((each) => stateOf(each, { withOrder: false }));
  const [now, reopened] = states;
  const lost = now && reopened ? differences(now, reopened, 2) : [];
  // Saving sets these two itself.
  expect(lost.filter((line) => !/ (layout|hasCentral): /.test(line))).toEqual([]);
}

test.each([0, 1, 2, 3, 4, 5])('nothing gets lost or stays hidden, whatever is done: game %i', (seed) => {
  clipboard.object = null;
  const opened = openWithHistory(OUTLINE);
  const { map, comeToRest, stack } = opened;
  const draw = new SeededRandom(seed);
  for (let i = 0; i < 30; i++) {
    const name = draw.oneOf(FAR_REACHING) ?? '';
    COMMANDS[name]?.(opened, draw);
    if (draw.below(5) === 0) stack.undo();
    if (draw.below(2)) continue;
    comeToRest();
    expectSameWhenReopened(map);
  }
  comeToRest();
  for (const topic of allItems(map)) {
    if ('collapsed' in topic && topic.collapsed.getValue()) toggleFolded(topic);
  }
  comeToRest();
  expect(allItems(map).filter((item) => !item.isVisible)).toHaveLength(0);
});

/** Commands that change items or values from which other items take their look. */
const FOLLOWED = [
  'createTopic',
  'createSharedBoundary',
  'delete',
  'detach',
  'reparent',
  'lineColor',
  'fillColor',
  'tieWidth',
  'clearFormats',
  'rainbow',
  'bgColor',
];

/** Automatic values that are out of date. Control points and dates are left out: they also depend on places and on the clock. */
function outdatedValues(map: MindMap): string[] {
  return [map, ...allItems(map)].flatMap(partsOf).flatMap(([owner, fields]) =>
    Object.keys(fields).filter((name) => {
      const cell = /^(control|date)/.test(name) ? undefined : cellOf(owner, name);
      return cell?.isAutomatic() && cell.getValue() !== owner.automaticValue(name, cell.field);
    }),
  );
}

test.each([0, 1, 2, 3])('what follows the style is never out of date: game %i', (seed) =>
  playRandomly({
    seed,
    turns: 60,
    names: FOLLOWED,
    async play(turns) {
      const stored = { ...styledMap(seed), hasRainbowStyle: true };
      // In the built-in styles all ties are alike.
      stored.mapStyles?.topicStyles.forEach((entry, i) => {
        entry.tieShape = i % 5;
      });
      const opened = openWithHistory(stored);
      for (const turn of turns) {
        takeTurn(opened, turn, new SeededRandom(turn.seed));
        expect(outdatedValues(opened.map)).toEqual([]);
      }
    },
  }),
);
