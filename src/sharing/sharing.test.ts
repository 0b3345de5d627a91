import { expect, test, vi } from 'vitest';
import { Point } from '../foundation/geometry/point.ts';
import { Guid } from '../foundation/guid.ts';
import { defined } from '../foundation/testing/defined.ts';
import { differences, stateOf } from '../history/testing/mapState.ts';
import { type MapWithHistory, openShared } from '../history/testing/openWithHistory.ts';
import { createHands } from '../interaction/machine/testing/hands.ts';
import { SPACING } from '../model/live/clearance/column.ts';
import { clipboard } from '../model/live/clipboard/clipboard.ts';
import { copySelected } from '../model/live/clipboard/copyTree.ts';
import { applyPaste } from '../model/live/clipboard/paste.ts';
import { changeText } from '../model/live/commands/changeText.ts';
import { createBoundary, createRelationship } from '../model/live/commands/createLines.ts';
import { createSubtopic, createTopicForUser } from '../model/live/commands/createTopics.ts';
import { deleteSelected } from '../model/live/commands/deleteSelected.ts';
import { toggleFolded } from '../model/live/commands/fold.ts';
import { addIcon } from '../model/live/commands/icons.ts';
import { writeNote } from '../model/live/commands/notesAndLinks.ts';
import { reparentInPlace } from '../model/live/commands/reparent.ts';
import { changeTopicImage } from '../model/live/commands/topicImages.ts';
import { edit } from '../model/live/edit.ts';
import { changeLineColor, changeTieShape } from '../model/live/formats/formats.ts';
import { changeMapStyle } from '../model/live/formats/mapStyle.ts';
import { isTopic } from '../model/live/item.ts';
import { clearSlides, recordedSlides, recordSlide } from '../model/live/items/presentations.ts';
import type { Topic } from '../model/live/items/topic.ts';
import { passSiblings } from '../model/live/placement/passSiblings.ts';
import { shiftSelected } from '../model/live/placement/shiftSelected.ts';
import { sortedByHeight } from '../model/live/placement/siblingOrder.ts';
import { mapRecord } from '../model/live/storage/saveMap.ts';
import { itemOf, select, typeTopic } from '../model/live/testing/commands.ts';
import { openTestMap } from '../model/live/testing/openTestMap.ts';
import { mapOf } from '../model/live/testing/outline.ts';
import { allItems } from '../model/live/walks.ts';
import { EditKind } from '../model/properties/edits.ts';
import { TieShape } from '../model/properties/enums.ts';
import { pictureLibraries } from '../model/properties/library/libraries.ts';
import { NewTopicKind } from '../model/properties/viewEnums.ts';
import { idOf } from '../model/records/testing/fullMap.ts';
import { type Guest, Party } from './testing/party.ts';
import { idsText, MAP_ID, placeAspect, textOfKey, textOfValue } from './values.ts';

const OUTLINE = 'C\n  A\n    A1\n  B\nF';

const look = (opened: MapWithHistory) => {
  opened.comeToRest();
  return stateOf(opened.map, { withOrder: false });
};

test('a text on the left of its parent grows to the left when it gets longer, on every page, and undo takes that back', () => {
  const { mine, theirs } = openShared(OUTLINE);
  select(mine.map, 'A');
  shiftSelected(mine.map, new Point(-300, 0).minus(mine.topic('A').box.center));
  const before = look(mine);
  const { right } = mine.topic('A').box.rect;
  changeText(mine.topic('A'), 'a text that would run into the parent');
  expect(Math.abs(mine.topic('A').box.rect.right - right)).toBeLessThan(1);
  expect(differences(look(mine), look(theirs))).toEqual([]);
  mine.stack.undo();
  expect(differences(before, look(mine))).toEqual([]);
});

test('a topic on the left of its parent stays where it is after its picture has loaded', async () => {
  const { mine, theirs } = openShared(OUTLINE);
  for (const { topic } of [mine, theirs]) topic('A').box.setPosition(new Point(-300, 0));
  select(mine.map, 'A');
  changeTopicImage(mine.map, Guid.from(pictureLibraries().ovglobal_ImagesLibrary.images[0]?.guid ?? ''));
  for (const { pictures } of [mine, theirs]) await pictures.arrive();
  const before = look(mine);
  expect(differences(before, look(theirs))).toEqual([]);
  changeTieShape(mine.map, TieShape.elbowTieShape);
  const moved = [mine, theirs].flatMap((opened) => differences(before, look(opened)));
  expect(moved.filter((line) => / [xy]: /.test(line))).toEqual([]);
});

