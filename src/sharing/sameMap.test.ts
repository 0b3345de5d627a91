import { afterEach, expect, test } from 'vitest';
import { Point } from '../foundation/geometry/point.ts';
import { defined } from '../foundation/testing/defined.ts';
import { SeededRandom } from '../history/testing/draw.ts';
import { storedFullMap, styledMap } from '../history/testing/maps.ts';
import { clipboard } from '../model/live/clipboard/clipboard.ts';
import { cutSelected } from '../model/live/clipboard/copyTree.ts';
import { paste } from '../model/live/clipboard/paste.ts';
import { changeText } from '../model/live/commands/changeText.ts';
import { createBoundary, createRelationship } from '../model/live/commands/createLines.ts';
import { createSubtopic, createTopicForUser } from '../model/live/commands/createTopics.ts';
import { deleteSelected } from '../model/live/commands/deleteSelected.ts';
import { detachSelectedTopics, reparentInPlace } from '../model/live/commands/reparent.ts';
import { shiftSelected } from '../model/live/placement/shiftSelected.ts';
import { itemOf, select } from '../model/live/testing/commands.ts';
import { mapOf } from '../model/live/testing/outline.ts';
import { NewTopicKind } from '../model/properties/viewEnums.ts';
import { idOf } from '../model/records/testing/fullMap.ts';
import { type Guest, Party } from './testing/party.ts';

afterEach(() => {
  clipboard.object = null;
});

function cutAndPaste({ opened: { map } }: Guest, name: string, onto: string): void {
  select(map, name);
  cutSelected(map);
  select(map, onto);
  paste(map);
}

/** Compares all pages with one that opens the map only now, and knows nothing but the values. */
function expectSameMap(party: Party): void {
  party.settle();
  const late = party.join().record();
  for (const guest of party.guests) expect(guest.record()).toEqual(late);
}

/** Lets two people join. Of two values that they write at the same time, that of the second one holds. */
function joinTwo(party: Party): readonly [Guest, Guest] {
  const two = [party.join(), party.join()] as const;
  party.letWin(two[1]);
  return two;
}

/** The map style in which each main topic has its own colour. */
const RAINBOW = 27;

test('undoing cut and paste restores a branch exactly, for everybody and each time', () => {
  const party = new Party(styledMap(RAINBOW));
  const ada = party.join();
  party.join();
  const before = ada.record();
  for (let time = 0; time < 2; time++) {
    cutAndPaste(ada, 'A2', 'C');
    ada.opened.stack.undo();
    ada.opened.stack.undo();
    party.settle();
  }
  expect(ada.record()).toEqual(before);
  expectSameMap(party);
});

test('a topic that is cut and pasted offline is there after the page is reloaded', () => {
  const party = new Party(mapOf('C\n  A\n    A1\n  B'));
  const [ada] = [party.join(), party.join()];
  ada.breakLine();
  cutAndPaste(ada, 'A1', 'B');
  const { topic } = party.reload(ada).opened;
  expect(topic('A1').parent).toBe(topic('B'));
  expectSameMap(party);
});

test('a line that is cut and pasted has the same ends for somebody who was offline', () => {
  const party = new Party(storedFullMap());
  const [ada, ben] = [party.join(), party.join()];
  ben.breakLine();
  cutAndPaste(ada, 'relationship', 'F');
  expect(ada.map.getItem(idOf('relationship'))).toMatchObject({ ref1: ada.opened.topic('F') });
  expectSameMap(party);
});

test('one of two branches that were hung on each other can be moved while somebody else drags', () => {
  const party = new Party(mapOf('C\n  A\n  B\n  D'));
  const [ada, ben, cem] = [party.join(), party.join(), party.join()];
  for (const guest of party.guests) guest.breakLine();
  reparentInPlace(ada.opened.topic('A'), ada.opened.topic('B'));
  reparentInPlace(ben.opened.topic('B'), ben.opened.topic('A'));
  party.settle();
  cem.isDragging = true;
  reparentInPlace(ada.opened.topic('A'), ada.opened.topic('D'));
  for (const guest of [ada, cem]) guest.comeBack();
  select(cem.opened.map, 'D');
  shiftSelected(cem.opened.map, new Point(10, 10));
  expectSameMap(party);
});

