/*
 * Plays scenes in which two or three people edit one shared map, take steps back, and compares
 * where the topics stand with places read earlier. Guests of a party have their own map and undo
 * stack: settle() lets their changes reach each other, while breakLine() before an edit makes the
 * changes happen apart until the next settle(). A test therefore reads its reference at the moment
 * that the undo has to lead back to, which is sometimes after the other person's change. The
 * helpers open a starting map or do one edit as a user would, finding topics by their text. Tests
 * share no map, as they open their own party.
 */
import { runInNewContext } from 'node:vm';
import { expect, test } from 'vitest';
import { Point } from '../../foundation/geometry/point.ts';
import { Guid } from '../../foundation/guid.ts';
import { changeText } from '../../model/live/commands/changeText.ts';
import { createBoundary, createRelationship } from '../../model/live/commands/createLines.ts';
import { createSubtopic, createTopicForUser } from '../../model/live/commands/createTopics.ts';
import { deleteSelected } from '../../model/live/commands/deleteSelected.ts';
import { detachSelectedTopics, reparentInPlace } from '../../model/live/commands/reparent.ts';
import { changeTopicImage } from '../../model/live/commands/topicImages.ts';
import { edit } from '../../model/live/edit.ts';
import type { Topic } from '../../model/live/items/topic.ts';
import { boxWithImage } from '../../model/live/measures/boxWithImage.ts';
import { ImageResource } from '../../model/live/pictures/resources.ts';
import { mirrorAfterMove, moveAndRecord } from '../../model/live/placement/moveBranch.ts';
import { centersOf } from '../../model/live/placement/offsetWithLine.ts';
import { passSiblings } from '../../model/live/placement/passSiblings.ts';
import { settleMoved } from '../../model/live/placement/settleMoved.ts';
import { shiftSelected } from '../../model/live/placement/shiftSelected.ts';
import { sortedByHeight } from '../../model/live/placement/siblingOrder.ts';
import { selectOnly } from '../../model/live/selection.ts';
import { select, typeTopic } from '../../model/live/testing/commands.ts';
import { mapOf } from '../../model/live/testing/outline.ts';
import { coveredTopics } from '../../model/live/testing/tidiness.ts';
import { branchWithCallouts } from '../../model/live/walks.ts';
import { EditKind } from '../../model/properties/edits.ts';
import { pictureLibraries } from '../../model/properties/library/libraries.ts';
import { MoveType, NewTopicKind } from '../../model/properties/viewEnums.ts';
import { type Guest, Party } from '../testing/party.ts';

/**
 * Finds the first topic with exactly this text, so a test loses a topic by that name once its text
 * has changed. The cast hides a missing topic, which then fails where it is used. Where a text
 * occurs several times, as x, y and z do in openBranches, the order of map.topics decides.
 */
const named = ({ map }: Guest, name: string) =>
  map.topics.find(({ text }) => text.getValue() === name) as Topic;

/**
 * Gives C four branches with two subtopics each, 13 topics in all. They come from createSubtopic,
 * whereas typeMainColumn uses typeTopic to get its branches on one side.
 */
function typeTopics(guest: Guest): void {
  for (const name of ['A', 'B', 'D', 'E']) {
    const main = createSubtopic(guest.opened.topic('C'));
    changeText(main, name);
    for (const number of [1, 2]) changeText(createSubtopic(main), `${name}${number}`);
  }
}

/** Main branches that are all on the same side of the map. */
function typeMainColumn(guest: Guest): void {
  for (const name of ['A', 'B', 'D']) {
    const main = typeTopic(guest.opened.topic('C'), name);
    for (const number of [1, 2, 3]) typeTopic(main, `${name}${number}`);
  }
}

/** Hangs a branch on another topic, as a drag does. */
function hang(guest: Guest, name: string, onto: string): void {
  // The whole branch with its callouts counts as dragged while it changes its parent, so the set
  // has to be filled before reparentInPlace runs and emptied after it. Otherwise later edits on
  // this map would still find a drag going on.
  const [topic, { overlays }] = [named(guest, name), guest.map];
  overlays.draggedTopics = new Set(branchWithCallouts(topic));
  reparentInPlace(topic, named(guest, onto));
  overlays.draggedTopics = new Set();
}

/**
 * One text for a topic, such as "A1 120,-35", so that a failing comparison names the topic that is
 * off. Rounding hides differences below a pixel that come from calculating. Since the list follows
 * map.topics, equal lists also mean the same topics, with the same texts, in the same order.
 */
const placesOn = ({ map }: Guest) =>
  map.topics.map(
    ({ text, box }) => `${text.getValue()} ${Math.round(box.position.x)},${Math.round(box.position.y)}`,
  );

/**
 * Spread into hang after the guest: ['A', 'D'] takes A and hangs it on D.
 */
type Hanging = readonly [name: string, onto: string];

test.each<{ how: string; first: Hanging; second: Hanging }>([
  { how: 'apart', first: ['A', 'D'], second: ['A1', 'D'] },
  { how: 'apart', first: ['B2', 'A'], second: ['A1', 'D'] },
  { how: 'apart', first: ['D', 'B'], second: ['B', 'D'] },
  { how: 'one after the other', first: ['A', 'B'], second: ['B', 'D'] },
  { how: 'one after the other', first: ['D', 'A'], second: ['B', 'A'] },
])(
  'all topics return to their places when two people move branches, $how, and undo that: $first, $second',
  ({ how, first, second }) => {
    // With 0 Ada undoes first, with 1 Ben does. Both runs need a new party, because the first one
    // has already used up the steps on the stacks.
    for (const order of [0, 1]) {
      const party = new Party(mapOf('C'));
      const [ada, ben] = [party.join(), party.join()];
      typeTopics(ada);
      party.settle();
      const before = placesOn(ada);
      // Apart, neither knows of the other's move until both are done. One after the other, the
      // party settles between them, so Ben works on the changed map: for A to B, then B to D, his
      // branch already carries A along.
      if (how === 'apart') for (const guest of party.guests) guest.breakLine();
      hang(ada, ...first);
      if (how !== 'apart') party.settle();
      hang(ben, ...second);
      party.settle();
      for (const { opened } of order ? [ben, ada] : [ada, ben]) {
        opened.stack.undo();
        // The second undo has to start from a map that already contains the first one, so the
        // party settles after both.
        party.settle();
      }
      // The reference comes from Ada's map and the result from Ben's, so this also shows that the
      // two pages agree.
      expect(placesOn(ben)).toEqual(before);
    }
  },
);