test('after a new map style and its undo everybody has the same map', () => {
  const party = new Party(mapOf(OUTLINE));
  const [ada, ben] = [party.join(), party.join()];
  for (const { opened } of [ada, ben]) opened.topic('A').box.setPosition(new Point(-400, 0));
  look(ada.opened);
  const place = ada.opened.topic('A').box.position;
  changeMapStyle(ada.opened.map, 2);
  expect(String(ada.opened.topic('A').box.position)).not.toBe(String(place));
  party.settle();
  expect(differences(look(ada.opened), look(ben.opened))).toEqual([]);
  ada.opened.stack.undo();
  party.settle();
  expect(differences(look(ada.opened), look(ben.opened))).toEqual([]);
});

test('places of topics that a new map style only enlarges are not sent', () => {
  const party = new Party(mapOf(OUTLINE));
  const [ada, ben] = [party.join(), party.join()];
  const { map } = ada.opened;
  look(ada.opened);
  changeMapStyle(map, 2);
  const aspectOf = ({ parent }: Topic) => placeAspect(isTopic(parent) ? parent.id : MAP_ID);
  const isTold = (topic: Topic) => ada.unsent.has(textOfKey({ id: topic.id, aspect: aspectOf(topic) }));
  expect(idsText(map.topics.filter(isTold))).toBe('');
  party.settle();
  expect(differences(look(ada.opened), look(ben.opened))).toEqual([]);
});

test('undoing a new topic keeps what others have hung on it', () => {
  const { mine, theirs } = openShared(OUTLINE);
  select(mine.map, 'C');
  const topic = createTopicForUser(mine.map, NewTopicKind.child);
  const copy = defined(theirs.map.getTopic(topic?.id ?? Guid.empty));
  select(theirs.map, copy);
  const hung = createTopicForUser(theirs.map, NewTopicKind.child);
  createRelationship(theirs.map, copy, theirs.topic('A'));
  createBoundary(theirs.map, [copy]);
  mine.stack.undo();
  expect(differences(look(mine), look(theirs))).toEqual([]);
  expect(hung?.parent).toBe(copy);
  expect(mine.map.relationships.length + mine.map.boundaries.length).toBe(2);
});

test('subtopics are listed as they stand for everybody, also after others have moved some and undone that', () => {
  const { mine, theirs } = openShared('C\n  A\n  B\n  D\n  E\n  F\n    F1');
  const pass = ({ map }: MapWithHistory, name: string, to: 'up' | 'down') => {
    select(map, name);
    passSiblings(map, to);
  };
  const expectOrder = (order: string) => {
    for (const { map } of [mine, theirs]) {
      const topics = map.central?.children ?? [];
      const namesOf = (list: readonly Topic[]) => list.map(({ text }) => text.getValue()).join('');
      expect([namesOf(topics), namesOf(sortedByHeight(topics))]).toEqual([order, order]);
    }
  };
  pass(mine, 'E', 'up');
  pass(theirs, 'A', 'down');
  expectOrder('BAEDF');
  mine.stack.undo();
  expectOrder('BADEF');
  mine.stack.redo();
  expectOrder('BAEDF');
  // Somebody else has moved the same topic since: that stays.
  pass(theirs, 'E', 'up');
  mine.stack.undo();
  expectOrder('BEADF');
  // A topic that gets a new parent becomes its last subtopic, also when it is older than the others.
  reparentInPlace(mine.topic('A'), mine.topic('F'));
  for (const { topic } of [mine, theirs]) expect(topic('F').children).toEqual([topic('F1'), topic('A')]);
});

test("somebody else's icon is still there when the map is opened again", () => {
  const { mine, theirs } = openShared(OUTLINE);
  select(mine.map, 'A');
  addIcon(mine.map, Guid.from(pictureLibraries().ovglobal_IconsLibrary.icons[0]?.guid ?? ''));
  look(mine);
  look(theirs);
  expect(openTestMap(mapRecord(theirs.map)).topic('A').icons).toHaveLength(1);
});

