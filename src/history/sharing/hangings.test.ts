import { expect, test } from 'vitest';
import { Point } from '../../foundation/point.ts';
import { createCentralU } from '../../model/live/commands/createTopics.ts';
import { deleteSelected } from '../../model/live/commands/deleteSelected.ts';
import { select } from '../../model/live/testing/commands.ts';
import { mapOf } from '../../model/live/testing/outline.ts';
import { Party } from './testing/party.ts';

test('of two central topics that were made at the same time one floats, for everybody', () => {
  const party = new Party(mapOf('C'));
  const [ada, ben] = [party.join(), party.join()];
  select(ada.opened.map, 'C');
  deleteSelected(ada.opened.map);
  party.settle();
  const [first, second] = [ada, ben].map(({ opened }) => createCentralU(opened.map, new Point()).guID);
  const expectCentral = (central: unknown, ...floating: unknown[]) => {
    party.settle();
    for (const { opened } of party.guests) {
      expect(opened.map.central?.guID).toBe(central);
      expect(opened.map.floats.map(({ guID }) => guID)).toEqual(floating);
    }
  };
  expectCentral(first, second);
  party.join();
  ada.opened.stack.undo();
  expectCentral(second);
  ada.opened.stack.redo();
  expectCentral(first, second);
});