test('undoing a later text moves nothing where branches of two people have made room for each other', () => {
  const party = new Party(mapOf('C'));
  const [ada, ben] = [party.join(), party.join()];
  typeTopics(ada);
  party.settle();
  for (const guest of party.guests) guest.breakLine();
  hang(ada, 'A', 'B');
  hang(ben, 'D', 'B');
  party.settle();
  // Read after both moves have met, since these are meant to stay. The undo below takes back the
  // new text alone, the latest step on that stack, and must not touch the places that the branches
  // have given each other.
  const before = placesOn(ada);
  for (const guest of [ada, ben]) {
    changeText(named(guest, 'E1'), 'E1 and more');
    party.settle();
    guest.opened.stack.undo();
    party.settle();
  }
  expect(placesOn(ada)).toEqual(before);
});

test.each([true, false])(
  'main branches keep their order when two people hang them on each other, and undo that offline; the places of Ada hold: %s',
  (isAda) => {
    const party = new Party(mapOf('C'));
    const [ada, ben] = [party.join(), party.join()];
    party.letWin(isAda ? ada : ben);
    typeMainColumn(ada);
    party.settle();
    // Read from Ben's map, as centres from top to bottom in the order in which the branches were
    // typed. Only heights are compared here, so a shift to the side would not fail the test.
    const heights = () => ['A', 'B', 'D'].map((name) => named(ben, name).box.center.y);
    const before = heights();
    for (const guest of party.guests) guest.breakLine();
    hang(ada, 'A', 'B');
    hang(ben, 'B', 'A');
    party.settle();
    // Settling has brought the two together again, so the line has to be broken a second time.
    // Without that, the later undo would already know of the earlier one.
    for (const guest of party.guests) guest.breakLine();
    for (const { opened } of [ada, ben]) opened.stack.undo();
    party.settle();
    // Allows a branch to be less than 3 off its old height. The fallback to 0 merely satisfies the
    // type of the index, as both lists have three entries.
    for (const [at, height] of heights().entries())
      expect(Math.abs(height - (before[at] ?? 0))).toBeLessThan(3);
  },
);

/** Two people on a map with a column of five topics. */
function openColumn(): readonly [Party, Guest, Guest] {
  const party = new Party(mapOf('C'));
  const [ada, ben] = [party.join(), party.join()];
  const main = typeTopic(ada.opened.topic('C'), 'A');
  for (const number of [1, 2, 3, 4, 5]) typeTopic(main, `A${number}`);
  party.settle();
  return [party, ada, ben];
}

/**
 * Passes one sibling with each round: A1 moved three times turns A1 A2 A3 A4 A5 into A2 A3 A4 A1
 * A5. The selection is made once, as the topic stays selected between the rounds.
 */
function moveDown(guest: Guest, name: string, times = 1): void {
  select(guest.map, named(guest, name));
  for (let i = 0; i < times; i++) passSiblings(guest.map, 'down');
}

/**
 * Far enough to leave the column: 300 to the right and, as y grows downwards, 200 up.
 */
function moveAway(guest: Guest, name: string): void {
  select(guest.map, named(guest, name));
  shiftSelected(guest.map, new Point(300, -200));
}

test('a dropped topic returns between its siblings after undo when others have moved these during the drag', () => {
  const [party, ada, ben] = openColumn();
  // Has to be set before Ada moves A1, so that her moves fall into Ben's drag. Both come back
  // before the reference is read, which therefore has A1 below A4 already. Ben's undo must return
  // A3 to that order, not to the one from the start of his drag.
  ben.isDragging = true;
  moveDown(ada, 'A1', 3);
  for (const guest of [ada, ben]) guest.comeBack();
  const before = placesOn(ada);
  moveAway(ben, 'A3');
  party.settle();
  ben.opened.stack.undo();
  party.settle();
  expect(placesOn(ada)).toEqual(before);
});

test.each([0, 1])(
  'a topic stays where somebody has moved it while somebody else moves a sibling past it by keys: the places of %i hold',
  (winner) => {
    const [party, ada, ben] = openColumn();
    // Here 1 lets Ada's places hold and 0 those of Ben. A1 passes A3 on Ada's page while Ben takes
    // A3 out of the column, so both pages may have given A3 a new place.
    party.letWin(winner ? ada : ben);
    for (const guest of party.guests) guest.breakLine();
    moveDown(ada, 'A1', 3);
    moveAway(ben, 'A3');
    // Taken from Ben's page before the changes meet, so it is exactly where he has put the topic.
    // Ada's page must show the same numbers afterwards, without rounding, whoever wins.
    const { x, y } = named(ben, 'A3').box.center;
    party.settle();
    const { center } = named(ada, 'A3').box;
    expect([center.x, center.y]).toEqual([x, y]);
  },
);

