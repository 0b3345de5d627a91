/** What was deleted, and when it may come back. */
import { expect, test } from 'vitest';
import { Guid } from '../../foundation/guid.ts';
import { defined } from '../../foundation/testing/defined.ts';
import { SeededRandom } from '../../history/testing/draw.ts';
import { differences, stateOf } from '../../history/testing/mapState.ts';
import { cutSelected } from '../../model/live/clipboard/copyTree.ts';
import { paste } from '../../model/live/clipboard/paste.ts';
import { changeText } from '../../model/live/commands/changeText.ts';
import { createBoundary, createRelationship } from '../../model/live/commands/createLines.ts';
import { createSubtopic, createTopicForUser } from '../../model/live/commands/createTopics.ts';
import { deleteSelected } from '../../model/live/commands/deleteSelected.ts';
import { changeLinks, writeNote } from '../../model/live/commands/notesAndLinks.ts';
import { reparentInPlace } from '../../model/live/commands/reparent.ts';
import { changeTopicImage } from '../../model/live/commands/topicImages.ts';
import { edit } from '../../model/live/edit.ts';
import { changeFillColor } from '../../model/live/formats/formats.ts';
import type { Topic } from '../../model/live/items/topic.ts';
import { passSiblings } from '../../model/live/placement/passSiblings.ts';
import { selectionClear, selectOnly } from '../../model/live/selection.ts';
import { mapRecord } from '../../model/live/storage/saveMap.ts';
import { itemOf, select } from '../../model/live/testing/commands.ts';
import { fakePorts, openTestMap } from '../../model/live/testing/openTestMap.ts';
import { mapOf } from '../../model/live/testing/outline.ts';
import { EditKind } from '../../model/properties/edits.ts';
import { pictureLibraries } from '../../model/properties/library/libraries.ts';
import { NewTopicKind } from '../../model/properties/viewEnums.ts';
import { idOf } from '../../model/records/testing/fullMap.ts';
import type { UnsentValues } from '../recovery/unsentInMemory.ts';
import { type Guest, Party } from '../testing/party.ts';

/**
 * In the outline, A and B hang on C, which has no parent, so C shows up as 'C!' in the lists that
 * texts() returns. Each call makes its own party with three fresh pages. Tests that need a deeper
 * branch, or fewer people, build their Party themselves.
 */
function meet() {
  const party = new Party(mapOf('C\n  A\n  B'));
  return { party, ada: party.join(), ben: party.join(), cara: party.join() };
}

/**
 * The command deletes what is selected, so this replaces the selection of that page first. The
 * name is looked up on the guest's own page, where the topic still has to exist. Items without a
 * name in the outline are selected by their id in the tests themselves.
 */
function remove({ opened: { map, topic } }: Guest, name: string): void {
  select(map, topic(name));
  deleteSelected(map);
}

/** Closes a page without a last message. Returns what it leaves behind in the browser. */
function close(party: Party, guest: Guest): UnsentValues {
  // The guest has to be in the list still. For one that was closed before, indexOf gives -1, and
  // splice(-1, 1) would take the last guest out instead.
  party.guests.splice(party.guests.indexOf(guest), 1);
  // A copy, so that entries which the closed page adds or drops later don't change what it has
  // left.
  return new Map(guest.unsent);
}

/**
 * The work is taken up by a new guest, not by the one that was closed. Tests have to go on with
 * the returned guest, whose page has its own map and its own lists of messages.
 */
function comeAgain(party: Party, left: UnsentValues): Guest {
  const guest = party.join();
  guest.takeUp(left);
  return guest;
}

/** The texts on each page, and on one that opens the map only now. Topics without a parent have an exclamation mark. */
function texts(party: Party): string[][] {
  // Settles first, so that the newcomer opens a map on which the others have finished their
  // exchange. The newcomer stays in the party: loops over party.guests after a call of texts()
  // check that page, too.
  party.settle();
  party.join();
  // Sorted, as the order of topics on a page doesn't matter here. Capitals come before small
  // letters and an empty text before both, so a topic renamed to 'by Ada' is expected after 'B'
  // and 'C!'.
  const all = party.guests.map(({ opened }) =>
    opened.map.topics.map(({ text, parent }) => `${text.getValue()}${parent ? '' : '!'}`).sort(),
  );
  // Pages with equal lists share a key and fall together. An expected value with a single inner
  // list, such as [['B', 'C!']], therefore also says that all pages agree; if one page still had
  // A, there would be two lists.
  return [...new Map(all.map((each) => [each.join(), each])).values()];
}

test('a user hears that others have deleted the selected topic when it goes, not while they still edit it', () => {
  const { party, ada, ben } = meet();
  select(ada.map, 'A');
  ada.inHand = ada.opened.topic('A');
  remove(ben, 'A');
  party.settle();
  // The empty list alone would also fit a page that never reports anything. The same list is
  // looked at again once nothing is in hand, and has one entry then, so the message was held back
  // and not lost.
  expect(ada.takenAway).toEqual([]);
  ada.inHand = undefined;
  changeText(ada.opened.topic('B'), 'B1');
  expect(ada.takenAway).toHaveLength(1);
});

test('a topic that is cut and pasted offline is there once, with the text that others have given it meanwhile', () => {
  const { party, ada, ben } = meet();
  const { map, topic } = ben.opened;
  // The line has to break before the cut. Ada's page then still has A, and her new text and Ben's
  // move are made without knowledge of each other.
  ben.breakLine();
  select(map, topic('A'));
  cutSelected(map);
  select(map, topic('B'));
  paste(map);
  changeText(ada.opened.topic('A'), 'by Ada');
  expect(texts(party)).toEqual([['B', 'C!', 'by Ada']]);
  // texts() tells whether a topic has a parent, but not which one, so the move to B needs its own
  // check. The topic is still found as 'A' although its text is 'by Ada' by now.
  expect(ada.opened.topic('A').parent).toBe(ada.opened.topic('B'));
  // Pasting again makes a new topic.
  select(map);
  // With nothing selected, the pasted topic gets no parent and appears as 'A!'. It has the text
  // from the time of the cut, since Ada's text was written after that on another page.
  paste(map);
  expect(texts(party)).toEqual([['A!', 'B', 'C!', 'by Ada']]);
});

test.each(['stays', 'closes the page'])(
  'a topic that is cut and pasted stays, although a page that has deleted it hears of the cut first, and %s',
  (what) => {
    // Of two values written at the same time, that of the higher number holds.
    for (const numbers of [
      [1, 2],
      [2, 1],
    ]) {
      const { party, ada, cara } = meet();
      // Has to come before either page writes anything. In the first round Cara's deletion has the
      // higher number, in the second Ada's values have it; both rounds must end with the same
      // texts.
      for (const [at, { document }] of [ada, cara].entries()) document.doc.clientID = numbers[at] ?? 0;
      const { map, topic } = ada.opened;
      cara.breakLine();
      remove(cara, 'A');
      const written = topic('A');
      changeText(written, 'by Ada');
      select(map, written);
      cutSelected(map);
      // Coming back between the cut and the paste gives the room the cut alone. When Cara's page
      // then takes over what the room has, the paste is still nowhere but on Ada's page.
      ada.comeBack();
      select(map, topic('B'));
      paste(map);
      cara.document.apply(party.room.since());
      if (what === 'closes the page') {
        const left = close(party, cara);
        // The paste gets to the room before the work of Cara's closed page is taken up. Her
        // deletion, which knew neither the new text nor the paste, arrives last and must not
        // remove the topic.
        ada.comeBack();
        comeAgain(party, left);
      }
      expect(texts(party)).toEqual([['B', 'C!', 'by Ada']]);
    }
  },
);

