import { expect, test } from 'vitest';
import { Point } from '../../../foundation/geometry/point.ts';
import { defined } from '../../../foundation/testing/defined.ts';
import { NewTopicKind } from '../../properties/viewEnums.ts';
import { cutSelected } from '../clipboard/copyTree.ts';
import { paste } from '../clipboard/paste.ts';
import { createBoundary, createRelationship } from '../commands/createLines.ts';
import { toggleFolded } from '../commands/fold.ts';
import { reparentInPlace } from '../commands/reparent.ts';
import { select, typeTopic } from '../testing/commands.ts';
import { openTestMap } from '../testing/openTestMap.ts';
import { shiftSelected } from './shiftSelected.ts';

test.each(['cut and pasted', 'moved while it is folded'])(
  'the callout of a relationship stays beside its line when a branch at one end is %s',
  (how) => {
    const { map, topic } = openTestMap('C\n  A\n    A1\n  B\n  D\n  E');
    for (const [name, x, y] of [
      ['C', 0, 0],
      ['A', 150, -60],
      ['A1', 300, -60],
      ['B', 150, 0],
      ['D', -150, -60],
      ['E', -150, 0],
    ] as const)
      topic(name).box.setCenter(new Point(x, y));
    const created = defined(createRelationship(map, topic('E'), topic('A1')));
    typeTopic(created, 'note', NewTopicKind.callout).box.setCenter(
      created.getPoint50().plus(new Point(0, -90)),
    );
    const offLine = () => {
      const [line] = map.relationships;
      return line?.callouts[0]?.box.center.minus(line.getPoint50()).distanceTo(new Point(0, -90));
    };
    for (const parent of ['D', 'B', 'E']) {
      if (how === 'cut and pasted') {
        select(map, 'A');
        cutSelected(map);
        select(map, parent);
        paste(map);
      } else {
        toggleFolded(topic('A'));
        reparentInPlace(topic('A'), topic(parent));
        toggleFolded(topic('A'));
      }
      expect(offLine()).toBeLessThan(1);
    }
  },
);

/** Loose ideas at these places. */
function openIdeas(places: Readonly<Record<string, readonly [x: number, y: number]>>) {
  const opened = openTestMap(['C', ...Object.keys(places)].join('\n'));
  for (const [name, [x, y]] of Object.entries(places)) opened.topic(name).box.setCenter(new Point(x, y));
  return opened;
}

test('the callout of a boundary that is moved together with its topic goes as far as that', () => {
  const { map, topic } = openIdeas({ A: [300, 300] });
  const callout = typeTopic(defined(createBoundary(map, [topic('A')])), 'note', NewTopicKind.callout);
  const before = callout.box.center;
  select(map, 'A', callout);
  shiftSelected(map, new Point(200, 100));
  expect(callout.box.center.minus(before)).toEqual(new Point(200, 100));
});

test('the callout of a relationship goes along with it to where something is in its way', () => {
  const { map, topic } = openIdeas({ A: [300, 300], B: [300, 500], D: [960, 400] });
  const line = defined(createRelationship(map, topic('A'), topic('B')));
  const callout = typeTopic(line, 'note', NewTopicKind.callout);
  callout.box.setCenter(new Point(360, 400));
  select(map, 'A', 'B');
  shiftSelected(map, new Point(600, 0));
  expect(callout.box.center.distanceTo(new Point(960, 400))).toBeLessThan(150);
});