test('a move that is too small to be sent does not change what its page would store', () => {
  const party = new Party(mapOf('C\n  A'));
  const [ada] = [party.join(), party.join()];
  select(ada.map, 'A');
  shiftSelected(ada.map, new Point(0, -0.0005));
  expectSameMap(party);
});

test('all pages show the same map when the central topic is moved into a branch, others detach it, and the move is undone', () => {
  const party = new Party(mapOf('C\n  A\nF'));
  const [ada, ben] = [party.join(), party.join()];
  reparentInPlace(ada.opened.topic('C'), ada.opened.topic('F'));
  party.settle();
  select(ben.map, 'C');
  detachSelectedTopics(ben.map);
  party.settle();
  ada.opened.stack.undo();
  expectSameMap(party);
});

test('undoing the deletion of a line keeps the ends that others have given it', () => {
  const party = new Party(storedFullMap());
  const [ada, ben] = joinTwo(party);
  ben.breakLine();
  select(ada.map, 'F');
  deleteSelected(ada.map);
  expect(ada.map.getItem(idOf('relationship'))).toBeNull();
  cutAndPaste(ben, 'relationship', 'F');
  party.settle();
  ada.opened.stack.undo();
  expectSameMap(party);
});

test.each(['boundary', 'relationship of the boundary'])(
  'a callout of the %s floats for everybody when that boundary has come to enclose it',
  (parent) => {
    const party = new Party(storedFullMap());
    const [ada, ben] = [party.join(), party.join()];
    cutAndPaste(ben, 'A', 'F');
    party.settle();
    cutAndPaste(ada, 'A', parent);
    party.settle();
    ben.opened.stack.undo();
    ben.opened.stack.undo();
    expectSameMap(party);
    expect(ada.opened.topic('A').parent).toBeNull();
  },
);

test('a boundary leaves out a topic that a redo detaches after somebody else has brought its sibling back', () => {
  const party = new Party(mapOf('C\n  A\n  B'));
  const [ada, ben] = [party.join(), party.join()];
  createBoundary(ada.map, [ada.opened.topic('A'), ada.opened.topic('B')]);
  party.settle();
  select(ben.map, 'A');
  deleteSelected(ben.map);
  party.settle();
  select(ada.map, 'B');
  detachSelectedTopics(ada.map);
  ada.opened.stack.undo();
  ben.opened.stack.undo();
  party.settle();
  ada.opened.stack.redo();
  expectSameMap(party);
});

test('all list subtopics in the same order when their branch changes sides, since others have detached it on the left', () => {
  const party = new Party(mapOf('C\n  A\n    A1\n    A2\n  D'));
  const [ada, ben] = joinTwo(party);
  const shift = (name: string, x: number, y = 0) => {
    select(ada.map, name);
    shiftSelected(ada.map, new Point(x, y));
  };
  const detach = ({ map }: Guest) => {
    select(map, 'A');
    detachSelectedTopics(map);
  };
  changeText(ada.opened.topic('A'), 'a topic that is wide');
  shift('A', -600);
  party.settle();
  for (const guest of party.guests) guest.breakLine();
  detach(ben);
  reparentInPlace(ada.opened.topic('A'), ada.opened.topic('D'));
  shift('A', 900);
  detach(ada);
  // Below the two halves of their topic: so they are on different sides of it here, but not on the left.
  shift('A2', -340, 100);
  shift('A1', 0, 200);
  expectSameMap(party);
});