test.each([
  ['A', 'is online again', ['A1', 'A2', 'B', 'C!']],
  ['A', 'closes the page before that', ['A1', 'A2', 'B', 'C!']],
  ['A1', 'is online again', ['A', 'B', 'C!']],
])(
  'a topic that is moved out of a branch offline outlives the deletion of the branch, but not its own: %s is deleted, and whoever has moved it %s',
  (name, what, left) => {
    const party = new Party(mapOf('C\n  A\n    A1\n      A2\n  B'));
    const [ada, ben] = [party.join(), party.join()];
    ben.breakLine();
    // Ben moves A1 without knowing of a deletion. If Ada deletes A, then A1 goes on her page
    // merely as part of that branch, so the move saves A1 and A2. If she deletes A1 itself, the
    // move doesn't count, and A2 goes with it.
    reparentInPlace(ben.opened.topic('A1'), ben.opened.topic('B'));
    remove(ada, name);
    ada.comeBack();
    if (what.startsWith('closes')) comeAgain(party, close(party, ben));
    expect(texts(party)).toEqual([left]);
    // Counts what hangs directly on B. After the deletion of A that is A1 alone, because A2 still
    // hangs on A1. The newcomer from texts() plays no part here, as Ada's page is the one looked
    // at.
    expect(ada.map.topics.filter(({ parentTopic }) => parentTopic?.text.getValue() === 'B')).toHaveLength(
      name === 'A' ? 1 : 0,
    );
  },
);

test('a branch that one drags out of another keeps its subtopics when somebody deletes that one meanwhile', () => {
  const party = new Party(mapOf('C\n  A\n    A1\n      A2\n        A3\n      A4\n  B'));
  const [ada, ben] = [party.join(), party.join()];
  ben.isDragging = true;
  // This one was deleted by itself.
  remove(ada, 'A4');
  // This step takes A1, A2 and A3 along with A, so these four are remembered as deleted together.
  // Moving A1 is work on that whole set, but A4 went in an earlier step, is not in the set, and
  // stays gone.
  remove(ada, 'A');
  for (const guest of [ada, ben]) guest.comeBack();
  reparentInPlace(ben.opened.topic('A1'), ben.opened.topic('B'));
  expect(texts(party)).toEqual([['A1', 'A2', 'A3', 'B', 'C!']]);
});

test.each(['holds it', 'is offline'])(
  'a branch that one drags out of another keeps its lines when somebody deletes that one while one %s',
  (when) => {
    const party = new Party(mapOf('C\n  A\n    A1\n      A2\n        A3\n      A4\n    A5\n  B'));
    const [ada, ben] = [party.join(), party.join()];
    const { map, topic } = ada.opened;
    createBoundary(map, [topic('A2')]);
    // Three lines start at A3 and differ in where they end: A4 is inside the branch that gets
    // moved, A5 hangs on A and goes with it, and B is not touched by the deletion.
    for (const end of ['A4', 'A5', 'B']) createRelationship(map, topic('A3'), topic(end));
    // Both pages must know the boundary and the lines before the deletion. Otherwise Ben's page
    // would lack them, and the test would be about unknown lines.
    party.settle();
    if (when === 'is offline') ben.breakLine();
    else ben.isDragging = true;
    remove(ada, 'A');
    // In the offline case Ben must not come back yet, or he would hear of the deletion before he
    // moves A1.
    for (const guest of [ada, ben]) if (guest.isOnline) guest.comeBack();
    reparentInPlace(ben.opened.topic('A1'), ben.opened.topic('B'));
    expect(texts(party)).toEqual([['A1', 'A2', 'A3', 'A4', 'B', 'C!']]);
    const nameOf = (item: unknown) => (item as Topic).text.getValue();
    for (const { map } of party.guests) {
      expect(map.boundaries.map(({ enclosed }) => enclosed.map(nameOf))).toEqual([['A2']]);
      // The line to A5 is missing because that end stays deleted with A. The other two have both
      // ends again: A4 came back with the branch, and B was there all the time.
      expect(map.relationships.map(({ ref2 }) => nameOf(ref2))).toEqual(['A4', 'B']);
    }
  },
);

test('topics can be deleted after two people have hung the end of a line on the callout of that line', () => {
  const party = new Party(mapOf('C\n  A\n  B\n  D'));
  const [ada, ben] = [party.join(), party.join()];
  const { map, topic } = ada.opened;
  select(map, defined(createRelationship(map, topic('A'), topic('B'))));
  const callout = defined(createTopicForUser(map, NewTopicKind.callout));
  party.settle();
  reparentInPlace(topic('A'), topic('D'));
  // Each of the two moves is possible on its own page. Together they close a ring: A hangs on D, D
  // on the callout, the callout belongs to the line, and the line ends at A. Whatever follows such
  // dependencies has to come to an end all the same.
  reparentInPlace(ben.opened.topic('D'), defined(ben.map.getTopic(callout.id)));
  party.settle();
  select(map, 'A', 'B', 'D');
  deleteSelected(map);
  expect(texts(party)).toEqual([['C!']]);
});

test('a topic hangs on its old parent when one user undoes its cut, and another one pastes it into a branch and deletes that', () => {
  const { party, ada, ben } = meet();
  for (const [at, guest] of [ada, ben].entries()) {
    // Ben has the higher number, so his topic holds.
    guest.document.doc.clientID = at + 1;
    guest.breakLine();
    select(guest.map, 'A');
    cutSelected(guest.map);
  }
  select(ada.map, 'B');
  paste(ada.map);
  // Deletes A as well, which was pasted into B just before. On Ada's page A is thus gone by a
  // deletion of its new branch, while Ben's undo puts it back where it was.
  remove(ada, 'B');
  ben.opened.stack.undo();
  // A has no exclamation mark, so it has a parent, and with B gone that can be nothing but C.
  expect(texts(party)).toEqual([['A', 'C!']]);
});

test('a topic stays deleted when somebody else has undone a move of it offline, also after the room has ended', () => {
  const { party, ada, ben } = meet();
  select(ada.map, 'A');
  passSiblings(ada.map, 'down');
  party.settle();
  ada.breakLine();
  // This changes A offline while Ben deletes it. If the undo counted as new work on the topic, A
  // would come back.
  ada.opened.stack.undo();
  remove(ben, 'A');
  expect(texts(party.reopen(ben))).toEqual([['B', 'C!']]);
});

test('a topic that is cut while somebody edits it is there once after it is pasted, with the new text', () => {
  const { party, ada, ben } = meet();
  const { map, topic } = ben.opened;
  // While A is in hand, Ada's page keeps it in spite of the cut that arrives. That is why the
  // topic can still be fetched, renamed and given a subtopic further down.
  ada.inHand = ada.opened.topic('A');
  select(map, topic('A'));
  cutSelected(map);
  party.guests.forEach((guest) => {
    guest.comeBack();
  });
  const written = ada.opened.topic('A');
  changeText(written, 'by Ada');
  changeText(createSubtopic(written), 'below');
  expect(texts(party)).toEqual([['B', 'C!', 'below', 'by Ada']]);
  // A is already back for Ada's text when Ben pastes. The paste has to move that topic and not add
  // another, so the texts stay as they were and the new parent is the sole difference.
  select(map, topic('B'));
  paste(map);
  expect(texts(party)).toEqual([['B', 'C!', 'below', 'by Ada']]);
  expect(ada.opened.topic('A').parent).toBe(ada.opened.topic('B'));
  ben.opened.stack.undo();
  expect(texts(party)).toEqual([['B', 'C!', 'below', 'by Ada']]);
  ben.opened.stack.redo();
  // Pasting again makes a new topic.
  select(map);
  paste(map);
  expect(texts(party)).toEqual([['A!', 'B', 'C!', 'below', 'by Ada']]);
});