test('columns return to their places when somebody undoes hanging a topic elsewhere, though others have moved it there', () => {
  const author = new Party(mapOf('C'));
  const eve = author.join();
  typeTopics(eve);
  // Where a stored topic would stand beside any other one is known from the beginning.
  const party = author.next(eve);
  // Both join a map that Eve has typed, so the hanging of A1 is the one step that Ada has made
  // herself and can undo. Ben's later move of the same topic must not keep the columns from
  // closing as they were.
  const [ada, ben] = [party.join(), party.join()];
  const before = placesOn(ada);
  hang(ada, 'A1', 'B');
  party.settle();
  moveAway(ben, 'A1');
  party.settle();
  ada.opened.stack.undo();
  party.settle();
  expect(placesOn(ada)).toEqual(before);
});

// The last column holds the texts of subtopics for the topic to be deleted: 'xyz' makes it a
// branch of four that needs more room on its return, while an empty text adds none. In the second
// case A1 goes, and A2 passes three siblings, which leaves A3 A4 A5 A2.
test.each([
  ['A2', 'A3', 1, ''],
  ['A1', 'A2', 3, ''],
  ['A3', 'A2', 1, 'xyz'],
] as const)(
  'subtopics keep the order that somebody has given them when somebody else undoes deleting %s: %s was moved down by %i',
  (deleted, moved, times, below) => {
    const [party, ada, ben] = openColumn();
    for (const text of below) typeTopic(named(ada, deleted), text);
    select(ada.map, named(ada, deleted));
    deleteSelected(ada.map);
    party.settle();
    moveDown(ben, moved, times);
    party.settle();
    // Leaves out the deleted topic, so that the orders before and after the undo can be compared
    // although only the latter contains it. Where it returns among the others is not checked here.
    const order = () =>
      sortedByHeight(named(ada, 'A').children)
        .map(({ text }) => text.getValue())
        .filter((name) => name !== deleted);
    const before = order();
    ada.opened.stack.undo();
    party.settle();
    expect(order()).toEqual(before);
  },
);

/** Three people on a map with a column of three branches. */
function openBranches(): readonly [Party, Guest, Guest, Guest] {
  // Ada types a branch A with A1, A2 and A3, each with x, y and z below it. These texts occur
  // three times, so tests that need a certain one of them go through the children of its parent.
  const party = new Party(mapOf('C'));
  const [ada, ben, cara] = [party.join(), party.join(), party.join()];
  const main = typeTopic(ada.opened.topic('C'), 'A');
  for (const name of ['A1', 'A2', 'A3']) {
    const topic = typeTopic(main, name);
    for (const text of 'xyz') typeTopic(topic, text);
  }
  party.settle();
  return [party, ada, ben, cara];
}

function moveUp(guest: Guest, name: string): void {
  select(guest.map, named(guest, name));
  passSiblings(guest.map, 'up');
}

function remove(guest: Guest, name: string): void {
  select(guest.map, named(guest, name));
  deleteSelected(guest.map);
}

test('a deleted branch that returns lies on nothing when somebody else has moved another one into its place', () => {
  const [party, ada, ben] = openBranches();
  remove(ada, 'A2');
  party.settle();
  // With A2 gone, this turns A1 A3 into A3 A1, so that a branch now stands where A2 would return.
  // Any order is accepted afterwards, as long as no topic covers another.
  moveDown(ben, 'A1', 1);
  party.settle();
  ada.opened.stack.undo();
  party.settle();
  expect(coveredTopics(ada.map)).toEqual([]);
});

test('a branch stays in its column when its move is undone after somebody else has taken that back by moving its sibling', () => {
  const [party, ada, ben] = openBranches();
  const before = placesOn(ada);
  // A1 A2 A3 becomes A1 A3 A2 here, and Ben's move of A2 makes it A1 A2 A3 again. Ada's undo then
  // finds its aim reached already, and must not push A3 further.
  moveUp(ada, 'A3');
  party.settle();
  moveUp(ben, 'A2');
  party.settle();
  ada.opened.stack.undo();
  party.settle();
  expect(placesOn(ada)).toEqual(before);
});

test.each<{ what: string; work: (ben: Guest) => void }>([
  { what: 'named the map', work: (ben) => changeText(ben.opened.topic('C'), 'Plan') },
  {
    what: 'written above its branch, which has made room',
    // Five lines instead of one make A1 taller, so that what stands below it has to move down
    // before Ada does anything.
    work: (ben) => changeText(named(ben, 'A1'), 'A1\nand\nmany\nmore\nlines'),
  },
])(
  'a topic that lay on another one returns there when its next move is undone after somebody else has $what',
  ({ work }) => {
    const party = new Party(mapOf('C'));
    const [ada, ben] = [party.join(), party.join()];
    for (const name of ['A', 'B', 'D']) typeTopic(typeTopic(ada.opened.topic('C'), name), `${name}1`);
    party.settle();
    work(ben);
    party.settle();
    const topic = named(ada, 'B1');
    select(ada.map, topic);
    // The way from B1 to D1. With 12 more in both directions, B1 covers D1 without lying exactly
    // on it. This overlap is the user's own choice and part of the reference, so the undo of the
    // next move has to bring it back rather than tidy it up.
    const onto = named(ada, 'D1').box.position.minus(topic.box.position);
    shiftSelected(ada.map, onto.plus(new Point(12, 12)));
    const before = placesOn(ada);
    shiftSelected(ada.map, new Point(0, 300));
    ada.opened.stack.undo();
    // Checked without settling, so Ada's own page has to be right at once after the undo.
    expect(placesOn(ada)).toEqual(before);
  },
);

test('a branch that has made room for a dropped topic, when somebody else edited the map, returns when the drop is undone', () => {
  const [party, ada, ben] = openBranches();
  const branch = named(ada, 'A3');
  const { y } = branch.box.center;
  // The first subtopic of A3 goes 200 up, towards the branch of A2, which makes the branches
  // rearrange. The slice gives a list that can be spread into the selection.
  select(ada.map, ...branch.children.slice(0, 1));
  shiftSelected(ada.map, new Point(0, -200));
  party.settle();
  changeText(named(ben, 'A1'), 'A longer text');
  party.settle();
  // Makes sure that A3 has really given way, by more than 50. If it had stayed, the check after
  // the undo would hold without proving anything. The number y was copied before the move, whereas
  // branch.box is read anew.
  expect(branch.box.center.y).toBeGreaterThan(y + 50);
  ada.opened.stack.undo();
  party.settle();
  expect(branch.box.center.y).toBeCloseTo(y, 0);
});