test('a boundary that pasting has replaced is gone everywhere, also after redo', () => {
  const { mine, theirs } = openShared(OUTLINE);
  for (const name of ['A', 'B']) createBoundary(mine.map, [mine.topic(name)]);
  const [first] = mine.map.boundaries;
  if (first) select(mine.map, first);
  copySelected(mine.map);
  select(mine.map, 'B');
  if (clipboard.object) applyPaste(mine.map, clipboard.object, true);
  const counts = () => [mine, theirs].map((opened) => look(opened) && opened.topic('B').boundaries.length);
  expect(counts()).toEqual([1, 1]);
  mine.stack.undo();
  mine.stack.redo();
  expect(counts()).toEqual([1, 1]);
});

test('the topics inside a boundary can be exchanged in one edit', () => {
  const { mine, theirs } = openShared(OUTLINE);
  const { map } = mine;
  const boundary = defined(createBoundary(map, [mine.topic('A'), mine.topic('B')]));
  const before = look(mine);
  edit(map, EditKind.method_Switch_Boundary_Parents, (step) => {
    const [a, b] = [mine.topic('A'), mine.topic('B')];
    boundary.enclose([b]);
    step.addMethod(boundary, [`${a.id},${b.id}`, b.id]);
  });
  const after = look(mine);
  expect(differences(after, look(theirs))).toEqual([]);
  mine.stack.undo();
  expect(differences(before, look(mine))).toEqual([]);
  mine.stack.redo();
  expect(differences(after, look(mine))).toEqual([]);
});

test('two topics that two people hang on each other at the same moment stay in the tree', () => {
  const party = new Party(mapOf(OUTLINE));
  const [ada, ben] = [party.join().opened, party.join().opened];
  reparentInPlace(ada.topic('A'), ada.topic('B'));
  reparentInPlace(ben.topic('B'), ben.topic('A'));
  party.settle();
  for (const { map, topic } of [ada, ben]) {
    expect(allItems(map)).toHaveLength(map.topics.length);
    expect([topic('A').parent, topic('B').parent]).toEqual([topic('B'), null]);
  }
});

test('a topic that somebody edits while others delete it is stored, and stays for everybody', () => {
  const party = new Party(mapOf(OUTLINE));
  const [ada, ben] = [party.join(), party.join()];
  ada.inHand = ada.opened.topic('B');
  select(ben.opened.map, 'B');
  deleteSelected(ben.opened.map);
  party.settle();
  const isThere = () => [ada, ben].map(({ opened }) => opened.map.getTopic(idOf('B')) !== null);
  expect(isThere()).toEqual([true, false]);
  ada.shared.prepareToStore();
  party.settle();
  expect(isThere()).toEqual([true, true]);
});

test('a topic that came back for a new text hangs on its parent again when the deletion is undone', () => {
  const party = new Party(mapOf(OUTLINE));
  const [ada, ben] = [party.join(), party.join()];
  ben.inHand = ben.opened.topic('A1');
  select(ada.opened.map, 'A');
  deleteSelected(ada.opened.map);
  party.settle();
  changeText(ben.opened.topic('A1'), 'by Ben');
  ben.inHand = undefined;
  party.settle();
  const parents = () => [ada, ben].map(({ opened }) => opened.map.getTopic(idOf('A1'))?.parentTopic?.id);
  expect(parents()).toEqual([undefined, undefined]);
  ada.opened.stack.undo();
  party.settle();
  expect(parents()).toEqual([idOf('A'), idOf('A')]);
});

test.each([true, false])(
  'a line comes back with its end when others delete that end while somebody writes the label; they did not know the line: %s',
  (isUnheard) => {
    const party = new Party(mapOf(OUTLINE));
    const [ada, ben] = [party.join(), party.join()];
    if (isUnheard) ada.breakLine();
    const { map, topic } = ada.opened;
    const line = createRelationship(map, topic('A1'), topic('B'));
    const write = () =>
      edit(map, EditKind.property_Change_Relation_Text, () => line?.textNode.text.editValue('by Ada'));
    if (isUnheard) write();
    else party.settle();
    if (line) ada.inHand = line;
    select(ben.opened.map, 'A');
    deleteSelected(ben.opened.map);
    party.settle();
    if (!isUnheard) write();
    ada.inHand = undefined;
    party.settle();
    for (const { opened } of party.guests) {
      const lines = opened.map.relationships.map((each) => [
        each.textNode.text.getValue(),
        each.ref1,
        each.ref2,
      ]);
      expect(lines).toEqual([['by Ada', opened.topic('A1'), opened.topic('B')]]);
    }
  },
);