test.each(['one after the other', 'while apart'])(
  'no message says that a topic is back when two people have only moved it: %s',
  (when) => {
    const { party, ada, ben } = meet();
    // The line goes with A at the cut and returns at the paste, so it would be a second item that
    // could wrongly be reported as back.
    createRelationship(ada.map, ada.opened.topic('A'), ada.opened.topic('B'));
    party.settle();
    if (when === 'while apart') ben.breakLine();
    for (const { opened } of [ada, ben]) {
      select(opened.map, opened.topic('A'));
      cutSelected(opened.map);
      select(opened.map, opened.topic('B'));
      paste(opened.map);
      // When Ben is offline nothing is exchanged inside the loop, so he cuts and pastes A without
      // having heard of Ada's move. In the other case he moves a topic that she has already moved.
      if (ben.isOnline) party.settle();
    }
    expect(texts(party)).toEqual([['A', 'B', 'C!']]);
    expect([...ada.returned, ...ben.returned]).toEqual([]);
  },
);

const IMAGE = Guid.from(pictureLibraries().ovglobal_ImagesLibrary.images[0]?.guid ?? '');

/**
 * The keys appear in test names and also pick a writing by name. Each function works on the map of
 * the topic it gets, so it has to be given the topic from the writer's own page.
 */
const WRITINGS = {
  text: (topic: Topic) => changeText(topic, 'by Ada'),
  note: (topic: Topic) => writeNote(topic.map, '<p>by Ada</p>', topic),
  link: (topic: Topic) => changeLinks(topic.map, 'http://ada.example;', [topic]),
  image: (topic: Topic) => changeTopicImage(topic.map, IMAGE, [topic]),
};

test.each(Object.entries(WRITINGS))(
  'what is written offline stays gone when its writer has deleted the topic since: a %s',
  (_, write) => {
    const { party, ada } = meet();
    ada.breakLine();
    write(ada.opened.topic('A'));
    // Ada's deletion comes after her own writing and therefore knows it. Both leave the page
    // together as unsent work, and taking up the first without the second would bring the topic
    // back.
    remove(ada, 'A');
    comeAgain(party, close(party, ada));
    expect(texts(party)).toEqual([['B', 'C!']]);
  },
);

test('a deleted topic stays gone when somebody else has only cleared its text meanwhile', () => {
  const { party, ada, ben } = meet();
  ada.breakLine();
  remove(ada, 'A');
  // The new text is unknown to Ada's deletion, as any other change would be, but it is empty, so
  // there are no words to save.
  changeText(ben.opened.topic('A'), '');
  party.settle();
  ada.shared.prepareToStore();
  expect(texts(party)).toEqual([['B', 'C!']]);
});

test.each(
  (['link', 'image'] as const).flatMap((what) =>
    ['stays', 'has left', 'left without a line'].map((how) => [what, how] as const),
  ),
)(
  'a new %s outlives the deletion of its topic by somebody who did not know it, and its writer %s',
  (what, how) => {
    const { party, ada, ben } = meet();
    ben.breakLine();
    if (how === 'left without a line') ada.breakLine();
    WRITINGS[what](ada.opened.topic('A'));
    remove(ben, 'A');
    const left = how === 'stays' ? undefined : close(party, ada);
    // Gives the room what Ada's document has beyond the room's own state. Her closed page never
    // hears of that, so the same writing also stays in her unsent work and is taken up a second
    // time below.
    if (how === 'has left') party.room.apply(ada.document.since(party.room.state));
    // The deletion spreads first. The work that was left behind then meets a party in which the
    // topic is already gone.
    party.settle();
    if (left) comeAgain(party, left);
    party.settle();
    const found = party.guests.map(({ map }) =>
      map.topics.map(({ link, imageId }) => (what === 'link' ? link : imageId).getValue()),
    );
    const expected = what === 'link' ? 'http://ada.example;' : IMAGE;
    // Exactly one topic per page may have it. None would mean that the writing is lost, and two
    // that the copy from the room and the one from the unsent work were both put on a topic.
    for (const each of found) expect(each.filter((value) => value === expected)).toHaveLength(1);
  },
);

test('a text that has arrived before its page closes does not come back when others have deleted the topic', () => {
  const { party, ada, ben } = meet();
  changeText(ada.opened.topic('A'), 'by Ada');
  // Passes messages on until the text is on all three pages, but does not settle, so that Ada's
  // page need not have learned that it arrived. The fixed seed makes each run take the same
  // course.
  while (party.guests.some(({ opened }) => opened.topic('A').text.getValue() !== 'by Ada'))
    for (const each of party.guests) party.handOn(each.deliver(new SeededRandom(2)), each);
  const left = close(party, ada);
  // Makes sure that the closed page still held something as unsent. With nothing left behind,
  // there would be nothing that could come back, and the test would pass without showing anything.
  expect(left.size).toBeGreaterThan(0);
  remove(ben, 'A');
  party.settle();
  const next = party.next(ben);
  comeAgain(next, left);
  expect(texts(next)).toEqual([['B', 'C!']]);
});

test('a lost text comes back on a new topic only once', () => {
  const { party, ada, ben } = meet();
  ada.breakLine();
  changeText(ada.opened.topic('A'), 'by Ada');
  const left = close(party, ada);
  remove(ben, 'A');
  party.settle();
  const again = comeAgain(party, left);
  expect(again.savedWords).toEqual(['by Ada']);
  party.settle();
  expect(ben.returned).toEqual(['by Ada']);
  // Looked up by its text, because the words are on a new topic with another id. The old one,
  // which 'A' would stand for, is still deleted.
  const found = defined(again.opened.map.topics.find(({ text }) => text.getValue() === 'by Ada'));
  select(again.opened.map, found);
  deleteSelected(again.opened.map);
  // The user has now deleted the rescued topic knowingly. Closing and opening the page once more
  // must not treat the old text as lost again.
  comeAgain(party, close(party, again));
  expect(texts(party)).toEqual([['B', 'C!']]);
});

test.each(['text', 'note'])(
  'a lost %s that comes back leaves the old topic to somebody who has written there, and cut and pasted it',
  (what) => {
    const { party, ada, ben } = meet();
    const write = ({ map, opened }: Guest, words: string) =>
      what === 'text'
        ? changeText(opened.topic('A'), words)
        : writeNote(map, `<p>${words}</p>`, opened.topic('A'));
    ben.breakLine();
    write(ben, 'by Ben');
    const left = close(party, ben);
    write(ada, 'by Ada');
    const { map, topic } = ada.opened;
    select(map, topic(idOf('A')));
    cutSelected(map);
    ada.comeBack();
    // The room has the cut, but the paste is made without a line. Ben's words are therefore taken
    // up while A looks deleted, and Ada's paste claims the old topic afterwards.
    ada.breakLine();
    select(map, topic('B'));
    paste(map);
    comeAgain(party, left);
    party.settle();
    const words = map.topics.flatMap(({ text, note }) => [text.getValue(), note.html.getValue()]).join();
    // Both words have to be somewhere in Ada's map. On which topic each of them ends up is left
    // open here.
    for (const each of ['by Ada', 'by Ben']) expect(words).toContain(each);
  },
);

