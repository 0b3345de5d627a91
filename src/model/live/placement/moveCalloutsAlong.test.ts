import { expect, test } from 'vitest';
import { Point } from '../../../foundation/geometry/point.ts';
import { defined } from '../../../foundation/testing/defined.ts';
import { NewTopicKind } from '../../properties/viewEnums.ts';
import { cutSelected } from '../clipboard/copyTree.ts';
import { paste } from '../clipboard/paste.ts';
import { createRelationship } from '../commands/createLines.ts';
import { toggleFolded } from '../commands/fold.ts';
import { reparentInPlace } from '../commands/reparent.ts';
import { select, typeTopic } from '../testing/commands.ts';
import { openTestMap } from '../testing/openTestMap.ts';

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