const PICTURE = Guid.from(pictureLibraries().ovglobal_ImagesLibrary.images[0]?.guid ?? '');

// The picture case takes just the map from the topic and changes whatever is selected there, which
// is why the test selects the topic before it calls change.
test.each<{ what: string; change: (topic: Topic, isLarge: boolean) => void }>([
  { what: 'text', change: (topic, isLarge) => changeText(topic, isLarge ? 'A1\nand more' : 'A1') },
  { what: 'picture', change: ({ map }, isLarge) => changeTopicImage(map, isLarge ? PICTURE : Guid.empty) },
])(
  'subtopics keep their distance from a topic whose $what comes back by undo after somebody else has added a sibling',
  ({ change }) => {
    const [party, ada, ben] = openColumn();
    const topic = named(ada, 'A1');
    const subtopic = typeTopic(topic, 'x');
    // Measured from the right edge of the topic together with its picture. The box of the topic
    // alone could leave out the room that a picture takes, and the gap would seem to change with
    // it.
    const distance = () => subtopic.box.rect.left - boxWithImage(topic).right;
    const before = distance();
    select(ada.map, topic);
    // Makes the topic large, then small again, so that the undo brings back the large form. The
    // gap was measured at the small one and has to be the same beside both.
    for (const isLarge of [true, false]) change(topic, isLarge);
    party.settle();
    typeTopic(named(ben, 'A'), 'new');
    party.settle();
    ada.opened.stack.undo();
    expect(distance()).toBeCloseTo(before, 0);
  },
);

test.each([
  { what: 'a sibling', parent: 'A' },
  { what: 'a subtopic', parent: 'A1' },
])(
  'subtopics return beside a topic when an uploaded picture is undone there after somebody else has added $what',
  async ({ parent }) => {
    const [party, ada, ben] = openColumn();
    const topic = named(ada, 'A1');
    for (const name of ['x', 'y', 'z']) typeTopic(topic, name);
    const distances = () => topic.children.map(({ box }) => Math.round(box.rect.left - topic.box.rect.right));
    // One number is enough as a reference, since the subtopics start in one column and must all
    // end at this distance.
    const [before = 0] = distances();
    // Set before the picture is used, so that it reaches each page when arrive() is awaited and
    // not earlier. The room for it is thus made after the step that the undo takes back.
    for (const { opened } of [ada, ben]) opened.pictures.onDemand = true;
    select(ada.map, topic);
    changeTopicImage(ada.map, new ImageResource(ada.map, { guid: Guid.create(), name: 'uploaded' }));
    party.settle();
    for (const { opened } of [ada, ben]) await opened.pictures.arrive();
    typeTopic(named(ben, parent), 'new');
    party.settle();
    ada.opened.stack.undo();
    // Built from the present children, so it fits both cases: three distances when Ben has added a
    // sibling of A1, four when his new topic hangs on A1 itself.
    expect(distances()).toEqual(topic.children.map(() => before));
  },
);

test('subtopics are on the outer side of a topic that an undo brings back from the other side of its parent, after somebody else has added one', () => {
  const [party, ada, ben] = openBranches();
  const [parent, topic] = [named(ada, 'A'), named(ada, 'A1')];
  select(ada.map, topic);
  // Brings the centre of A1 to 20 left of the centre of A and 100 above it, hence across to the
  // other side. Its subtopics, including the one that Ben adds there, have to be on the right
  // again after the undo.
  shiftSelected(ada.map, parent.box.center.minus(topic.box.center).plus(new Point(-20, -100)));
  party.settle();
  typeTopic(named(ben, 'A1'), 'new');
  party.settle();
  ada.opened.stack.undo();
  party.settle();
  for (const { box } of topic.children) expect(box.center.x).toBeGreaterThan(topic.box.center.x);
});

test('the callout of a relationship returns with its line when a move is undone after somebody else has added a topic there', () => {
  const [party, ada, ben] = openBranches();
  const { map } = ada;
  selectOnly(map, createRelationship(map, named(ada, 'C'), named(ada, 'A1')));
  const callout = createTopicForUser(map, NewTopicKind.callout);
  const before = callout?.box.center ?? new Point();
  const distance = () => callout?.box.center.minus(before).length;
  select(map, named(ada, 'A1'));
  shiftSelected(map, new Point(900, 0));
  party.settle();
  // Shows that the callout has followed its line, so that its return means something. If there
  // were no callout, the distance would be undefined and this comparison would fail.
  expect(distance()).toBeGreaterThan(200);
  typeTopic(named(ben, 'A'), 'new');
  party.settle();
  ada.opened.stack.undo();
  party.settle();
  // Not an exact return: Ben's new topic in the column of A1 may shift the end of the line, and
  // the callout with it.
  expect(distance()).toBeLessThan(60);
});

test('the callout of a relationship stays beside its line when a move is undone after somebody else has deleted a branch above', () => {
  const [party, ada, ben] = openBranches();
  const { map } = ada;
  const topic = named(ada, 'A3').children[0];
  const line = createRelationship(map, topic, named(ada, 'C'));
  selectOnly(map, line);
  const callout = createTopicForUser(map, NewTopicKind.callout);
  // Measures from the middle of the line as it runs at the time, not from a fixed point. The line
  // itself ends elsewhere once A1 is deleted, but its callout must keep the same distance.
  const distance = () => callout?.box.center.distanceTo(line?.getPoint50() ?? new Point());
  const before = distance() ?? 0;
  select(map, topic ?? 'C');
  passSiblings(map, 'down');
  party.settle();
  remove(ben, 'A1');
  party.settle();
  ada.opened.stack.undo();
  party.settle();
  expect(distance()).toBeCloseTo(before, 0);
});