test('a lost text is on the same new topic for everybody when somebody has undone the deletion of the old one offline', () => {
  const { map, topic } = openTestMap('C\n  A\n  B');
  select(map, 'A');
  changeFillColor(map, '0x123456');
  const party = new Party(mapRecord(map));
  const [ada, ben, cara] = [party.join(), party.join(), party.join()];
  // What arrives at Cara's page has to wait.
  cara.isDragging = true;
  ben.breakLine();
  changeText(ben.opened.topic('A'), 'by Ben');
  const left = close(party, ben);
  remove(ada, 'A');
  ada.comeBack();
  ada.breakLine();
  // The value of the page with the higher number holds.
  ada.document.doc.clientID = 1;
  ada.opened.stack.undo();
  comeAgain(party, left).comeBack();
  // Cara hears first of the new topic with the rescued text, then Ada sends her undo, and Cara
  // hears of that last. On Ada's page the undo comes before the rescued text, so the two get the
  // same news in opposite order.
  for (const guest of [cara, ada, cara]) guest.comeBack();
  party.settle();
  const colors = party.guests.map(({ map }) => map.getTopic(topic('A').id)?.fillColor.getUserValue());
  // The topic serves for its id alone, as it belongs to the map from which the party was made. Any
  // colour will do, or a missing topic, as long as all pages have the same. The joined list is the
  // message if they differ.
  expect(new Set(colors).size, colors.join()).toBe(1);
});

test('words stay on a topic that was cut and pasted just before the page closed, although somebody else had deleted it offline', () => {
  const { party, ada, ben } = meet();
  ben.breakLine();
  remove(ben, 'A');
  changeText(ada.opened.topic('A'), 'by Ada');
  ada.comeBack();
  select(ada.map, ada.opened.topic('A'));
  cutSelected(ada.map);
  ada.comeBack();
  select(ada.map, 'B');
  // The text and the cut were each passed on, but the paste is followed by no exchange. It gets to
  // the others through the unsent work alone, after Ben's deletion has come in.
  paste(ada.map);
  const left = close(party, ada);
  ben.comeBack();
  comeAgain(party, left);
  expect(texts(party)).toEqual([['B', 'C!', 'by Ada']]);
});

test('a lost note comes back on a new topic with the text of the old one', () => {
  const { party, ada, ben } = meet();
  ada.breakLine();
  writeNote(ada.opened.map, '<p>by Ada</p>', ada.opened.topic('A'));
  const left = close(party, ada);
  remove(ben, 'A');
  party.settle();
  // The words that are reported are the text of the topic, although it was the note that got lost:
  // the new topic takes over 'A' so that the note can be recognized. It hangs nowhere, hence 'A!'
  // below.
  expect(comeAgain(party, left).savedWords).toEqual(['A']);
  expect(texts(party)).toEqual([['A!', 'B', 'C!']]);
});

test.each([0, 1, 2])(
  'a text comes back when two people have deleted its topic without knowing it: %s of the two have left',
  (gone) => {
    const { party, ada, ben, cara } = meet();
    for (const each of [ben, cara]) each.breakLine();
    changeText(ada.opened.topic('A'), 'by Ada');
    ada.comeBack();
    close(party, ada);
    for (const each of [ben, cara]) remove(each, 'A');
    // With 0 both Ben and Cara stay, with 1 Ben leaves, with 2 nobody is left. In that last case
    // the page that texts() adds is alone and has to find the text and the two deletions in what
    // the room has.
    for (const each of [ben, cara].slice(0, gone)) {
      party.room.apply(each.document.since(party.room.state));
      close(party, each);
    }
    expect(texts(party)).toEqual([['B', 'C!', 'by Ada']]);
  },
);

test.each([1, 2])(
  'a new text stays, or its writer is told, when somebody offline has changed it, too, and deleted the topic: %s',
  (first) => {
    const { party, ada, ben } = meet();
    // The text of the page with the higher number holds.
    ada.document.doc.clientID = first;
    // The numbers are 1 and 2 or the other way round, so each of the two texts holds in one of the
    // runs. They are set before anything is written.
    ben.document.doc.clientID = 3 - first;
    for (const each of [ada, ben]) each.breakLine();
    changeText(ada.opened.topic('A'), 'by Ada');
    changeText(ben.opened.topic('A'), 'by Ben');
    remove(ben, 'A');
    const [seen = []] = texts(party);
    // Either outcome is right: the text is on the map, or Ada is told that it was replaced. What
    // must not happen is that it disappears without a word.
    expect([...seen, ...ada.ownTextsReplaced]).toContain('by Ada');
  },
);

test.each([1, 2])(
  'of two texts written at once, people are told of the replaced one although its writer has left: %s',
  (first) => {
    const { party, ada, ben } = meet();
    // The text of the page with the higher number holds.
    ada.document.doc.clientID = first;
    ben.document.doc.clientID = 3 - first;
    ben.breakLine();
    changeText(ada.opened.topic('A'), 'by Ada');
    ada.comeBack();
    close(party, ada);
    changeText(ben.opened.topic('A'), 'by Ben');
    const [seen = []] = texts(party);
    // The exact list matters. One of the texts is on the map and the other in one of Ben's two
    // lists, depending on whose number is higher; four entries also mean that the replaced text is
    // reported once and not twice.
    expect([...seen, ...ben.othersTextsReplaced, ...ben.ownTextsReplaced].sort()).toEqual([
      'B',
      'C!',
      'by Ada',
      'by Ben',
    ]);
  },
);

test.each([1, 2])(
  'of two texts written at once, people are told of the replaced one although all have left and the map was saved: %s',
  (first) => {
    const { party, ada, ben, cara } = meet();
    // The text of the page with the higher number holds.
    ada.document.doc.clientID = first;
    ben.document.doc.clientID = 3 - first;
    const writers = { 'by Ada': ada, 'by Ben': ben };
    const left = Object.entries(writers).map(([text, writer]) => {
      changeText(writer.opened.topic('A'), text);
      // The room has it, but the page closes before it knows.
      party.room.apply(writer.document.since(party.room.state));
      return close(party, writer);
    });
    cara.comeBack();
    // The next party starts from Cara's map, which she has brought up to date just before. The
    // writers' unsent work meets a map in which one of the two texts has already been replaced.
    const next = party.next(cara);
    for (const work of left) comeAgain(next, work);
    const [seen = []] = texts(next);
    // Collected from all pages of the next party, since either writer's returning page may be the
    // one to tell. The exact list below allows for one report in total.
    const told = next.guests.flatMap(({ ownTextsReplaced }) => ownTextsReplaced);
    expect([...seen, ...told].sort()).toEqual(['B', 'C!', 'by Ada', 'by Ben']);
  },
);

test('a text that was sent again since an undo had replaced it does not overwrite a later one when its page has closed', () => {
  const { party, ada, ben } = meet();
  party.letWin(ada);
  changeText(ada.opened.topic('A'), 'first');
  party.settle();
  ben.breakLine();
  changeText(ben.opened.topic('A'), 'by Ben');
  ada.opened.stack.undo();
  ada.comeBack();
  // The page hears of the undo, but what it answers is lost.
  ben.document.apply(party.room.since());
  const left = close(party, ben);
  changeText(ada.opened.topic('A'), 'by Ada');
  const next = party.next(ada);
  const again = comeAgain(next, left);
  expect(texts(next)).toEqual([['B', 'C!', 'by Ada']]);
  // Ben's text is older than what Ada wrote after her undo, so it must not take the place of hers.
  // The page that takes up his work reports it instead, and it isn't lost silently.
  expect(again.ownTextsReplaced).toEqual(['by Ben']);
});

test('a note that nobody has received comes back although others have changed the topic before they deleted it', () => {
  const { party, ada, ben } = meet();
  ben.breakLine();
  writeNote(ben.opened.map, '<p>by Ben</p>', ben.opened.topic('A'));
  const left = close(party, ben);
  changeText(ada.opened.topic('A'), 'by Ada');
  remove(ada, 'A');
  party.settle();
  // Read without settling first: the page that takes up the note has to have it at once, before
  // any exchange with the others.
  const notes = comeAgain(party, left).opened.map.topics.map(({ note }) => note.html.getValue());
  expect(notes.join()).toContain('by Ben');
});