test.each([
  ['later', false],
  ['while a button was pressed', true],
])(
  'all list subtopics in the same order, also where the picture of their topic has loaded %s',
  async (_, isPressed) => {
    const party = new Party(storedFullMap());
    const ada = party.join();
    const { map, topic, pictures } = ada.opened;
    const { id } = createSubtopic(topic('B'));
    select(map, itemOf(map, id));
    shiftSelected(map, new Point(400, -400));
    await pictures.arrive();
    select(map, 'B');
    shiftSelected(map, new Point(0, 200));
    party.settle();
    const late = party.join();
    late.isDragging = isPressed;
    await late.opened.pictures.arrive();
    if (isPressed) late.endDrag();
    const [here, there] = [ada, late].map(({ opened }) => opened.topic('B').children.map((each) => each.id));
    expect(here).toHaveLength(2);
    expect(there).toEqual(here);
  },
);

test('a topic stays deleted when its last writer has deleted it, and so has somebody who did not know the text', () => {
  const party = new Party(mapOf('C\n  A\n  B'));
  const [ben, ada] = joinTwo(party);
  party.join();
  for (const guest of party.guests) guest.breakLine();
  select(ada.map, 'A');
  deleteSelected(ada.map);
  changeText(ben.opened.topic('A'), 'words');
  select(ben.map, 'A');
  deleteSelected(ben.map);
  ben.comeBack();
  party.reload(ben);
  expectSameMap(party);
  expect(ada.map.topics).toHaveLength(2);
});

test('a branch comes back for everybody with the topic on which somebody has hung it, and whose creation was undone', () => {
  const party = new Party(mapOf('C\n  A'));
  const [ada, ben] = [party.join(), party.join(), party.join()];
  const { id } = createSubtopic(ada.opened.topic('C'));
  party.settle();
  for (const guest of party.guests) guest.breakLine();
  ada.opened.stack.undo();
  createSubtopic(ada.opened.topic('A'));
  select(ben.map, 'A');
  cutSelected(ben.map);
  select(ben.map, itemOf(ben.map, id));
  paste(ben.map);
  ben.opened.stack.undo();
  ben.comeBack();
  party.settle();
  expect(party.guests.map(({ opened }) => opened.topic('A').parent?.id)).toEqual([id, id, id]);
});

test('a topic whose creation was undone comes back with the branch that somebody had hung on it, and whose deletion is undone', () => {
  const party = new Party(mapOf('C\n  A'));
  const [ada, ben] = [party.join(), party.join()];
  const { id } = createSubtopic(ben.opened.topic('C'));
  party.settle();
  // This page hears of the new parent, but does not show it yet.
  ben.isDragging = true;
  reparentInPlace(ada.opened.topic('A'), defined(ada.map.getTopic(id)));
  for (const guest of [ada, ben]) guest.comeBack();
  ben.opened.stack.undo();
  select(ben.map, 'A');
  deleteSelected(ben.map);
  ben.opened.stack.undo();
  expectSameMap(party);
  expect(ben.opened.topic('A').parent?.id).toBe(id);
});

test('a topic has its old colour for everybody when its deletion is undone after words from a closed page have brought it back', () => {
  const stored = mapOf('C\n  A\n  B');
  for (const topic of stored.topics) topic.lineColor = '0xff0000';
  const party = new Party(stored);
  const [ada, ben] = [party.join(), party.join()];
  ada.breakLine();
  changeText(ada.opened.topic('A'), 'by Ada');
  select(ben.map, 'A');
  deleteSelected(ben.map);
  ben.comeBack();
  party.reload(ada);
  party.settle();
  ben.opened.stack.undo();
  expectSameMap(party);
  expect(ben.opened.topic('A').lineColor.getUserValue()).toBe('0xff0000');
});

test('a custom property keeps the value that somebody else has given it, when the deletion of its topic is undone', () => {
  const party = new Party(mapOf('C\n  A'));
  const [ada, ben] = [party.join(), party.join()];
  const { propertyList } = ada.opened.topic('A');
  const property = defined(propertyList.create('cost'));
  party.settle();
  propertyList.changeValue(property.id, '5');
  const { data } = property.toRecord();
  select(ben.map, 'A');
  deleteSelected(ben.map);
  party.settle();
  ben.opened.stack.undo();
  expectSameMap(party);
  expect(ben.opened.topic('A').toRecord().customProperties).toMatchObject([{ data }]);
});