test('the callout of a relationship returns beside its line when deleting an end is undone after somebody else has deleted a branch between the ends', () => {
  const [party, ada, ben] = openBranches();
  const { map } = ada;
  // Takes z below A3 and z below A1, which could not be told apart by their text. A2 lies between
  // them, so deleting it brings the ends closer together.
  const [end, other] = ['A3', 'A1'].map((name) => named(ada, name).children[2]);
  selectOnly(map, createRelationship(map, end, other));
  // Only the id is kept, because the callout goes with its line when an end is deleted, and is
  // looked up anew after the undo.
  const { id } = createTopicForUser(map, NewTopicKind.callout) as Topic;
  select(map, end ?? 'C');
  deleteSelected(map);
  party.settle();
  remove(ben, 'A2');
  party.settle();
  ada.opened.stack.undo();
  party.settle();
  const middle = map.relationships[0]?.getPoint50() ?? new Point();
  expect(map.getTopic(id)?.box.center.distanceTo(middle)).toBeLessThan(100);
});

/**
 * The texts from top to bottom by where the topics stand, as one string like 'A1 A2 A3', which
 * makes the expected orders easy to read.
 */
const orderOn = (guest: Guest) =>
  sortedByHeight(named(guest, 'A').children)
    .map(({ text }) => text.getValue())
    .join(' ');

test('a deleted branch returns among its siblings as somebody has arranged them, also after somebody else has added one', () => {
  const [party, ada, ben, cara] = openBranches();
  remove(ada, 'A2');
  party.settle();
  // After the deletion A1 A3 are left, and this makes them A3 A1. Cara's topic goes below A1,
  // giving A3 A1 new. A2 then returns right below A1, its old neighbour that nobody has moved, and
  // so above the new one.
  moveUp(ben, 'A3');
  party.settle();
  typeTopic(named(cara, 'A1'), 'new', NewTopicKind.sibling);
  party.settle();
  ada.opened.stack.undo();
  party.settle();
  expect(orderOn(ada)).toBe('A3 A1 A2 new');
});

// The first two cases both leave A3 A1, yet A2 returns to different places, since it follows the
// neighbour that has stayed. When A3 was moved, it goes below A1: A3 A1 A2. When A1 was moved, it
// goes above A3: A2 A3 A1.
test.each([
  { deleted: 'A2', moved: 'A3', direction: 'up', order: 'A3 A1 A2' },
  { deleted: 'A2', moved: 'A1', direction: 'down', order: 'A2 A3 A1' },
  { deleted: 'A3', moved: 'A2', direction: 'up', order: 'A2 A1 A3' },
] as const)(
  'a deleted branch returns beside the siblings that nobody has moved: $deleted was deleted, then $moved moved $direction',
  ({ deleted, moved, direction, order }) => {
    const [party, ada, ben] = openBranches();
    remove(ada, deleted);
    party.settle();
    select(ben.map, named(ben, moved));
    passSiblings(ben.map, direction);
    party.settle();
    ada.opened.stack.undo();
    party.settle();
    expect(orderOn(ada)).toBe(order);
  },
);

test.each([
  { how: 'deleted', takeAway: (guest: Guest) => remove(guest, 'A2') },
  { how: 'hung on another topic', takeAway: (guest: Guest) => hang(guest, 'A2', 'A1') },
])(
  'all topics return to their places when a branch was $how, then somebody else has moved its sibling, and both undo that',
  ({ takeAway }) => {
    const [party, ada, ben] = openBranches();
    const before = placesOn(ada);
    takeAway(ada);
    party.settle();
    moveUp(ben, 'A3');
    party.settle();
    // Ada undoes first, although her change is the older one. A2 thus returns while A3 still
    // stands above A1, and Ben's undo has to put A3 below both.
    for (const { opened } of [ada, ben]) {
      opened.stack.undo();
      party.settle();
    }
    expect(placesOn(ada)).toEqual(before);
  },
);

test('siblings make no room for a topic whose move is undone after somebody else has deleted it', () => {
  const party = new Party(mapOf('C\n  A\n  B\n  D'));
  const [ada, ben] = [party.join(), party.join()];
  moveDown(ada, 'B', 1);
  party.settle();
  remove(ben, 'B');
  party.settle();
  // Read when B is gone and only A and D are left beside each other. Ada's undo concerns a topic
  // that no longer exists, so opening a gap for it would show up here.
  const before = placesOn(ada);
  ada.opened.stack.undo();
  party.settle();
  expect(placesOn(ada)).toEqual(before);
});

test('a branch stays beside its siblings when its move is undone after somebody else has deleted the branch that it had passed', () => {
  const [party, ada, ben] = openBranches();
  moveDown(ada, 'A1', 1);
  party.settle();
  remove(ben, 'A2');
  party.settle();
  // A1 had passed A2, giving A2 A1 A3, and the deletion leaves A1 A3. A1 is already above A3 as it
  // was before its move, so the undo has nothing to shift.
  const before = placesOn(ada);
  ada.opened.stack.undo();
  party.settle();
  expect(placesOn(ada)).toEqual(before);
});

