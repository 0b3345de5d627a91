import { expect, test } from 'vitest';
import { Guid } from '../../foundation/guid.ts';
import { createTopicForUser } from '../../model/live/commands/createTopics.ts';
import { deleteSelected } from '../../model/live/commands/deleteSelected.ts';
import { addIcon } from '../../model/live/commands/icons.ts';
import { detachSelectedTopics, reparentInPlace } from '../../model/live/commands/reparent.ts';
import { passSiblings } from '../../model/live/placement/passSiblings.ts';
import { select, typeTopic } from '../../model/live/testing/commands.ts';
import { fakePorts } from '../../model/live/testing/openTestMap.ts';
import { mapOf } from '../../model/live/testing/outline.ts';
import { pictureLibraries } from '../../model/properties/library/libraries.ts';
import { NewTopicKind } from '../../model/properties/viewEnums.ts';
import { type Guest, Party } from '../testing/party.ts';

test('topics that two people add between the same siblings at once have the same order for everybody', () => {
  const party = new Party(mapOf('C\n  P\n    A\n    B\n    D'));
  const [ada, ben] = [party.join(), party.join()];
  const writeBelow = ({ opened: { topic } }: Guest, name: string, texts: string) => {
    let last = topic(name);
    for (const text of texts) last = typeTopic(last, text, NewTopicKind.sibling);
  };
  const expectOrder = (order: string) => {
    party.settle();
    // A page that opens the map now gets only the resulting values.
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

  // Ada adds a topic while Ben moves another one.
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

const ICON = Guid.from(pictureLibraries().ovglobal_IconsLibrary.icons.at(-1)?.guid ?? '');

const STEPS: Readonly<Record<string, (ada: Guest) => void>> = {
  'an icon on one of them'({ map }) {
    select(map, 'A');
    addIcon(map, ICON);
  },
  'what their topic hangs on'({ map }) {
    select(map, 'P');
    detachSelectedTopics(map);
  },
  'a new one'({ map }) {
    select(map, 'P');
    createTopicForUser(map, NewTopicKind.child);
  },
  'one that came from elsewhere'({ opened: { topic } }) {
    reparentInPlace(topic('F'), topic('P'));
  },
};

test.each(Object.entries(STEPS))(
  'subtopics are listed as they stand when others have rearranged them, and somebody undoes %s',
  (_, step) => {
    const { ports } = fakePorts();
    const party = new Party(
      mapOf('C\n  P\n    A\n    B\n    D\nF', { mapStyles: ports.styles.startStyle() }),
    );
    const [ada, ben] = [party.join(), party.join()];
    const expectAsTheyStand = () => {
      party.settle();
      for (const { opened } of [...party.guests, party.join()]) {
        const { children } = opened.topic('P');
        const byHeight = children.toSorted((a, b) => a.box.center.y - b.box.center.y);
        expect(children.map(({ id }) => id)).toEqual(byHeight.map(({ id }) => id));
      }
      party.settle();
    };
    step(ada);
    party.settle();
    select(ben.map, 'A');
    passSiblings(ben.map, 'down');
    select(ben.map, 'A');
    createTopicForUser(ben.map, NewTopicKind.sibling);
    expectAsTheyStand();
    ada.opened.stack.undo();
    expectAsTheyStand();
    ada.opened.stack.redo();
    expectAsTheyStand();
  },
);

test('siblings that were moved several times keep their order after undo, redo and additions by others', () => {
  const party = new Party(mapOf('C\n  P'));
  const [ada, ben] = [party.join(), party.join()];
  const { map, topic, stack } = ada.opened;
  const orderOn = ({ opened }: Guest) =>
    opened
      .topic('P')
      .children.map(({ text }) => text.getValue())
      .join('');
  const write = (guest: Guest, beside: string, text: string) => {
    const above = guest.opened.topic('P').children.find((each) => each.text.getValue() === beside);
    typeTopic(above ?? guest.opened.topic('P'), text, above ? NewTopicKind.sibling : NewTopicKind.child);
  };
  for (const text of 'ABD') write(ada, '', text);
  party.settle();
  const seen: string[] = [];
  const look = () => {
    party.settle();
    const orders = new Set([...party.guests, party.join()].map(orderOn));
    seen.push([...orders].join(' or '));
  };
  for (const name of 'DBD') {
    select(map, topic('P').children.find(({ text }) => text.getValue() === name) ?? 'P');
    passSiblings(map, 'up');
    look();
  }
  for (const step of ['undo', 'redo'] as const) {
    stack[step]();
    look();
  }
  for (const guest of party.guests) guest.breakLine();
  write(ada, 'A', 'x');
  write(ben, 'A', 'y');
  look();
  expect(seen.slice(0, 5)).toEqual(['ADB', 'ABD', 'ADB', 'ABD', 'ADB']);
  expect(seen[5]).toMatch(/^A(xy|yx)DB$/);
});