test('a custom property keeps its new name when a new text brings back its topic, which somebody offline has deleted', () => {
  const party = new Party(mapOf('C\n  A'));
  const [ada, ben, cara] = [party.join(), party.join(), party.join()];
  const { propertyList } = ada.opened.topic('A');
  const property = defined(propertyList.create('cost'));
  party.settle();
  ben.breakLine();
  select(ben.map, 'A');
  deleteSelected(ben.map);
  propertyList.changeName(property.id, 'price');
  changeText(ada.opened.topic('A'), 'by Ada');
  for (const each of [ada, cara]) each.comeBack();
  // The writer leaves, so the topic comes back from the page that has deleted it, with the old name in its record.
  party.guests.splice(party.guests.indexOf(ada), 1);
  expectSameMap(party);
  expect(cara.opened.topic('A').toRecord().customProperties).toMatchObject([{ name: 'price' }]);
});

test('a line comes back for everybody with the callout that somebody has put on it, when its cut and paste is undone', () => {
  const party = new Party(mapOf('C\n  A\n  B'));
  const [ada, ben] = [party.join(), party.join(), party.join()];
  const { id } = defined(createRelationship(ada.map, ada.opened.topic('A'), ada.opened.topic('B')));
  party.settle();
  for (const guest of party.guests) guest.breakLine();
  select(ben.map, itemOf(ben.map, id));
  const callout = defined(createTopicForUser(ben.map, NewTopicKind.callout));
  select(ada.map, 'A');
  cutSelected(ada.map);
  ada.comeBack();
  // This page hears of the cut first.
  ben.document.apply(party.room.since());
  select(ada.map, 'B');
  paste(ada.map);
  ada.opened.stack.undo();
  party.settle();
  expect(party.guests.map(({ map }) => map.getTopic(callout.id)?.parent?.id)).toEqual([id, id, id]);
});

test('a new topic that is cut and pasted offline keeps its place after the page is reloaded', () => {
  const party = new Party(mapOf('C\n  A\n  B'));
  const ada = party.join();
  const { id } = createSubtopic(ada.opened.topic('A'));
  // The room has the topic, but this was not confirmed to the page.
  ada.deliver(new SeededRandom(2));
  expect([...party.room.values]).not.toEqual([]);
  ada.breakLine();
  const placeOn = ({ map }: Guest) => map.getTopic(id)?.box.position;
  select(ada.map, itemOf(ada.map, id));
  cutSelected(ada.map);
  select(ada.map, 'B');
  paste(ada.map);
  expect(placeOn(party.reload(ada))).toEqual(placeOn(ada));
  expectSameMap(party);
});

test('undo returns a branch to its parent after somebody else has moved it and undone that', () => {
  const party = new Party(mapOf('C\n  A\n  B\n  D'));
  const [ada, ben] = [party.join(), party.join()];
  reparentInPlace(ada.opened.topic('A'), ada.opened.topic('B'));
  party.settle();
  reparentInPlace(ben.opened.topic('A'), ben.opened.topic('D'));
  for (const { opened } of [ben, ada]) {
    opened.stack.undo();
    party.settle();
  }
  expect(ben.opened.topic('A').parent).toBe(ben.opened.topic('C'));
  expectSameMap(party);
});

test('a branch that comes back into a map that was stored without it has the same place for everybody', () => {
  const party = new Party(mapOf('C\nF\n  F1\nG'));
  const [ada, ben] = [party.join(), party.join()];
  ada.breakLine();
  select(ada.map, 'F');
  deleteSelected(ada.map);
  ada.opened.stack.undo();
  const { map, topic } = ben.opened;
  const way = topic('F').box.center.minus(topic('G').box.center);
  reparentInPlace(topic('F1'), topic('C'));
  select(map, 'F');
  deleteSelected(map);
  // Moves it onto another topic, so that it has to go aside.
  select(map, 'G');
  shiftSelected(map, way);
  expectSameMap(party.reopen(ben));
});
