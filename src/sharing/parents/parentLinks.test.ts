import { expect, test } from 'vitest';
import { Point } from '../../foundation/geometry/point.ts';
import { cutSelected } from '../../model/live/clipboard/copyTree.ts';
import { paste } from '../../model/live/clipboard/paste.ts';
import { createCentralTopic } from '../../model/live/commands/createTopics.ts';
import { deleteSelected } from '../../model/live/commands/deleteSelected.ts';
import { detachSelectedTopics, reparentInPlace } from '../../model/live/commands/reparent.ts';
import { select } from '../../model/live/testing/commands.ts';
import { mapOf } from '../../model/live/testing/outline.ts';
import { Party } from '../testing/party.ts';

test('of two central topics that were made at the same time one floats, for everybody', () => {
  const party = new Party(mapOf('C'));
  const [ada, ben] = [party.join(), party.join()];
  select(ada.opened.map, 'C');
  deleteSelected(ada.opened.map);
  party.settle();
  const [first, second] = [ada, ben].map(({ opened }) => createCentralTopic(opened.map, new Point()).id);
  const expectCentral = (central: unknown, ...floating: unknown[]) => {
    party.settle();
    for (const { opened } of party.guests) {
      expect(opened.map.central?.id).toBe(central);
      expect(opened.map.floats.map(({ id }) => id)).toEqual(floating);
    }
  };
  expectCentral(first, second);
  party.join();
  ada.opened.stack.undo();
  expectCentral(second);
  ada.opened.stack.redo();
  expectCentral(first, second);
});

test.each(['pasted', 'hung', 'floating'])(
  'a topic that was %s elsewhere, which is undone while its branch is deleted, hangs there again when the branch is back',
  (how) => {
    const party = new Party(mapOf('C\n  A\n    B\n      D\n  E'));
    const [{ opened }, ben] = [party.join(), party.join()];
    const { map, stack, topic } = opened;
    select(map, 'B');
    if (how === 'floating') detachSelectedTopics(map);
    else if (how === 'hung') reparentInPlace(topic('B'), topic('E'));
    else {
      cutSelected(map);
      select(map, 'E');
      paste(map);
    }
    party.settle();
    select(ben.map, 'A');
    deleteSelected(ben.map);
    party.settle();
    for (let steps = how === 'pasted' ? 2 : 1; steps > 0; steps--) stack.undo();
    party.settle();
    expect(ben.map.floats.map(({ text }) => text.getValue())).toEqual(['B']);
    ben.opened.stack.undo();
    party.settle();
    party.join();
    party.settle();
    for (const guest of party.guests) expect(guest.opened.topic('B').parent).toBe(guest.opened.topic('A'));
  },
);