test('a text that is written offline comes back although others have added a note, deleted the topic and left', () => {
  const { party, ada, ben } = meet();
  ben.breakLine();
  changeText(ben.opened.topic('A'), 'by Ben');
  // Ada knows this note when she deletes the topic, so it is no reason to bring the topic back. It
  // must not hide Ben's text either, which her deletion did not know.
  writeNote(ada.opened.map, '<p>by Ada</p>', ada.opened.topic('A'));
  remove(ada, 'A');
  ada.comeBack();
  close(party, ada);
  expect(texts(party)).toEqual([['B', 'C!', 'by Ben']]);
});

test.each(['somebody who knew the topic', 'somebody who has taken back a note there since', 'a newcomer'])(
  'a text that a deletion did not know is saved although its writer is offline: by %s',
  (who) => {
    const { party, ada, ben, cara } = meet();
    ben.breakLine();
    changeText(ada.opened.topic('A'), 'by Ada');
    for (const each of [ada, cara]) each.comeBack();
    ada.breakLine();
    if (who.includes('taken back')) {
      writeNote(cara.opened.map, '<p>by Cara</p>', cara.opened.topic('A'));
      // The note is gone again, but writing it and taking it back are the latest changes to the
      // topic. Ada's text has to be found behind them.
      cara.opened.stack.undo();
    }
    remove(ben, 'A');
    ben.comeBack();
    const saving = who === 'a newcomer' ? party.join() : cara;
    saving.comeBack();
    // Ada's page would bring her text back itself, but she is offline and the map is about to be
    // saved. Getting ready for that therefore has to bring back the topic on a page that has
    // neither written the text nor deleted it.
    saving.shared.prepareToStore();
    expect(texts(party.next(saving))).toEqual([['B', 'C!', 'by Ada']]);
  },
);

test('a text that a deletion did not know comes back after its writer and whoever has deleted it have left', () => {
  const { party, ada, ben, cara } = meet();
  ben.breakLine();
  changeText(ada.opened.topic('A'), 'by Ada');
  for (const each of [ada, cara]) each.comeBack();
  ada.breakLine();
  remove(ben, 'A');
  ben.comeBack();
  cara.comeBack();
  // From here on Cara is the last one there. As long as the other two were present, the topic
  // could be left to them.
  for (const each of [ada, ben]) close(party, each);
  cara.endDrag();
  expect(texts(party)).toEqual([['B', 'C!', 'by Ada']]);
});

test('of two texts written at once, others are told of the replaced one when both writers have left', () => {
  const { party, ada, ben, cara } = meet();
  const written = [ada, ben].map((each) => {
    changeText(each.opened.topic('A'), `by ${each.name}`);
    // Each change is taken out before either has got to the room, so neither writer knows the
    // other's text. They are handed on after both pages have closed.
    return each.document.since(party.room.state);
  });
  for (const each of [ada, ben]) close(party, each);
  for (const update of written) party.room.apply(update);
  party.handOn(written, ada);
  cara.comeBack();
  const [seen = []] = texts(party);
  // One text is on Cara's map and the other in her list of replaced ones. Which is which is left
  // open, as no numbers are set here.
  expect([...seen, ...cara.othersTextsReplaced]).toEqual(
    expect.arrayContaining([`by ${ada.name}`, `by ${ben.name}`]),
  );
});

test('a selected topic that others delete is selected again when it comes back, unless the selection has changed', () => {
  const { party, ada, ben } = meet();
  const { map, topic, stack } = ben.opened;
  const selected = () => ada.opened.map.selectedItems.map((item) => (item as Topic).text.getValue());
  select(ada.opened.map, ada.opened.topic('A'), ada.opened.topic('B'));
  select(map, topic('A'));
  cutSelected(map);
  party.settle();
  expect(selected()).toEqual(['B']);
  expect(ada.takenAway).toHaveLength(1);
  select(map, topic('B'));
  paste(map);
  party.settle();
  expect(selected()).toEqual(['A', 'B']);

  // Both topics at once.
  select(map, topic('A'));
  // Cut and paste reach Ada in one go this time. A is never seen to go, so it stays selected, and
  // the count of messages remains at the one from the first cut.
  cutSelected(map);
  select(map, topic('C'));
  paste(map);
  party.settle();
  expect(selected()).toEqual(['A', 'B']);
  expect(ada.takenAway).toHaveLength(1);

  remove(ben, 'A');
  party.settle();
  // Ada selects something else while A is gone. Her own later choice has to outlast the return of
  // A, which would otherwise be selected again.
  select(ada.opened.map, ada.opened.topic('C'));
  stack.undo();
  party.settle();
  expect(selected()).toEqual(['C']);

  // As by a click on an empty place, where the next topic is to be.
  remove(ben, 'C');
  party.settle();
  selectionClear(ada.opened.map);
  stack.undo();
  party.settle();
  expect(selected()).toEqual([]);

  // The map itself is in use, as when its panel is open.
  select(ada.opened.map, ada.opened.topic('B'));
  remove(ben, 'B');
  party.settle();
  // Ada has not touched the selection since B went, yet B must not be selected again, because the
  // map itself is what she has in hand.
  ada.inHand = ada.opened.map;
  stack.undo();
  party.settle();
  expect(selected()).toEqual([]);
});

test('only the user who has deleted an item that others still edit is told that it is back', () => {
  const { party, ada, ben, cara } = meet();
  const line = createRelationship(ada.map, ada.opened.topic('A'), ada.opened.topic('B'));
  // A topic that returns is reported with its text, so clearing that shows that one without any
  // words is reported as well. Ben's list then has 'by Ada' for the line and an empty entry for A.
  changeText(ada.opened.topic('A'), '');
  party.settle();
  for (const id of [line?.id, idOf('A')]) {
    // Done anew in each round, as the settling at its end has joined the pages again. Ben's
    // deletion and Ada's writing must not know of each other.
    ada.breakLine();
    const item = id && ben.map.getItem(id);
    if (item) selectOnly(ben.map, item);
    deleteSelected(ben.map);
    const name = () => line?.textNode.text.editValue('by Ada');
    if (id === line?.id) edit(ada.map, EditKind.property_Change_Relation_Text, name);
    else WRITINGS.note(ada.opened.topic('A'));
    party.settle();
  }
  expect(ben.returned).toEqual(['by Ada', '']);
  expect([...ada.returned, ...cara.returned]).toEqual([]);
  ben.opened.stack.undo();
  expect(ben.undeleted).toEqual([line?.id, idOf('A')]);
});

test.each([1, 2])(
  'an undone deletion is not reported as an item that others were editing: whose deletion holds is chance %i',
  (client) => {
    const party = new Party(mapOf('C\n  A\n    A1'));
    const [ada, ben] = [party.join(), party.join()];
    ada.document.doc.clientID = client;
    ben.document.doc.clientID = 3 - client;
    ben.breakLine();
    remove(ben, 'A1');
    remove(ada, 'A');
    party.settle();
    // Also brings back A1, which Ben had deleted himself and still has a record of. His page drops
    // the record, but must not count A1 as returned, as nobody was working there.
    ada.opened.stack.undo();
    party.settle();
    expect(ben.returned).toEqual([]);
  },
);

test('a user is told when others delete what was written a moment ago', () => {
  const { party, ada, ben } = meet();
  changeText(ada.opened.topic('B'), 'read');
  // Sets the text of B apart from the later ones. When both topics are deleted, the words on A
  // still count as new, and 'read' does not.
  party.letTimePass(5000);
  changeText(ada.opened.topic('A'), 'by Ada');
  writeNote(ada.map, '<p>Her note</p>', ada.opened.topic('A'));
  changeLinks(ada.map, 'https://ada.example;', [ada.opened.topic('A')]);
  select(ada.map, ada.opened.topic('A'), ada.opened.topic('B'));
  party.settle();
  for (const name of ['A', 'B']) remove(ben, name);
  party.settle();
  // The three writings on A come as link, note and text, and the link has lost its closing
  // semicolon. B appears just in the other list, as a selected topic that was taken away, and A is
  // not reported there a second time.
  expect(ada.deletedUnread).toEqual(['https://ada.example', expect.stringContaining('Her note'), 'by Ada']);
  expect(ada.takenAway).toEqual([idOf('B')]);
  expect(ben.deletedUnread).toEqual([]);
});