// In the last case A2 moves up to A2 A1 A3, then A1 moves up to A1 A2 A3. Undoing Ada's step
// first, and Ben's after it, has to end in that order too, though the first undo skips a newer
// change of the same column.
test.each([
  { what: 'one is moved up, and deleted', first: moveUp, at: 'A3', second: remove, other: 'A3' },
  {
    what: 'one is moved down, and the one above it deleted',
    first: moveDown,
    at: 'A1',
    second: remove,
    other: 'A2',
  },
  { what: 'one is moved up, and the one below it too', first: moveUp, at: 'A2', second: moveUp, other: 'A1' },
])(
  'siblings are in their old order when two people have changed it one after the other, and undo that in the same order: $what',
  ({ first, at, second, other }) => {
    const [party, ada, ben] = openBranches();
    first(ada, at);
    party.settle();
    second(ben, other);
    party.settle();
    for (const { opened } of [ada, ben]) {
      opened.stack.undo();
      party.settle();
    }
    expect(orderOn(ben)).toBe('A1 A2 A3');
  },
);

test('a new topic stays right below its sibling when somebody else undoes deleting a large branch', () => {
  const [party, ada, ben] = openColumn();
  // Three subtopics make A5 the tallest branch, so its return needs much room, which must not push
  // the new topic out from between A1 and A2.
  for (const text of 'xyz') typeTopic(named(ada, 'A5'), text);
  remove(ada, 'A5');
  party.settle();
  typeTopic(named(ben, 'A1'), 'new', NewTopicKind.sibling);
  party.settle();
  ada.opened.stack.undo();
  party.settle();
  expect(orderOn(ada)).toBe('A1 new A2 A3 A4 A5');
});

/** Moves all subtopics of A down, so that they are no longer centred on it. */
function moveColumnDown({ map }: Guest): void {
  // Finds the direct subtopics of A. Their whole branches are selected below, so the column moves
  // as one by 60 and keeps its inner distances, while A itself stays.
  const column = map.topics.filter(({ parentTopic }) => parentTopic?.text.getValue() === 'A');
  select(map, ...column.flatMap(branchWithCallouts));
  shiftSelected(map, new Point(0, 60));
}

test('a new topic stays below its sibling when somebody else undoes deleting a branch above them, in a column that is not centred', () => {
  const [party, ada, ben] = openBranches();
  moveColumnDown(ada);
  remove(ada, 'A2');
  party.settle();
  typeTopic(named(ben, 'A3'), 'new', NewTopicKind.sibling);
  party.settle();
  ada.opened.stack.undo();
  party.settle();
  expect(orderOn(ada)).toBe('A1 A2 A3 new');
});

test.each([
  { what: 'a subtopic', add: (guest: Guest) => typeTopic(named(guest, 'A1'), 'new') },
  { what: 'a sibling', add: (guest: Guest) => typeTopic(named(guest, 'A1'), 'new', NewTopicKind.sibling) },
])(
  'the branch above a deleted one stays when somebody else has added $what there and the deletion is undone, in a column that is not centred',
  ({ add }) => {
    const [party, ada, ben] = openBranches();
    moveColumnDown(ada);
    remove(ada, 'A2');
    party.settle();
    add(ben);
    party.settle();
    // Read after Ben has added his topic, so whatever room that took is accepted. From here on,
    // the return of A2 must find its place without moving A1.
    const { y } = named(ada, 'A1').box.center;
    ada.opened.stack.undo();
    party.settle();
    expect(named(ada, 'A1').box.center.y).toBeCloseTo(y, 0);
  },
);

/** Drags a main branch to the other side of the map. */
const dragAcross = (guest: Guest, name: string) =>
  drag(guest, name, new Point(-2 * named(guest, name).box.center.x, 0));

/**
 * Does in one edit what a drop does: move the branch, turn it round if it has changed sides, then
 * let the others make room. Being one edit, it is taken back by one undo.
 */
function drag(guest: Guest, name: string, offset: Point): void {
  const { map } = guest;
  const topic = named(guest, name);
  // The centres, and the old centre of the topic below, have to be read before the edit, because
  // moving changes the boxes. Mirroring and settling both need to know where the branch came from.
  const before = centersOf(branchWithCallouts(topic));
  const [oldCenter, moveType] = [topic.box.center, MoveType.branchWithCallouts];
  select(map, topic);
  edit(map, EditKind.method_Switch_Topic_Position, (step) => {
    moveAndRecord(step, topic, offset);
    mirrorAfterMove(step, { root: topic, oldCenter, moveType });
    settleMoved(step, map, [topic], before, [topic]);
  });
}

test.each<{ dragged: string; what: string; work: (guest: Guest) => void }>([
  { dragged: 'A', what: 'added a topic', work: (guest) => createSubtopic(named(guest, 'B')) },
  { dragged: 'B', what: 'dragged another one there', work: (guest) => dragAcross(guest, 'A') },
])(
  'main branches return to their places when one was dragged to the other side, then somebody else has $what, and both undo that',
  ({ dragged, work }) => {
    const party = new Party(mapOf('C'));
    const [ada, ben] = [party.join(), party.join()];
    typeMainColumn(ada);
    party.settle();
    const before = placesOn(ada);
    // The offset is minus twice the centre's x, so a branch at 300 lands at -300 with its height
    // unchanged.
    dragAcross(ada, dragged);
    party.settle();
    work(ben);
    party.settle();
    for (const { opened } of [ada, ben]) {
      opened.stack.undo();
      party.settle();
    }
    expect(placesOn(ada)).toEqual(before);
  },
);

