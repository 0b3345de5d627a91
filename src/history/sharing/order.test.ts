import { expect, test } from 'vitest';
import { changeText } from '../../model/live/commands/changeText.ts';
import { createTopicByUser } from '../../model/live/commands/createTopics.ts';
import { deleteSelected } from '../../model/live/commands/deleteSelected.ts';
import { passSiblings } from '../../model/live/commands/passSiblings.ts';
import { select } from '../../model/live/testing/commands.ts';
import { mapOf } from '../../model/live/testing/outline.ts';
import { PUserWantedTopicType } from '../../model/properties/viewEnums.ts';
import { type Guest, Party } from './testing/party.ts';

test('what several people write between the same siblings at once stands there for everybody', () => {
  const party = new Party(mapOf('C\n  P\n    A\n    B\n    D'));
  const [ada, ben] = [party.join(), party.join()];
  const writeBelow = ({ opened: { map, topic } }: Guest, name: string, texts: string) => {
    select(map, name);
    for (const text of texts) {
      const made = createTopicByUser(map, PUserWantedTopicType.sibling) ?? topic('C');
      changeText(made, text);
      select(map, made);
    }
  };
  const expectOrder = (order: string) => {
    party.settle();
    // Whoever comes now hears only of the result.
    for (const { opened } of [...party.guests, party.join()]) {
      expect(
        opened
          .topic('P')
          .children.map(({ text }) => text.getValue())
          .join(''),
      ).toBe(order);
    }
    party.settle();
  };
  writeBelow(ada, 'A', 'xyz');
  writeBelow(ben, 'B', 'uvw');
  expectOrder('AxyzBuvwD');

  // One writes on while the other one arranges.
  writeBelow(ada, 'B', 'k');
  select(ben.opened.map, 'D');
  passSiblings(ben.opened.map, 'up');
  expectOrder('AxyzBkuvDw');

  select(ada.opened.map, 'B');
  deleteSelected(ada.opened.map);
  expectOrder('AxyzkuvDw');
  ada.opened.stack.undo();
  expectOrder('AxyzBkuvDw');
});