test('the automatic text of a new topic is neither reported nor brought back when others delete the topic', () => {
  const party = new Party(mapOf('C\n  A', { mapStyles: fakePorts().ports.styles.startStyle() }));
  const [ada, ben] = [party.join(), party.join()];
  const { id } = createSubtopic(ada.opened.topic('A'));
  changeText(ada.opened.topic(id), 'by Ada');
  // Takes back the typed text, but not the creation, which was a step of its own. The subtopic
  // remains, with the text that it was made with.
  ada.opened.stack.undo();
  party.room.apply(ada.document.since());
  ben.comeBack();
  remove(ben, 'A');
  ben.comeBack();
  ada.document.apply(party.room.since());
  expect(ada.deletedUnread).toEqual([]);
  // Nor does it come back when the page is closed and opened again.
  comeAgain(party, close(party, ada));
  expect(texts(party)).toEqual([['C!']]);
});

test('a user who deletes what somebody has just written is told of it when the writer has left', () => {
  const { party, ada, ben, cara } = meet();
  changeText(ada.opened.topic('B'), 'read');
  party.letTimePass(5000);
  writeNote(ada.map, '<p>Her note</p>', ada.opened.topic('A'));
  party.settle();
  close(party, ada);
  for (const name of ['A', 'B']) remove(ben, name);
  party.settle();
  // The note on A is reported and the older text of B is not. Ben gets the message because he has
  // deleted the topic and its writer can't be told any more; Cara has done nothing and hears
  // nothing.
  expect(ben.deletedUnread).toEqual([expect.stringContaining('Her note')]);
  expect(cara.deletedUnread).toEqual([]);
});

test('a user hears only once that others have deleted a new text, also after undoing it', () => {
  const { party, ada, ben } = meet();
  const made = createSubtopic(ada.opened.topic('A'));
  changeText(made, 'by Ada');
  party.settle();
  select(ben.map, ben.opened.topic(made.id));
  deleteSelected(ben.map);
  party.settle();
  // Two steps, one for the text and one for the creation. Neither may bring a second report of the
  // same words.
  for (let i = 0; i < 2; i++) ada.opened.stack.undo();
  expect(ada.deletedUnread).toEqual(['by Ada']);
});

test.each(['paste', 'undo'])(
  'a subtopic whose deletion is undone hangs on its parent again when somebody else brings that back by %s',
  (way) => {
    const party = new Party(mapOf('C\n  A\n    A1\n  B'));
    const [ada, ben] = [party.join(), party.join()];
    remove(ben, 'A1');
    party.settle();
    const { map, topic, stack } = ada.opened;
    select(map, topic('A'));
    cutSelected(map);
    party.settle();
    // A1 is back now, but A, on which it hung, is cut. The connection has to be kept until A
    // returns, by whichever way.
    ben.opened.stack.undo();
    party.settle();
    select(map, topic('B'));
    if (way === 'undo') stack.undo();
    else paste(map);
    party.settle();
    party.join();
    for (const { opened } of party.guests) {
      expect(opened.topic('A1').parent).toBe(opened.topic('A'));
      // Compares the whole state with Ada's map and not just the parent. The page that has joined
      // last is included, so what the room holds has to give the same result.
      expect(differences(stateOf(map), stateOf(opened.map))).toEqual([]);
    }
  },
);

// The first two entries say how the work of Ada and Ben gets out: 'arrived' means that the room
// has it, 'left behind' that it is in their unsent work alone. When saved, a new party starts from
// Cara's map. In the last case Ben knows the line, and his deletion of B takes it along.
test.each([
  { line: 'arrived', deletion: 'arrived', isSaved: false },
  { line: 'arrived', deletion: 'arrived', isSaved: true },
  { line: 'arrived', deletion: 'left behind', isSaved: false },
  { line: 'arrived', deletion: 'left behind', isSaved: true },
  { line: 'left behind', deletion: 'arrived', isSaved: false },
  { line: 'arrived', deletion: 'arrived', isSaved: true, isDeletedWithLine: true },
])(
  'the label of a line stays when somebody who did not know it has deleted an end of the line, and both have left: %o',
  ({ line, deletion, isSaved, isDeletedWithLine }) => {
    const { party, ada, ben, cara } = meet();
    const named = createRelationship(ada.map, ada.opened.topic('A'), ada.opened.topic('B'));
    // Ben knows the line, but not its label. Cara never gets the line.
    if (isDeletedWithLine) for (const guest of [ada, ben]) guest.comeBack();
    const name = () => named?.textNode.text.editValue('by Ada');
    edit(ada.map, EditKind.property_Change_Relation_Text, name);
    remove(ben, 'B');
    for (const [{ document }, how] of [
      [ada, line],
      [ben, deletion],
    ] as const)
      if (how === 'arrived') party.room.apply(document.since(party.room.state));
    const left = [ada, ben].map((guest) => close(party, guest));
    if (isSaved) {
      cara.comeBack();
      cara.shared.prepareToStore();
      cara.comeBack();
    }
    const next = isSaved ? party.next(cara) : party;
    const guests = left.map((work) => comeAgain(next, work));
    next.settle();
    for (const { map } of guests) {
      // The label may have come back on its line or have been rescued onto a topic. Both are fine,
      // so the words of both kinds of item are searched.
      const words = [
        ...map.topics.map(({ text }) => text),
        ...map.relationships.map((each) => each.textNode.text),
      ];
      expect(words.map((text) => text.getValue())).toContain('by Ada');
    }
  },
);

test('a label stays gone when its writer and somebody who did not know it have deleted the line before the map is saved', () => {
  const { party, ada, ben, cara } = meet();
  party.letWin(ben);
  const line = defined(createRelationship(ada.map, ada.opened.topic('A'), ada.opened.topic('B')));
  for (const guest of [ada, ben]) guest.comeBack();
  edit(ada.map, EditKind.property_Change_Relation_Text, () => line.textNode.text.editValue('by Ada'));
  // Two deletions of B with different knowledge: Ada has written the label herself and deletes it
  // knowingly, Ben has not heard of it. His deletion alone would be a reason to bring the line
  // back, but hers settles that the label is not wanted.
  for (const guest of [ada, ben]) remove(guest, 'B');
  for (const { document } of [ada, ben]) party.room.apply(document.since(party.room.state));
  const left = close(party, ada);
  cara.comeBack();
  cara.shared.prepareToStore();
  const next = party.next(cara);
  comeAgain(next, left);
  expect(texts(next)).toEqual([['A', 'C!']]);
});

test('a new label that arrives after the room has ended stays, although others had deleted an end of its line', () => {
  const { party, ada, ben, cara } = meet();
  const named = createRelationship(ada.map, ada.opened.topic('A'), ada.opened.topic('B'));
  const name = (text: string) =>
    edit(ada.map, EditKind.property_Change_Relation_Text, () => named?.textNode.text.editValue(text));
  name('draft');
  party.settle();
  for (const each of [ada, ben]) each.breakLine();
  // Ben knows the line with the label 'draft' and deletes its end at the same time. The line is
  // therefore not new to his deletion, but this later label is.
  name('by Ada');
  remove(ben, 'B');
  const next = party.reopen(cara);
  const [writer, saving] = next.guests as [Guest, Guest];
  // Hands over the writer's changes without letting the pages exchange anything else, so it falls
  // to the saving page to notice that the label needs its line and both ends.
  next.room.apply(writer.document.since(next.room.state));
  saving.comeBack();
  saving.shared.prepareToStore();
  const { map } = next.next(saving).join();
  expect(map.relationships.map(({ textNode }) => textNode.text.getValue())).toEqual(['by Ada']);
});