test.each<{ where: string; offset: Point; what: string; work: (guest: Guest) => void }>([
  {
    where: 'far away',
    offset: new Point(-560, -330),
    what: 'added a sibling',
    work: (guest) => createTopicForUser(guest.map, NewTopicKind.sibling),
  },
  {
    where: 'far away',
    offset: new Point(-560, -330),
    what: 'dragged another one to the top',
    work: (guest) => drag(guest, 'D', new Point(0, -560)),
  },
  {
    where: 'to the top',
    offset: new Point(0, -270),
    what: 'dragged another one above it',
    work: (guest) => drag(guest, 'D', new Point(0, -560)),
  },
])(
  'main branches have their old order when one was dragged $where, then somebody else has $what, and both undo that, and their new places when both redo it',
  ({ offset, work }) => {
    for (const order of [0, 1]) {
      const party = new Party(mapOf('C'));
      const [ada, ben] = [party.join(), party.join()];
      // The branches differ in size, B being the largest with four subtopics, so that taking it
      // out or putting it back moves its neighbours noticeably.
      for (const [name, subtopics] of Object.entries({
        A: 'xyz',
        B: 'wxyz',
        D: 'xy',
        E: 'xy',
        F: 'xy',
        G: 'xy',
      })) {
        const main = typeTopic(ada.opened.topic('C'), name);
        for (const text of subtopics) typeTopic(main, text);
      }
      party.settle();
      // The order of the children in the map itself, not sorted by height as in orderOn. The undo
      // is checked by this order alone, the redo by exact places.
      const names = () => ada.opened.topic('C').children.map(({ text }) => text.getValue());
      const before = names();
      drag(ada, 'B', offset);
      party.settle();
      // Adding a sibling works on the selection, so D is selected first. The other cases select
      // the topic that they drag themselves.
      select(ben.map, named(ben, 'D'));
      work(ben);
      party.settle();
      const after = placesOn(ada);
      const stacks = (order ? [ben, ada] : [ada, ben]).map(({ opened }) => opened.stack);
      for (const stack of stacks) {
        stack.undo();
        party.settle();
      }
      expect(names()).toEqual(before);
      // Redoes in the reverse order of the undos: if Ada was first to undo, Ben is first to redo.
      // toReversed gives a new list and leaves stacks as it is.
      for (const stack of stacks.toReversed()) {
        stack.redo();
        party.settle();
      }
      expect(placesOn(ada)).toEqual(after);
    }
  },
);

test.each(['A2', 'A3'])(
  'subtopics return to their places when %s was deleted, then somebody else has moved A1, and both undo that, in a column that is not centred',
  (deleted) => {
    const [party, ada, ben] = openColumn();
    moveColumnDown(ada);
    const before = placesOn(ada);
    remove(ada, deleted);
    party.settle();
    moveDown(ben, 'A1', 1);
    party.settle();
    ada.opened.stack.undo();
    party.settle();
    // The deleted topic is back, while Ben's move still holds. Ben's undo leads from here to the
    // beginning, and his redo has to lead to exactly this state again.
    const together = placesOn(ada);
    ben.opened.stack.undo();
    party.settle();
    expect(placesOn(ada)).toEqual(before);
    ben.opened.stack.redo();
    party.settle();
    expect(placesOn(ada)).toEqual(together);
  },
);

test.each([0, 1])(
  'subtopics stay as somebody has arranged them while somebody else added one, also when that is undone and redone: the places of %i hold',
  (winner) => {
    const [party, ada, ben] = openColumn();
    party.letWin(winner ? ada : ben);
    for (const guest of party.guests) guest.breakLine();
    typeTopic(named(ada, 'A'), 'A6');
    moveDown(ben, 'A1', 4);
    // Ben's page has not received A6 yet, so this list has seven topics: C, A and its five
    // subtopics. It serves both as the places to keep and as the number of topics to get back to.
    const [before, { stack }] = [placesOn(ben), ada.opened];
    party.settle();
    const together = placesOn(ada);
    // Undoes until the added topic is gone, so the test need not know how many steps typing one
    // takes. The redo below likewise runs until nothing is left to redo.
    while (ada.map.topics.length > before.length) stack.undo();
    party.settle();
    expect(placesOn(ada)).toEqual(before);
    while (stack.undoState.canRedo) stack.redo();
    party.settle();
    expect(placesOn(ada)).toEqual(together);
  },
);

test('a topic that floats since its parent was deleted returns there after undo, not to where it had floated before', () => {
  const party = new Party(mapOf('C\n  A\nF'));
  const [ada, ben] = [party.join(), party.join()];
  moveAway(ada, 'F');
  party.settle();
  for (const guest of party.guests) guest.breakLine();
  hang(ada, 'F', 'A');
  select(ben.map, named(ben, 'A'));
  deleteSelected(ben.map);
  party.settle();
  // Ben has deleted A while Ada hung F on it, so F floats again at this point. The undo of the
  // next move must lead here, and not to where moveAway had put F in the beginning.
  const before = placesOn(ada);
  moveAway(ada, 'F');
  party.settle();
  ada.opened.stack.undo();
  party.settle();
  expect(placesOn(ada)).toEqual(before);
});

test.each([0, -1000])(
  'a redo ends when it takes a branch off a topic that somebody else has hung on that branch meanwhile, and moved by %i',
  (x) => {
    const party = new Party(mapOf('C\n  A\n    K\n      M'));
    const [ada, ben] = [party.join(), party.join()];
    party.letWin(ben);
    select(ada.map, 'A', 'K');
    detachSelectedTopics(ada.map);
    party.settle();
    for (const guest of party.guests) guest.breakLine();
    // Ada's undo hangs K below A again, but Ben does not see that. On his page K is still
    // detached, so he can hang A on M, which is below K. Taken together, the two changes would
    // close a circle: A, K, M and A again.
    ada.opened.stack.undo();
    hang(ben, 'A', 'M');
    typeTopic(named(ben, 'A'), 'N');
    select(ben.map, 'A');
    shiftSelected(ben.map, new Point(x, 0));
    party.settle();
    // A test's own timeout could not stop an endless loop.
    runInNewContext('redo()', { redo: () => ada.opened.stack.redo() }, { timeout: 5000 });
    party.settle();
    for (const guest of party.guests) expect(named(guest, 'A').parent).toBe(named(guest, 'M'));
  },
);