test.each(['known', 'unheard', 'heard too late'])(
  'a label that a page has left behind comes back on a new topic when others have deleted an end of its line: %s',
  (lineIs) => {
    const party = new Party(mapOf(OUTLINE));
    const [ada, ben] = [party.join(), party.join()];
    if (lineIs !== 'known') ada.breakLine();
    const line = createRelationship(ada.opened.map, ada.opened.topic('A'), ada.opened.topic('B'));
    if (lineIs === 'known') {
      party.settle();
      ada.breakLine();
      ada.work.clear();
    }
    edit(ada.opened.map, EditKind.property_Change_Relation_Text, () =>
      line?.textNode.text.editValue('by Ada'),
    );
    select(ben.opened.map, 'A');
    deleteSelected(ben.opened.map);
    if (lineIs === 'heard too late') party.room.apply(ada.document.since(party.room.state));
    ben.comeBack();
    const next = party.join();
    next.shared.resender.resendFromClosedPage(ada.unsent);
    expect(next.opened.map.topics.map(({ text }) => text.getValue())).toEqual(['C', 'B', 'F', 'by Ada']);
  },
);

test.each([true, false])(
  'a line that an undo brings back is hidden if one of its ends is in a folded branch by now: %s',
  (isFolded) => {
    const { mine, theirs } = openShared(OUTLINE);
    createRelationship(mine.map, mine.topic('A1'), mine.topic('B'));
    look(mine);
    if (!isFolded) toggleFolded(mine.topic('A'));
    look(mine);
    select(mine.map, 'B');
    deleteSelected(mine.map);
    look(mine);
    toggleFolded(theirs.topic('A'));
    mine.stack.undo();
    for (const opened of [mine, theirs]) {
      look(opened);
      expect(opened.map.relationships.map(({ isVisible }) => isVisible)).toEqual([!isFolded]);
    }
  },
);

function record({ map, fakeViewport }: MapWithHistory, place: number): void {
  fakeViewport.matrix.offsetX = place;
  recordSlide(map);
}

const slides = ({ map }: MapWithHistory) =>
  recordedSlides(map)
    .map(({ matrix }) => matrix.offsetX)
    .join();

test('undo restores removed slides, and keeps those that others have recorded meanwhile', () => {
  const { mine, theirs } = openShared(OUTLINE);
  const seen = () => [mine, theirs].map(slides);
  for (const place of [1, 2, 2]) record(mine, place);
  clearSlides(mine.map);
  expect(seen()).toEqual(['', '']);
  record(theirs, 3);
  mine.stack.undo();
  expect(seen()).toEqual(['1,2,2,3', '1,2,2,3']);
  mine.stack.undo();
  expect(seen()).toEqual(['1,2,3', '1,2,3']);
  mine.stack.redo();
  mine.stack.redo();
  expect(seen()).toEqual(['3', '3']);
});

test('slides that two people record and remove offline are all there, and come back once', () => {
  const stored = openTestMap(mapOf(OUTLINE));
  recordSlide(stored.map);
  const party = new Party(mapRecord(stored.map));
  const [ada, ben] = [party.join(), party.join()];
  const apart = (work: () => void) => {
    for (const guest of party.guests) guest.breakLine();
    work();
    party.settle();
    // Includes a page that opens the map only now.
    return new Set([...party.guests, party.join()].map(({ opened }) => slides(opened)));
  };
  const recorded = apart(() => {
    for (const place of [1, 2]) record(ada.opened, place);
    for (const place of [1, 3]) record(ben.opened, place);
  });
  expect([...recorded].map((places) => places.split(',').sort().join())).toEqual(['0,1,1,2,3']);
  expect(apart(() => [ada, ben].map(({ opened }) => clearSlides(opened.map)))).toEqual(new Set(['']));
  expect(apart(() => [ada, ben].map(({ opened }) => opened.stack.undo()))).toEqual(recorded);
});

