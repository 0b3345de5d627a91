import { describe, expect, test } from 'vitest';
import { Point } from '../../foundation/point.ts';
import { changeText } from '../../model/live/commands/changeText.ts';
import { changeCollapseTopic } from '../../model/live/commands/collapse.ts';
import { createSubtopic, createTopicByUser } from '../../model/live/commands/createTopics.ts';
import { deleteSelected } from '../../model/live/commands/deleteSelected.ts';
import { shiftSelected } from '../../model/live/commands/shiftSelected.ts';
import { edit, group } from '../../model/live/edit.ts';
import type { PTopic } from '../../model/live/items/topic.ts';
import { itemOf, select } from '../../model/live/testing/commands.ts';
import { mapOf } from '../../model/live/testing/outline.ts';
import { coveredTopics } from '../../model/live/testing/tidiness.ts';
import { TRMainNameEnum as Kinds } from '../../model/properties/edits.ts';
import { PMoveTypeEnum, PUserWantedTopicType } from '../../model/properties/viewEnums.ts';
import { differences, stateOf } from '../testing/mapState.ts';
import { styledMap } from '../testing/maps.ts';
import { type Guest, Party } from './testing/party.ts';

/** Adds a main topic, as the Tab key does. */
function add({ opened }: Guest, text: string): PTopic {
  select(opened.map, 'C');
  const topic = createTopicByUser(opened.map, PUserWantedTopicType.child);
  if (!topic) throw new Error('No topic');
  changeText(topic, text);
  return topic;
}

function drag(topic: PTopic, place: Point): void {
  edit(topic.map, Kinds.method_Switch_Topic_Position, (step) => {
    const before = topic.box.center;
    topic.box.setPosition(place);
    step.addMethod(topic, [before, String(PMoveTypeEnum.onlyMe), topic.box.center]);
  });
}

/** Two people on one map, whose lines have just broken. */
function partTwo() {
  const party = new Party(mapOf('C'));
  const [ada, ben] = [party.join(), party.join()];
  for (const guest of party.guests) guest.breakLine();
  return { party, ada, ben };
}

function expectTidy({ guests }: Party, count: number): void {
  const [first, ...others] = guests.map(({ opened }) => opened);
  for (const opened of guests.map((guest) => guest.opened)) {
    expect(opened.map.topics).toHaveLength(count);
    expect(coveredTopics(opened.map)).toEqual([]);
  }
  for (const { map } of others) if (first) expect(differences(stateOf(first.map), stateOf(map))).toEqual([]);
}

test('topics that two people have made while apart are both seen, also after undo and redo', () => {
  const { party, ada, ben } = partTwo();
  for (const text of ['Monday', 'Tuesday', 'Wednesday']) add(ada, text);
  for (const text of ['Bread', 'a much longer text than that of Ada']) add(ben, text);
  party.settle();
  expectTidy(party, 6);
  for (let i = 0; i < 4; i++) ada.opened.stack.undo();
  party.settle();
  expectTidy(party, 4);
  for (let i = 0; i < 4; i++) ada.opened.stack.redo();
  party.settle();
  expectTidy(party, 6);
  // Nobody has made room by a step of one's own.
  for (let i = 0; i < 4; i++) ben.opened.stack.undo();
  expect(ben.opened.stack.reach.canUndo).toBe(false);
});

test('subtopics stay on their side when their topic has grown over them', () => {
  const party = new Party(mapOf('C'));
  const [ada, ben] = [party.join(), party.join()];
  const topic = add(ada, 'Route');
  for (const text of ['one', 'two', 'three']) changeText(createSubtopic(topic), text);
  party.settle();
  for (const guest of party.guests) guest.breakLine();
  changeText(
    topic,
    'The long way along the coast with all its bays and harbours, and back over the mountains',
  );
  // Its neighbour needs so much room that the whole branch goes up.
  const next = add(ben, 'Packing');
  for (let i = 0; i < 5; i++) changeText(createSubtopic(next), 'Boots');
  party.settle();
  expectTidy(party, 11);
  for (const { box } of topic.children) expect(box.rect.left).toBeGreaterThan(topic.box.rect.right);
});