test('a line with a new label stays when somebody else has deleted it with one of its ends', () => {
  const { party, ada, ben, cara } = meet();
  const line = createRelationship(ada.map, ada.opened.topic('A'), ada.opened.topic('B'));
  party.settle();
  const name = () => line?.textNode.text.editValue('by Ada');
  edit(ada.map, EditKind.property_Change_Relation_Text, name);
  remove(ben, 'B');
  for (const { document } of [ada, ben]) party.room.apply(document.since(party.room.state));
  close(party, ada);
  // Ben would bring it back, but the map is saved before he hears of the name.
  cara.comeBack();
  cara.shared.prepareToStore();
  const { map } = party.next(cara).join();
  expect(map.relationships.map(({ textNode }) => textNode.text.getValue())).toEqual(['by Ada']);
});

test('what a page has made and deleted before it closed stays gone, but not a line that others have named meanwhile', () => {
  const { party, ada, ben } = meet();
  const { map, topic } = ada.opened;
  createRelationship(map, topic('A'), topic('B'));
  const made = createSubtopic(topic('C'));
  // The others get both, but the page closes before it hears of that.
  party.room.apply(ada.document.since(party.room.state));
  ben.comeBack();
  const [line] = ben.map.relationships;
  edit(ben.map, EditKind.property_Change_Relation_Text, () => line?.textNode.text.editValue('by Ben'));
  select(map, made);
  deleteSelected(map);
  remove(ada, 'B');
  // The next party is made from Ben's map before Ada's page closes, as arguments are evaluated
  // from left to right. Her two deletions then arrive as unsent work: the one of the new subtopic
  // holds, the one of B gives way to Ben's label.
  const later = comeAgain(party.next(ben), close(party, ada)).map;
  expect(later.relationships.map(({ textNode }) => textNode.text.getValue())).toEqual(['by Ben']);
  expect(later.topics.map(({ text }) => text.getValue())).toEqual(['C', 'A', 'B']);
});

test.each(['stays', 'is reloaded, and closes'])(
  'a line with a label is saved although somebody who did not know it has deleted an end, and the page of its writer %s',
  (what) => {
    const { party, ada, ben, cara } = meet();
    for (const guest of party.guests) guest.breakLine();
    const line = createRelationship(ada.map, ada.opened.topic('A'), ada.opened.topic('B'));
    const name = () => line?.textNode.text.editValue('by Ada');
    edit(ada.map, EditKind.property_Change_Relation_Text, name);
    remove(ben, 'B');
    // After a reload the writer is a new guest, and the line and label exist there through the
    // unsent work. The comparison with ada below tells the two cases apart.
    const writer = what === 'stays' ? ada : comeAgain(party, close(party, ada));
    for (const { document } of [writer, ben]) party.room.apply(document.since(party.room.state));
    if (writer !== ada) for (const guest of [writer, ben]) close(party, guest);
    cara.comeBack();
    cara.shared.prepareToStore();
    const { map } = party.next(cara).join();
    expect(map.relationships.map(({ textNode }) => textNode.text.getValue())).toEqual(['by Ada']);
  },
);

test('a topic stays deleted when the map is saved after an undo has brought back the other end of its line', () => {
  const { party, ada, ben } = meet();
  const line = createRelationship(ada.map, ada.opened.topic('A'), ada.opened.topic('B'));
  const name = () => line?.textNode.text.editValue('by Ada');
  edit(ada.map, EditKind.property_Change_Relation_Text, name);
  remove(ada, 'A');
  party.settle();
  remove(ben, 'B');
  party.settle();
  // A returns, but its line can't show without B. The page tells the others that such a line
  // waits, along with the work on it that is already known. The old label is thus no news when the
  // map is saved, and B is not brought back for it.
  ada.opened.stack.undo();
  party.settle();
  for (const { shared } of party.guests) shared.prepareToStore();
  expect(texts(party)).toEqual([['A', 'C!']]);
});

test('a topic that no page has any more comes back with its text, its colour and its parent', () => {
  const stored = mapOf('C\n  A\n    A1\n  B\n  D');
  for (const topic of stored.topics) topic.fillColor = '0xff0000';
  const party = new Party(stored);
  const [ada, ben, cara] = [party.join(), party.join(), party.join()];
  const { map, topic, stack } = ben.opened;
  select(map, topic('A'));
  cutSelected(map);
  select(map, topic('D'));
  paste(map);
  // The undo leaves the topic cut, and then the page closes.
  stack.undo();
  for (const guest of [ben, cara]) guest.comeBack();
  // Ada has not heard of the cut and hangs B on A1, which is gone for the others. Bringing back
  // B's new place needs A1, and that needs A.
  reparentInPlace(ada.opened.topic('B'), ada.opened.topic('A1'));
  party.room.apply(ada.document.since(party.room.state));
  for (const guest of [ada, ben]) close(party, guest);
  expect(texts(party)).toEqual([['A', 'A1', 'B', 'C!', 'D']]);
  // All topics of the stored map were given the same colour. One that was made again without its
  // properties would add a second colour to the set.
  const colors = party.guests.flatMap(({ map }) => map.topics.map(({ fillColor }) => fillColor.getValue()));
  expect(new Set(colors)).toEqual(new Set(['0xff0000']));
});

test('a deleted topic comes back for everybody when an undo hangs another one on it', () => {
  const party = new Party(mapOf('C\n  A\n    A1\n  B\n  D'));
  const [ada, ben] = [party.join(), party.join()];
  reparentInPlace(ada.opened.topic('A1'), ada.opened.topic('D'));
  party.settle();
  const { map, topic, stack } = ben.opened;
  select(map, topic('A'));
  cutSelected(map);
  select(map, topic('B'));
  paste(map);
  stack.undo();
  party.settle();
  // Hangs A1 on A again, which Ben's cut has removed in the meantime. Ada's step itself deletes
  // and writes nothing on A, but A1 can't hang there unless A returns.
  ada.opened.stack.undo();
  expect(texts(party)).toEqual([['A', 'A1', 'B', 'C!', 'D']]);
});

test('a topic that comes back for its new text has what somebody on a slow line has hung there meanwhile', () => {
  const party = new Party(mapOf('C\n  A\n    A1\n      A2\n  B'));
  const [ada, ben, cara] = [party.join(), party.join(), party.join()];
  createBoundary(ada.map, [ada.opened.topic('A2')]);
  party.settle();
  for (const name of ['A', 'B']) remove(ada, name);
  ada.comeBack();
  // Keeps the state of the room from before Ben's text. Cara's page gets this older state first,
  // so it learns that B is deleted after it has hung A1 there.
  const deletions = party.room.since();
  changeText(ben.opened.topic('B'), 'by Ben');
  ben.comeBack();
  reparentInPlace(cara.opened.topic('A1'), cara.opened.topic('B'));
  // She hears of the deletions before she hears that the topic is back.
  cara.document.apply(deletions);
  // B returns for Ben's text and has A1 with A2 below it. A stays deleted, because nobody has
  // worked on it and A1 no longer needs it.
  expect(texts(party)).toEqual([['A1', 'A2', 'C!', 'by Ben']]);
  for (const { map } of party.guests) expect(map.boundaries).toHaveLength(1);
});