test('slides that a page of an earlier version has sent all at once are kept beside later ones', () => {
  const party = new Party(mapOf(OUTLINE));
  const { opened } = party.join();
  record(opened, 2);
  const earlier = openTestMap();
  recordSlide(earlier.map);
  const text = JSON.stringify(earlier.map.viewPresentations[0]?.toRecord());
  const value = textOfValue({ time: 1, page: 'earlier', kind: 0, text });
  party.room.write(new Map([[textOfKey({ id: MAP_ID, aspect: 'views' }), value]]));
  party.settle();
  expect(slides(opened)).toBe('0,2');
  party.join();
  clearSlides(opened.map);
  party.settle();
  expect(party.guests.map((guest) => slides(guest.opened))).toEqual(['', '']);
  opened.stack.undo();
  party.settle();
  expect(party.guests.map((guest) => slides(guest.opened))).toEqual(['0,2', '0,2']);
});

test('a deleted topic comes back for a text that was written on it meanwhile', () => {
  const party = new Party(mapOf(OUTLINE));
  const [{ opened: ada }, { opened: ben }] = [party.join(), party.join()];
  const deleteA = () => {
    select(ben.map, 'A');
    deleteSelected(ben.map);
    party.settle();
    return [ada, ben].map(({ map }) => map.getTopic(idOf('A'))?.text.getValue());
  };
  for (const guest of party.guests) guest.breakLine();
  changeText(ada.topic('A'), 'by Ada');
  expect(deleteA()).toEqual(['by Ada', 'by Ada']);
  // By now Ben's page knows the text that it deletes.
  expect(deleteA()).toEqual([undefined, undefined]);
});

/** Ada writes on A while Ben is away, and closes her page. */
function writeAndLeave() {
  const party = new Party(mapOf(OUTLINE));
  const [ada, ben, cara] = [party.join(), party.join(), party.join()];
  ben.breakLine();
  const a = ada.opened.topic('A');
  changeText(a, 'by Ada');
  changeText(createSubtopic(a), 'below');
  ada.comeBack();
  cara.comeBack();
  const remove = ({ opened: { map } }: Guest, topic: string) => {
    select(map, itemOf(map, idOf(topic)));
    deleteSelected(map);
  };
  /** What all pages show, and one that opens the map only now. */
  const texts = () => {
    party.settle();
    const all = [...party.guests, party.join()].map(({ opened }) => opened.map.topics.map(outlineOf).sort());
    return new Set(all.map((each) => each.join()));
  };
  return { party, ben, cara, remove, texts, leave: () => party.guests.shift() };
}

const outlineOf = ({ text, parentTopic }: Topic): string =>
  (parentTopic ? `${outlineOf(parentTopic)}/` : '') + text.getValue();

test.each([
  { deleted: 'A', stays: 'C,C/B,C/by Ada,C/by Ada/below,F', isLate: false },
  { deleted: 'A', stays: 'C,C/B,C/by Ada,C/by Ada/below,F', isLate: true },
  { deleted: 'C', stays: 'F,by Ada,by Ada/below', isLate: false },
])(
  'a deletion of $deleted that was made offline gives way to a text whose writer has left; others notice that only later: $isLate',
  ({ deleted, stays, isLate }) => {
    const { ben, remove, texts, leave } = writeAndLeave();
    if (!isLate) leave();
    remove(ben, deleted);
    ben.comeBack();
    // Ada's page has closed before it heard of the deletion, but the others notice that only later.
    if (isLate) leave();
    ben.shared.showArrived();
    expect(texts()).toEqual(new Set([stays]));
    ben.opened.stack.undo();
    expect(texts()).toEqual(new Set(['C,C/B,C/by Ada,C/by Ada/A1,C/by Ada/below,F']));
    // By now Ben knows the words that he deletes.
    remove(ben, 'A');
    expect(texts()).toEqual(new Set(['C,C/B,F']));
  },
);

test.each([true, false])(
  'a topic stays deleted when one of the two people who have deleted it knew its text; that deletion holds: %s',
  (isCara) => {
    const { party, ben, cara, remove, texts, leave } = writeAndLeave();
    leave();
    party.letWin(isCara ? cara : ben);
    remove(cara, 'A');
    cara.comeBack();
    remove(ben, 'A');
    expect(texts()).toEqual(new Set(['C,C/B,F']));
  },
);

test.each([true, false])(
  'a note stays when somebody else has written one there at the same time, and then deleted the topic; the note holds: %s',
  (isAda) => {
    const party = new Party(mapOf(OUTLINE));
    const [ada, ben] = [party.join(), party.join()];
    party.letWin(isAda ? ada : ben);
    for (const guest of party.guests) guest.breakLine();
    writeNote(ada.opened.map, '<p>by Ada</p>', ada.opened.topic('A'));
    writeNote(ben.opened.map, '<p>by Ben</p>', ben.opened.topic('A'));
    select(ben.opened.map, 'A');
    deleteSelected(ben.opened.map);
    party.settle();
    for (const { opened } of party.guests) expect(opened.topic('A').note.html.getValue()).toContain('by Ada');
  },
);