test('a topic that comes back for its words finds room where others have closed the gap', () => {
  const party = new Party(mapOf('C'));
  const [ada, ben, cara] = [party.join(), party.join(), party.join()];
  // They decide whose deletion holds.
  for (const [at, { document }] of party.guests.entries()) document.doc.clientID = at + 1;
  const main = ['Route', 'Packing', 'Budget'].map((text) => add(ada, text));
  const below = main.map((host) =>
    ['one', 'two', 'three', 'four'].map((text) => {
      const topic = createSubtopic(host);
      changeText(topic, text);
      return topic.guID;
    }),
  );
  party.settle();
  for (const guest of party.guests) guest.breakLine();
  const [packing, boots] = [main[1]?.guID ?? '', below[1]?.[1] ?? ''];
  const remove = ({ opened: { map } }: Guest, id: string) => {
    select(map, itemOf(map, id));
    deleteSelected(map);
  };
  remove(ada, packing);
  remove(cara, boots);
  changeText(itemOf(ben.opened.map, boots) as PTopic, 'Boots by Ben');
  for (const guest of [ben, ada]) guest.comeBack();
  party.settle();
  expectTidy(party, 12);
});

test('lists that two people have pasted while apart are both seen', () => {
  const { party, ada, ben } = partTwo();
  for (const guest of [ada, ben]) {
    // They make room once, by a last edit that moves some of them.
    group(guest.opened.map, () => {
      const [first] = ['one', 'two', 'three'].map((text) => add(guest, text));
      if (first) changeText(first, 'a line\n'.repeat(8));
    });
  }
  party.settle();
  expectTidy(party, 7);
});

test('what a hand has put somewhere stays there, and what the others have made goes aside', () => {
  const { party, ada, ben } = partTwo();
  const place = add(ada, 'made').box.position;
  const dragged = add(ben, 'dragged');
  drag(dragged, place.plus(new Point(5, 5)));
  const { position } = dragged.box;
  party.settle();
  expectTidy(party, 3);
  expect(dragged.box.position.equals(position)).toBe(true);
});

/** Moves a topic with its branch, as a drag does. */
function take({ opened: { map } }: Guest, topic: PTopic, way: Point): void {
  select(map, topic);
  shiftSelected(map, way);
}

describe('whoever takes a branch elsewhere takes along what somebody is just hanging on it', () => {
  const [RIGHT, LEFT] = [new Point(300, 400), new Point(-600, 0)];
  test.each([
    { name: 'during the drag', isApart: false, isLater: true, way: RIGHT },
    { name: 'before, while apart', isApart: true, isLater: true, way: RIGHT },
    { name: 'after, while apart', isApart: true, isLater: false, way: RIGHT },
    { name: 'to the other side of the centre', isApart: true, isLater: true, way: LEFT },
  ])('$name', ({ isApart, isLater, way }) => {
    for (const first of [0, 1]) {
      const party = new Party(mapOf('C'));
      const [ada, ben] = [party.join(), party.join()];
      // They decide whose places hold.
      for (const [at, { document }] of party.guests.entries())
        document.doc.clientID = 1 + Math.abs(at - first);
      const packing = add(ada, 'Packing');
      const below = ['Tent', 'Boots', 'Maps'].map((text) => {
        const topic = createSubtopic(packing);
        changeText(topic, text);
        return topic;
      });
      party.settle();
      if (isApart) for (const guest of party.guests) guest.breakLine();
      ada.isDragging = !isApart;
      if (!isLater) take(ada, packing, way);
      const { map } = ben.opened;
      select(map, itemOf(map, below[0]?.guID ?? ''));
      const made = createTopicByUser(map, PUserWantedTopicType.sibling);
      const child = made && createSubtopic(made);
      if (!isApart) for (const guest of [ben, ada]) guest.comeBack();
      if (isLater) take(ada, packing, way);
      party.settle();
      expectTidy(party, 7);
      const middleOf = (topic?: PTopic | null) => (itemOf(map, topic?.guID ?? '') as PTopic).box.center;
      const expectBeside = (side: Point) => {
        for (const topic of [...below, made, child]) {
          const { x, y } = middleOf(topic).minus(middleOf(packing));
          expect(x * side.x).toBeGreaterThan(0);
          expect(Math.abs(x)).toBeLessThan(400);
          expect(Math.abs(y)).toBeLessThan(200);
        }
      };
      expectBeside(way);
      ada.opened.stack.undo();
      party.settle();
      expectTidy(party, 7);
      expectBeside(RIGHT);
    }
  });
});

test('a page that comes back with what it has left behind makes room for what was made meanwhile', () => {
  const { party, ada, ben } = partTwo();
  add(ada, 'left behind');
  add(ben, 'made meanwhile');
  ben.comeBack();
  party.reload(ada);
  party.settle();
  expectTidy(party, 3);
  const next = party.reopen(ben);
  next.settle();
  expectTidy(next, 3);
});