/** Two people on a map with three main topics on the same side. */
function openMain(): readonly [Party, Guest, Guest] {
  const party = new Party(mapOf('C'));
  const [ada, ben] = [party.join(), party.join()];
  for (const name of ['A', 'B', 'D']) typeTopic(ada.opened.topic('C'), name);
  party.settle();
  return [party, ada, ben];
}

/**
 * None of the names is indented, so A, B, D and E do not hang on C but are loose ideas. Ada joins
 * first, then Ben.
 */
function openIdeas(): readonly [Party, Guest, Guest] {
  const party = new Party(mapOf('C\nA\nB\nD\nE'));
  return [party, party.join(), party.join()];
}

/** Drops a topic right on another one, a little above or below its middle. */
const drop = (guest: Guest, name: string, onto: string, down = 0) =>
  drag(
    guest,
    name,
    named(guest, onto).box.center.minus(named(guest, name).box.center).plus(new Point(4, down)),
  );

/**
 * Adds two lines below the name, which makes the topic taller. named no longer finds it by its old
 * text after that.
 */
const grow = (guest: Guest, name: string) =>
  changeText(named(guest, name), `${name}${'\nand more'.repeat(2)}`);

function addSibling(guest: Guest, name: string): void {
  select(guest.map, named(guest, name));
  createTopicForUser(guest.map, NewTopicKind.sibling);
}

function detach(guest: Guest, name: string): void {
  select(guest.map, named(guest, name));
  detachSelectedTopics(guest.map);
}

test.each<{
  what: string;
  /**
   * The optional fourth member lets openBranches, which returns three guests, stand beside the
   * functions that return two.
   */
  open: () => readonly [Party, Guest, Guest, Guest?];
  byAda: (ada: Guest) => void;
  byBen: (ben: Guest) => void;
  /**
   * Left out where Ada undoes first. It is set where Ben has to undo before her.
   */
  isAdaLast?: true;
}>([
  {
    what: 'writing more in a topic, and deleting its subtopic',
    open: openColumn,
    byAda: (ada) => grow(ada, 'A'),
    byBen: (ben) => remove(ben, 'A1'),
  },
  {
    what: 'dropping a topic on its parent, and drawing a boundary around it',
    open: openColumn,
    byAda: (ada) => drop(ada, 'A4', 'A'),
    byBen: (ben) => createBoundary(ben.map, [named(ben, 'A4')]),
  },
  {
    what: 'adding a main topic, and hanging its sibling on another one',
    open: openMain,
    byAda: (ada) => addSibling(ada, 'B'),
    byBen: (ben) => hang(ben, 'A', 'D'),
  },
  {
    what: 'moving a main topic down, and taking the one there off the map',
    open: openMain,
    byAda: (ada) => moveDown(ada, 'B'),
    byBen: (ben) => detach(ben, 'D'),
  },
  {
    what: 'dropping a main topic on its sibling, and moving another one there',
    open: openMain,
    // Lands 4 to the right of the middle of B and 14 below it, so the two cover each other and one
    // has to give way, while Ben moves D up to the same spot.
    byAda: (ada) => drop(ada, 'A', 'B', 14),
    byBen: (ben) => moveUp(ben, 'D'),
    isAdaLast: true,
  },
  {
    what: 'dropping a loose idea on one where the other one writes more',
    open: openIdeas,
    byAda: (ada) => drop(ada, 'E', 'D', -14),
    byBen: (ben) => grow(ben, 'D'),
  },
  {
    what: 'hanging a topic elsewhere, and letting it float',
    open: openBranches,
    // There are three topics named y, and both people take the one that named finds first, so that
    // they change the same topic.
    byAda: (ada) => hang(ada, 'y', 'A3'),
    byBen: (ben) => detach(ben, 'y'),
    isAdaLast: true,
  },
])(
  'all topics return to their places when two people work apart, and undo that: $what',
  ({ open, byAda, byBen, isAdaLast }) => {
    for (const winner of [0, 1]) {
      const [party, ada, ben] = open();
      // Here 0 stands for Ada and 1 for Ben, the reverse of the tests above that call their number
      // winner.
      party.letWin(winner ? ben : ada);
      const before = placesOn(ada);
      for (const guest of party.guests) guest.breakLine();
      byAda(ada);
      byBen(ben);
      party.settle();
      for (const { opened } of isAdaLast ? [ben, ada] : [ada, ben]) {
        opened.stack.undo();
        party.settle();
      }
      // The winner stands in both lists, so it never causes a failure itself but tells in the
      // message which of the two runs has failed.
      expect([winner, ...placesOn(ada)]).toEqual([winner, ...before]);
    }
  },
);

test('main topics don’t cover each other when one person moves a topic down, and another one moves it up', () => {
  const [party, ada, ben] = openMain();
  for (const guest of party.guests) guest.breakLine();
  // Starting from A B D, Ada gets A D B and Ben gets B A D. Either result or another one may hold
  // after they meet, as long as no topic covers another on either page.
  moveDown(ada, 'B');
  moveUp(ben, 'B');
  party.settle();
  for (const { map } of party.guests) expect(coveredTopics(map)).toEqual([]);
});

test('subtopics return to their places when a longer text is undone there, although somebody else has added a main topic', () => {
  const [party, ada, ben] = openColumn();
  party.letWin(ada);
  const before = placesOn(ada);
  for (const guest of party.guests) guest.breakLine();
  changeText(named(ada, 'A5'), 'A5\nwith\nmany\nmore\nlines\nthan before');
  // A hangs on C, so its new sibling is a main topic. It makes A and its column give way while
  // Ada's text of six lines does the same from within.
  addSibling(ben, 'A');
  party.settle();
  ada.opened.stack.undo();
  party.settle();
  // Ben's topic stays on the map, so the list is longer than before. Cutting it to the old length
  // drops the last entry, which relies on the new topic being listed last.
  expect(placesOn(ada).slice(0, before.length)).toEqual(before);
});