test('of two people who change the same text offline, the one whose text is replaced is told', () => {
  const party = new Party(mapOf(OUTLINE));
  const guests = [party.join(), party.join()];
  for (const guest of guests) guest.breakLine();
  for (const { opened, name } of guests)
    for (const text of ['draft', name]) changeText(opened.topic('A'), text);
  party.settle();
  const [stays] = guests.map(({ opened }) => opened.topic('A').text.getValue());
  expect(guests.map(({ name, ownTextsReplaced }) => [name, ...ownTextsReplaced]).sort()).toEqual(
    guests.map(({ name }) => (name === stays ? [name] : [name, name])).sort(),
  );
});

test.each(['is there', 'has reloaded the page'])(
  'a user who overwrites a text that arrived while the text box was open is told, and so is its writer, who %s',
  (how) => {
    const party = new Party(mapOf(OUTLINE));
    const ada = party.join();
    let ben = party.join();
    const topic = ada.opened.topic('A');
    Object.assign(ada, { inHand: topic, seenText: 'A' });
    for (const text of ['draft', 'by Ben']) {
      changeText(ben.opened.topic('A'), text);
      party.settle();
    }
    if (how !== 'is there') ben = party.reload(ben);
    changeText(topic, 'by Ada');
    // When she writes again, she has seen the text that she changes.
    ada.inHand = undefined;
    party.settle();
    changeText(topic, 'by Ada again');
    party.settle();
    expect(ben.opened.topic('A').text.getValue()).toBe('by Ada again');
    expect([
      ada.othersTextsReplaced,
      ada.ownTextsReplaced,
      ben.othersTextsReplaced,
      ben.ownTextsReplaced,
    ]).toEqual([['by Ben'], [], [], ['by Ben']]);
  },
);

test('a text that its writer undoes while somebody else edits it is not reported as overwritten', () => {
  const party = new Party(mapOf(OUTLINE));
  const [ada, ben] = [party.join(), party.join()];
  changeText(ben.opened.topic('A'), 'by Ben');
  party.settle();
  const topic = ada.opened.topic('A');
  Object.assign(ada, { inHand: topic, seenText: 'by Ben' });
  ben.opened.stack.undo();
  party.settle();
  changeText(topic, 'by Ben and Ada');
  party.settle();
  expect(ben.opened.topic('A').text.getValue()).toBe('by Ben and Ada');
  expect([ada.othersTextsReplaced, ben.ownTextsReplaced]).toEqual([[], []]);
});

test.each([true, false])(
  'a new text and a new parent hold although somebody else undoes a step there at the same time, also if the undo would win: %s',
  (isUndo) => {
    const party = new Party(mapOf(OUTLINE));
    const [ada, ben] = [party.join(), party.join()];
    party.letWin(isUndo ? ben : ada);
    for (const guest of party.guests) guest.breakLine();
    changeText(ben.opened.topic('A1'), 'by Ben');
    reparentInPlace(ben.opened.topic('A1'), ben.opened.topic('B'));
    for (let i = 0; i < 2; i++) ben.opened.stack.undo();
    changeText(ada.opened.topic('A1'), 'by Ada');
    reparentInPlace(ada.opened.topic('A1'), ada.opened.topic('F'));
    party.settle();
    const told = party.guests.map(({ opened: { topic }, ownTextsReplaced }) => [
      topic('A1').text.getValue(),
      topic('A1').parentTopic === topic('F'),
      ownTextsReplaced,
    ]);
    expect(told).toEqual([0, 1].map(() => ['by Ada', true, []]));
  },
);

test.each([0, 1])(
  'the colour that somebody gives a branch stays when somebody else moves that: %i',
  (first) => {
    const party = new Party(mapOf(OUTLINE, { hasRainbowStyle: true }));
    const [ada, ben] = [party.join(), party.join()];
    for (const [at, { document }] of party.guests.entries()) document.doc.clientID = 1 + Math.abs(at - first);
    select(ada.map, 'A1');
    changeLineColor(ada.map, '0x123456');
    // The branch gets another colour by itself.
    reparentInPlace(ben.opened.topic('A1'), ben.opened.topic('C'));
    party.settle();
    const colors = party.guests.map(({ opened }) => opened.topic('A1').lineColor.getValue());
    expect(colors).toEqual(['0x123456', '0x123456']);
  },
);