test('what arrives during a drag was done without knowing what is done until the hand lets go', () => {
  const { party, ada, ben } = partTwo();
  ada.isDragging = true;
  add(ben, 'by Ben');
  ben.comeBack();
  ada.comeBack();
  add(ada, 'by Ada');
  ada.comeBack();
  party.settle();
  expectTidy(party, 3);
});

test('a deleted topic that one works on during a drag comes back to a free place', () => {
  const party = new Party(mapOf('C'));
  const [ada, ben] = [party.join(), party.join()];
  const topics = ['Route', 'Packing', 'Budget', 'Guests'].map((text) => add(ada, text).guID);
  party.settle();
  ben.isDragging = true;
  const removed = topics[1] ?? '';
  select(ada.opened.map, itemOf(ada.opened.map, removed));
  deleteSelected(ada.opened.map);
  for (const guest of [ada, ben]) guest.comeBack();
  const { map } = ben.opened;
  const colour = (itemOf(map, removed) as PTopic).fillColor;
  edit(map, Kinds.property_Change_Topic_fillColor, () => colour.changeValue('0xffcc00'));
  party.settle();
  expectTidy(party, 5);
});

test('what others have hidden makes room for each other when it shows', () => {
  const party = new Party(mapOf('C\n  A'));
  const [ada, ben, cara] = [party.join(), party.join(), party.join()];
  const below = ({ opened }: Guest, text: string) => changeText(createSubtopic(opened.topic('A')), text);
  const collapse = ({ opened }: Guest) => changeCollapseTopic(opened.topic('A'));
  for (const guest of party.guests) guest.breakLine();
  below(ada, 'by Ada');
  below(ben, 'by Ben');
  collapse(cara);
  for (const guest of [cara, ada, ben, ada]) guest.comeBack();
  // Whoever shows them again has not seen them yet.
  collapse(cara);
  party.settle();
  expectTidy(party, 4);
});

test('an undone deletion makes room where others have unfolded the branch meanwhile', () => {
  const party = new Party(mapOf('C\n  A\n    A1\nF'));
  const [ada, ben] = [party.join(), party.join()];
  const { topic, map, stack } = ada.opened;
  changeCollapseTopic(topic('A'));
  drag(topic('F'), topic('A1').box.position);
  select(map, 'A1');
  deleteSelected(map);
  party.settle();
  changeCollapseTopic(ben.opened.topic('A'));
  party.settle();
  stack.undo();
  party.settle();
  expectTidy(party, 4);
});

test('what others were just hanging on deleted topics finds room, since it is larger where it floats', () => {
  const party = new Party(styledMap(1));
  const [ada, ben] = [party.join(), party.join()];
  const below = createSubtopic(ada.opened.topic('A1')).guID;
  party.settle();
  const selectBoth = ({ opened: { map } }: Guest) => select(map, 'A1', itemOf(map, below));
  selectBoth(ada);
  deleteSelected(ada.opened.map);
  selectBoth(ben);
  createTopicByUser(ben.opened.map, PUserWantedTopicType.callout);
  ben.comeBack();
  const { length } = ada.opened.map.topics;
  party.settle();
  expectTidy(party, length + 2);
});

test('pages that close before they know that their topics have arrived make room when they are back', () => {
  const { party, ada, ben } = partTwo();
  for (const guest of [ada, ben]) {
    add(guest, guest.name);
    party.room.take(guest.document.since());
    party.reload(guest);
  }
  party.settle();
  expectTidy(party, 3);
});

test('a topic that two bring back is the same for everybody, also in a room that has been opened anew', () => {
  const party = new Party(mapOf('C\n  A'));
  const [ada, ben, cara] = [party.join(), party.join(), party.join()];
  changeText(ada.opened.topic('A'), 'by Ada');
  ada.comeBack();
  for (const { opened } of [ada, ben]) {
    select(opened.map, 'A');
    deleteSelected(opened.map);
  }
  for (const guest of [ada, cara]) guest.comeBack();
  for (const guest of [ada, ben]) {
    guest.breakLine();
    guest.opened.stack.undo();
  }
  const next = party.reopen(cara);
  next.settle();
  expectTidy(next, 2);
});

test('what others have hung on a deleted topic finds room also when the deletion comes late', () => {
  const party = new Party(styledMap(1));
  const [ada, ben] = [party.join(), party.join()];
  ada.breakLine();
  select(ada.opened.map, 'A2');
  deleteSelected(ada.opened.map);
  createSubtopic(createSubtopic(ben.opened.topic('A2')));
  const { length } = ben.opened.map.topics;
  const next = party.reopen(ben);
  next.settle();
  expectTidy(next, length - 2);
});