test('a boundary comes back with its callout when a redo hangs a topic on that', () => {
  const { party, ada, ben, cara } = meet();
  const boundary = defined(createBoundary(ben.map, [ben.opened.topic('A')]));
  party.settle();
  select(cara.map, defined(cara.map.getBoundary(boundary.id)));
  const callout = defined(createTopicForUser(cara.map, NewTopicKind.callout));
  party.settle();
  reparentInPlace(ada.opened.topic('B'), defined(ada.map.getTopic(callout.id)));
  // The order is the reverse of how things were made: B leaves the callout, the callout goes, and
  // then the boundary. Any other order would undo a step that later work still depends on.
  for (const { opened } of [ada, cara, ben]) {
    opened.stack.undo();
    party.settle();
  }
  expect(ada.map.boundaries).toEqual([]);
  ada.opened.stack.redo();
  // The empty text is the callout. It needs the boundary it belongs to, so a redo that merely
  // moves B has to bring back two deleted items.
  expect(texts(party)).toEqual([['', 'A', 'B', 'C!']]);
  for (const { map } of party.guests) expect(map.boundaries).toHaveLength(1);
});

test('a boundary that comes back brings along its topic, which somebody else has deleted by an undo', () => {
  const { party, ada, ben, cara } = meet();
  const inside = createSubtopic(cara.opened.topic('A'));
  party.settle();
  const { id } = defined(createBoundary(ben.map, [defined(ben.map.getTopic(inside.id))]));
  party.settle();
  select(ada.map, defined(ada.map.getBoundary(id)));
  const callout = defined(createTopicForUser(ada.map, NewTopicKind.callout));
  reparentInPlace(callout, ada.opened.topic('B'));
  party.settle();
  // The callout hangs on B at this time, so nothing keeps the boundary or the topic inside. Both
  // go by undo, on two different pages.
  for (const { opened } of [ben, cara]) {
    opened.stack.undo();
    party.settle();
  }
  expect(ada.map.getTopic(inside.id)).toBeNull();
  // Puts the callout back on the boundary. That needs the boundary, which needs the topic it
  // enclosed, so the need has to be followed over several items. The two empty texts below are the
  // callout and that topic.
  ada.opened.stack.undo();
  expect(texts(party)).toEqual([['', '', 'A', 'B', 'C!']]);
  for (const { map } of party.guests) expect(map.boundaries).toHaveLength(1);
});

test('a topic that comes back brings along its parent also where somebody else had taken it out of there', () => {
  const party = new Party(mapOf('C\n  A\n    A1\n  B'));
  const [ada, ben, cara] = [party.join(), party.join(), party.join()];
  party.letWin(ada);
  ada.breakLine();
  reparentInPlace(ben.opened.topic('A1'), ben.opened.topic('B'));
  for (const guest of [ben, cara]) guest.comeBack();
  // Makes work below A1 that Ada can't know when she cuts the branch. For it A1 has to return, and
  // by her page, which still has A1 below A, A has to return as well.
  changeText(createSubtopic(cara.opened.topic('A1')), 'by Cara');
  const { map, topic, stack } = ada.opened;
  select(map, topic('A'));
  cutSelected(map);
  select(map, topic('C'));
  paste(map);
  // The undo leaves the branch cut.
  stack.undo();
  expect(texts(party)).toEqual([['A', 'A1', 'B', 'C!', 'by Cara']]);
});

test('a new text brings back a topic whose creation was undone, without the one on which it has hung before', () => {
  const { party, ada, ben } = meet();
  const above = createSubtopic(ada.opened.topic('A'));
  const { id } = createSubtopic(above);
  party.settle();
  for (const guest of party.guests) guest.breakLine();
  const moved = defined(ben.map.getTopic(id));
  reparentInPlace(moved, ben.opened.topic('B'));
  changeText(moved, 'by Ben');
  ben.comeBack();
  close(party, ben);
  // Takes back both creations, the lower topic first. Ben's move and text are unknown to this, so
  // the moved topic returns on B. Where it hangs now decides what it needs, and the topic above it
  // stays away.
  for (let i = 0; i < 2; i++) ada.opened.stack.undo();
  expect(texts(party)).toEqual([['A', 'B', 'C!', 'by Ben']]);
});

test('a new text brings back a subtopic whose creation was undone, with its parent that a redo has deleted', () => {
  const { party, ada, ben, cara } = meet();
  ada.breakLine();
  const made = createSubtopic(ada.opened.topic('A'));
  remove(ben, 'A');
  party.settle();
  cara.breakLine();
  ada.opened.stack.undo();
  for (const guest of [ada, ben]) guest.comeBack();
  // Now it is deleted by a redo, which must not delete work of others with it.
  ben.opened.stack.undo();
  ben.opened.stack.redo();
  for (const guest of [ben, ada]) guest.comeBack();
  // Fetched by its id, as the subtopic is not part of the outline. Cara still has it and A, and
  // her text makes both needed: one was deleted by an undo, the other by a redo.
  changeText(itemOf(cara.map, made.id) as Topic, 'by Cara');
  close(party, ben);
  cara.comeBack();
  close(party, cara);
  expect(texts(party)).toEqual([['A', 'B', 'C!', 'by Cara']]);
});

test('a topic keeps its link when its page closes between cut and paste, and a text from another page brings it back', () => {
  const { party: earlier, ada: author } = meet();
  WRITINGS.link(author.opened.topic('A'));
  // Starts over from the stored map, so the link is part of what the topic already had and not
  // unsent work of this party. It has to survive through the record of the topic.
  const party = earlier.next(author);
  const [ada, ben] = [party.join(), party.join()];
  const { map, topic } = ada.opened;
  select(map, topic('A'));
  cutSelected(map);
  party.room.apply(ada.document.since(party.room.state));
  select(map, topic('B'));
  paste(map);
  changeText(ben.opened.topic('A'), 'by Ben');
  // Both pages are closed before the loop starts. Ben's text comes first and brings A back while
  // it is still cut; Ada's paste follows and must not put an older state of the topic over it.
  for (const left of [ben, ada].map((guest) => close(party, guest))) {
    comeAgain(party, left);
    party.settle();
  }
  for (const { opened } of party.guests) {
    const { text, link } = opened.topic('A');
    expect([text.getValue(), link.getValue()]).toEqual(['by Ben', 'http://ada.example;']);
  }
});

test('a note on a new topic stays although somebody else has renamed and deleted the topic offline', () => {
  const { party, ada, ben, cara } = meet();
  const made = createSubtopic(ada.opened.topic('A'));
  changeText(made, 'new');
  party.settle();
  writeNote(ben.map, '<p>by Ben</p>', ben.map.getTopic(made.id));
  ada.breakLine();
  changeText(made, 'by Ada');
  select(ada.map, made);
  deleteSelected(ada.map);
  ben.comeBack();
  // The pages close in the order of the list, so the first entry is Ada's unsent work with her new
  // name and the deletion. The room is empty of people when that is taken up, so the returning
  // page alone has to see that the deletion did not know Ben's note.
  const [left = new Map()] = [ada, ben, cara].map((guest) => close(party, guest));
  const { map } = comeAgain(party, left);
  party.settle();
  expect(map.topics.map(({ note }) => note.html.getValue())).toContain('<p>by Ben</p>');
});

test('a link stays although it arrives after the deletion of its topic, which a closed page has left behind', () => {
  const { party, ada, ben } = meet();
  for (const each of [ada, ben]) each.breakLine();
  WRITINGS.link(ada.opened.topic('A'));
  changeText(ben.opened.topic('A'), 'by Ben');
  remove(ben, 'A');
  comeAgain(party, close(party, ben));
  // Ada has been offline until now. Her link arrives after the deletion has been taken over from
  // Ben's closed page, whose successor has to bring the topic back for it.
  party.settle();
  for (const { map } of party.guests)
    expect(map.topics.map(({ link }) => link.getValue())).toContain('http://ada.example;');
});