test('a step can be undone and redone although somebody else has changed the same text since, and undone that', () => {
  const { mine, theirs } = openShared(OUTLINE);
  const texts = () => [mine, theirs].map(({ topic }) => topic('A').text.getValue());
  changeText(mine.topic('A'), 'mine');
  changeText(theirs.topic('A'), 'theirs');
  theirs.stack.undo();
  expect(texts()).toEqual(['mine', 'mine']);
  mine.stack.undo();
  expect(texts()).toEqual(['A', 'A']);
  changeText(theirs.topic('A'), 'theirs');
  theirs.stack.undo();
  mine.stack.redo();
  expect(texts()).toEqual(['mine', 'mine']);
});

test('rings that nobody answers hold back a dropped topic, and the changes of others, only for a while', () => {
  vi.useFakeTimers();
  try {
    const hands = createHands({}, mapOf(OUTLINE));
    const party = new Party(mapOf(OUTLINE), hands);
    const { machine, gesture, topic } = hands;
    const ben = party.join().opened;
    const placeOf = (name: string): Point => topic(name).box.center;
    machine.go('DragTopicState', topic('B'), placeOf('B'), 0, hands.keys);
    const { x, y } = placeOf('F');
    for (const name of ['drag', 'dragend'] as const) gesture(name, x, y);
    changeText(ben.topic('C'), 'Plan');
    party.settle();
    expect(topic('C').text.getValue()).toBe('C');
    vi.runAllTimers();
    party.settle();
    expect(topic('C').text.getValue()).toBe('Plan');
    expect(ben.topic('B').box.center.distanceTo(placeOf('B'))).toBeLessThan(1);
  } finally {
    vi.useRealTimers();
  }
});

test.each([
  { where: 'to the end of the column', goal: 'six', isWithRings: false, expected: '513462' },
  { where: 'between others', goal: 'four', isWithRings: false, expected: '513426' },
  { where: 'on another topic', goal: 'Night', isWithRings: false, expected: '51346' },
  {
    where: 'on another topic, where the rings are still open',
    goal: 'Night',
    isWithRings: true,
    expected: '51346',
  },
])(
  'subtopics keep the order that somebody gives them while somebody else drags one $where, and close up',
  ({ goal, isWithRings, expected }) => {
    const hands = createHands({}, mapOf('C'));
    const party = new Party(mapOf('C'), hands);
    const [dan, cleo] = [defined(party.guests[0]), party.join()];
    const [day, night] = ['Day', 'Night'].map((text) => typeTopic(hands.topic('C'), text));
    const names = ['one', 'two', 'three', 'four', 'five', 'six'];
    const topics = new Map(names.map((text) => [text, typeTopic(defined(day), text)]));
    party.settle();
    const sort = () => {
      select(cleo.map, defined(cleo.map.getTopic(defined(topics.get('five')).id)));
      for (let i = 0; i < 4; i++) passSiblings(cleo.map, 'up');
      for (const guest of [cleo, dan]) guest.comeBack();
    };
    const two = defined(topics.get('two'));
    const start: Point = two.box.center;
    hands.machine.go('DragTopicState', two, start, 0, hands.keys);
    const below = topics.get(goal)?.box.center.plus(new Point(0, 18));
    const { x, y }: Point = below ?? defined(night).box.center;
    hands.gesture('drag', x, y);
    dan.isDragging = true;
    if (!isWithRings) sort();
    dan.isDragging = false;
    hands.gesture('dragend', x, y);
    if (isWithRings) sort();
    // On the inner ring, if they are open.
    hands.gesture('tap', x + 1.5 * hands.settings.reParentMenuRadius, y);
    party.settle();
    for (const { map } of party.guests) {
      const column = sortedByHeight(defined(map.getTopic(defined(day).id)).children);
      expect(column.map(({ text }) => 1 + names.indexOf(text.getValue())).join('')).toBe(expected);
      const heights = column.map(({ box }) => Math.round(box.center.y));
      expect(heights).toEqual(heights.map((_, row) => (heights[0] ?? 0) + row * SPACING.sub));
    }
  },
);
