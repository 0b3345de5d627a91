/*
 * These tests check how topics make room when something beside them grows, appears, moves or goes,
 * and how they come back afterwards. Most open a map from an outline, put the boxes at chosen
 * places, run one or more commands as a user would, and compare the places before and after. Many
 * ask for `coveredTopics` before the first command: this shows that the start has no overlaps, and
 * it also measures the topics, without which growth would not be noticed. Places that are set
 * directly on a box bypass the commands, so tests with boundaries or relationships bring the
 * outlines or lines up to date themselves.
 */
import { expect, test } from 'vitest';
import { isThroughOrAround } from '../../foundation/geometry/hull.ts';
import { Point } from '../../foundation/geometry/point.ts';
import { Guid } from '../../foundation/guid.ts';
import { defined } from '../../foundation/testing/defined.ts';
import { openShared, openWithHistory } from '../../history/testing/openWithHistory.ts';
import { EditKind } from '../properties/edits.ts';
import { BoundaryShape, TopicType } from '../properties/enums.ts';
import { NewTopicKind } from '../properties/viewEnums.ts';
import { mapSchema } from '../records/mapDocument.ts';
import { newRecord } from '../records/schema.ts';
import { idOf } from '../records/testing/fullMap.ts';
import { SPACING } from './clearance/column.ts';
import { changeText } from './commands/changeText.ts';
import { createBoundary, createRelationship } from './commands/createLines.ts';
import {
  createFloatingInMiddle,
  createFloatingNear,
  createFloatingTopic,
  createSubtopic,
  createTopicForUser,
} from './commands/createTopics.ts';
import { deleteSelected } from './commands/deleteSelected.ts';
import { toggleFolded } from './commands/fold.ts';
import { detachSelectedTopics, reparentInPlace } from './commands/reparent.ts';
import { changeTopicImage } from './commands/topicImages.ts';
import { edit, group } from './edit.ts';
import { changeBoundaryShape } from './formats/formats.ts';
import { Topic } from './items/topic.ts';
import type { MindMap } from './map.ts';
import { updateOutlines } from './measures/boundaryOrder.ts';
import { boxWithImage } from './measures/boxWithImage.ts';
import { ImageResource } from './pictures/resources.ts';
import { moveAndRecord } from './placement/moveBranch.ts';
import { centersOf } from './placement/offsetWithLine.ts';
import { settleMoved } from './placement/settleMoved.ts';
import { shiftSelected } from './placement/shiftSelected.ts';
import { routeRelationships } from './relationships/routeRelationships.ts';
import { selectOnly } from './selection.ts';
import { select, typeTopic } from './testing/commands.ts';
import { mapOf } from './testing/outline.ts';
import { coveredTopics, crossedTexts, enclosedTexts, leaningSides } from './testing/tidiness.ts';
import { branchOf } from './walks.ts';

/**
 * Grows a topic mainly sideways, as it has no line breaks of its own; `LINES` is the counterpart
 * for growth in height.
 */
const LONG = 'a text that needs far more room than there is beside it';
const LINES = Array(9).fill('line').join('\n');
const { callout, child } = NewTopicKind;

/**
 * Strings such as '600,200' are snapshots: they stay as they are when a box moves later, and a
 * failed comparison shows the places in a readable form.
 */
const placesOf = (topics: readonly Topic[]) => topics.map(({ box }) => String(box.position));

/** Puts the upper left corners of topics there. */
function putAt(topic: (name: string) => Topic, places: Readonly<Record<string, number[]>>): void {
  // Sets the boxes directly, so nothing makes room here. A test can therefore also start with
  // topics that cover each other.
  for (const [name, [x, y]] of Object.entries(places)) topic(name).box.setPosition(new Point(x, y));
}

/** A1 hangs on A, and A11 on A1. The central topic C is far away, unless it gets a place, too. */
function openWithPlaces(places: Readonly<Record<string, number[]>>) {
  // The number of digits in a name is its depth: F has none and stands at the top, F1 is indented
  // by two spaces, F11 by four. Parents have to be named before their subtopics. C is the first
  // key even when `places` names it again, since a repeated key keeps its position, so it stays
  // the first line of the outline.
  const outline = Object.keys({ C: [], ...places }).map(
    (each) => '  '.repeat(each.replace(/\D/g, '').length) + each,
  );
  const opened = openWithHistory(outline.join('\n'));
  // The later entry wins, so a C in `places` replaces the far place at -600.
  putAt(opened.topic, { C: [-600, 0], ...places });
  return opened;
}

/**
 * The command works on the selection, so whatever was selected before has to be dropped first, or
 * it would be deleted as well.
 */
function deleteOnly(map: MindMap, topic: Topic): void {
  selectOnly(map, topic);
  deleteSelected(map);
}

// Both topics stand left of the central one. The right edge of A, which faces the centre, may
// shift by less than a pixel, so the additional width has to go to the left. A1 must move by the
// same amount, or the gap between the two would change.
test('a topic on the left grows to the left, and its subtopics go aside', () => {
  const { topic } = openWithHistory('C\n  A\n    A1');
  const [A, A1] = [topic('A'), topic('A1')];
  A.box.setCenter(new Point(-200, 0));
  A1.box.setCenter(new Point(-300, 0));
  const { right } = A.box.rect;
  const gap = () => A.box.rect.left - A1.box.rect.right;
  const before = gap();
  changeText(A, LONG);
  expect(Math.abs(A.box.rect.right - right)).toBeLessThan(1);
  expect(gap()).toBeCloseTo(before);
});

// The subtopic stands 70 above its topic, in the same column instead of beside it. Growth of
// either one closes that distance, so the test runs once for each.
test.each(['F1', 'F'])(
  'a subtopic right above its topic keeps off it when one of them gets more lines: %s',
  (name) => {
    const { map, topic } = openWithHistory('C\nF\n  F1');
    const [F, F1] = [topic('F'), topic('F1')];
    F.box.setCenter(new Point(0, 400));
    F1.box.setCenter(new Point(0, 330));
    expect(coveredTopics(map)).toEqual([]);
    changeText(topic(name), 'one\ntwo\nthree\nfour');
    expect(coveredTopics(map)).toEqual([]);
    // The check for covered topics would also hold if F1 had gone below or beside F. This one
    // makes sure that it is still above.
    expect(F1.box.rect.bottom).toBeLessThan(F.box.rect.top);
  },
);

// A1 is 40 above A and only 5 to its right, so it is in the way when A gets higher. A2 stands 72
// to the right in the usual place of a subtopic, and its presence must not lead to A1 being
// treated as if it stood beside A as well.
test('a subtopic right above its topic keeps off it also when another one stands beside that', () => {
  const { map, topic } = openWithHistory('C\n  A\n    A1\n    A2');
  const [A, center] = [topic('A'), topic('C').box.rect.getCenter()];
  A.box.setCenter(center.plus(new Point(120, 0)));
  topic('A1').box.setCenter(center.plus(new Point(125, -40)));
  topic('A2').box.setCenter(center.plus(new Point(192, 21)));
  expect(coveredTopics(map)).toEqual([]);
  changeText(A, 'Somebody writes\nthree lines\nof text');
  expect(coveredTopics(map)).toEqual([]);
});

// The new topic is put exactly on A and is meant to cover it: a place that was pointed at counts
// more than free room. The list of the others is copied before, since `map.topics` gets the new
// topic, too.
test('a new topic stays where a user has pointed, and moves nothing else', () => {
  const { map, topic } = openWithHistory('C\n  A\nF');
  const others = [...map.topics];
  const before = placesOf(others);
  const made = createFloatingTopic(map, topic('A').box.center);
  expect(made.box.center.equals(topic('A').box.center)).toBe(true);
  expect(placesOf(others)).toEqual(before);
});

// Each case takes Far away from its parent D in another way. The last argument holds D, which the
// second case deletes, and B1, which the third one uses as the new parent.
test.each<[string, (map: MindMap, far: Topic, others: readonly [Topic, Topic]) => void]>([
  ['is deleted', (map, far) => deleteOnly(map, far)],
  ['is deleted with its parent', (map, _, [parent]) => deleteOnly(map, parent)],
  ['hangs on another topic', (_, far, [, other]) => reparentInPlace(far, other)],
])('no branch jumps when a subtopic on the other side of the map, or below its middle, %s', (_, take) => {
  // Far hangs on D, which stands on the left. At 290 it is on the right, in the column of B1; at
  // -10 it is almost exactly below the central topic. In neither place may its leaving make the
  // main topics A and B close up, as they do not belong to its column.
  for (const x of [290, -10]) {
    const { map, topic } = openWithHistory('C\n  A\n  B\n    B1\n  D\n    D1\n    Far');
    const centers = { A: [170, -170], B: [170, -100], B1: [290, -100], D: [-170, 30], D1: [-290, 30] };
    for (const [name, [left = 0, top = 0]] of Object.entries({ ...centers, C: [0, 0], Far: [x, 120] }))
      topic(name).box.setCenter(new Point(left, top));
    const others = ['A', 'B'].map(topic);
    const before = placesOf(others);
    take(map, topic('Far'), [topic('D'), topic('B1')]);
    expect(placesOf(others)).toEqual(before);
  }
});

// Far hangs on A but stands at 300, while the column of main topics ends at 120. Its height must
// not count as room that A has given up. The comparison includes Far itself, which stays where it
// was when it becomes a floating topic.
test('no branch jumps when a subtopic that stood below the whole column is taken off its parent', () => {
  const { map, topic } = openWithHistory('C\n  A\n    Far\n  B\n  D\n  E');
  const centers = { C: [0, 0], A: [170, -60], Far: [170, 300], B: [170, 0], D: [170, 60], E: [170, 120] };
  for (const [name, [x = 0, y = 0]] of Object.entries(centers)) topic(name).box.setCenter(new Point(x, y));
  const before = placesOf(map.topics);
  select(map, 'Far');
  detachSelectedTopics(map);
  expect(placesOf(map.topics)).toEqual(before);
});

// A stands 10 to the right or left of the middle and 150 below it, so its own place hardly tells
// on which side its branch is. The subtopics are clearly on one side, at 100 or -100.
test.each([100, -100])(
  'subtopics close up when one is deleted, also right below the central topic: %i',
  (aside) => {
    const { map, topic } = openWithHistory('C\n  A\n    A1\n    A2\n    A3');
    topic('C').box.setCenter(new Point());
    topic('A').box.setCenter(new Point(aside / 10, 150));
    for (const [index, { box }] of topic('A').children.entries())
      box.setCenter(new Point(aside, 110 + 40 * index));
    // The three stood at 110, 150 and 190. Without the middle one, the other two come together to
    // 130 and 170: 40 apart as before, and still around 150, the height of their topic.
    deleteOnly(map, topic('A2'));
    expect(topic('A').children.map(({ box }) => box.center.y)).toEqual([130, 170]);
  },
);

// The four subtopics of the folded topic took up room when they were typed. Whichever of the three
// is folded and deleted, the two that are left have to end at the same heights, so no gap may stay
// where the hidden ones were.
test.each(['first', 'second', 'third'])(
  'subtopics close up also when the %s leaves and is folded: its hidden ones had their room there',
  (name) => {
    const { map, topic } = openWithHistory('C');
    const subtopics = ['first', 'second', 'third'].map((text) => typeTopic(topic('C'), text));
    const folded = defined(subtopics.find(({ text }) => text.getValue() === name));
    for (const text of ['one', 'two', 'three', 'four']) typeTopic(folded, text);
    toggleFolded(folded);
    deleteOnly(map, folded);
    const [above = 0, below = 0] = topic('C').children.map(
      ({ box }) => box.center.y - topic('C').box.center.y,
    );
    // The two are one `SPACING.main` apart, and the lower one is level with the central topic.
    expect([above, below]).toEqual([-SPACING.main, 0]);
  },
);

// The subtopics of B go from -350 to 410 in steps of 40, around the height of B. The ninth, b8,
// comes to 40 * 8 - 350 = -30, just where the subtopic a of the other branch stands, so unfolding
// B has to make room.
test('a floating topic goes to the nearest side of a line that comes to run through it', () => {
  const hidden = Array.from({ length: 20 }, (_, index) => `b${index}`);
  const { topic } = openWithHistory(
    `C\n  A\n    a\n  B\n${hidden.map((name) => `    ${name}`).join('\n')}\nF`,
  );
  const centers = { C: [0, 0], A: [200, -30], a: [300, -30], B: [200, 30] };
  for (const [name, [x, y]] of Object.entries(centers)) topic(name).box.setCenter(new Point(x, y));
  for (const [row, name] of hidden.entries()) topic(name).box.setCenter(new Point(300, 40 * row - 350));
  toggleFolded(topic('B'));
  // F gets its place while B is folded. Unfolding is then the one edit that can send it away, and
  // the limits below say that it goes, but by less than 100.
  topic('F').box.setCenter(new Point(60, 100));
  toggleFolded(topic('B'));
  const moved = topic('F').box.center.distanceTo(new Point(60, 100));
  expect(moved).toBeGreaterThan(0);
  expect(moved).toBeLessThan(100);
});

test('floating topics in one row stay in it when the first gets a longer text or a detail', () => {
  const { map, topic } = openWithHistory('C\nF\nG\nH\nI');
  for (const [index, { box }] of map.floats.entries())
    box.setPosition(new Point(600 + 100 * (index % 2), index < 2 ? 200 : 240));
  expect(coveredTopics(map)).toEqual([]);
  // Skips F, keeps the height of G, and keeps the whole places of H and I. G may go sideways to
  // let the text of F grow, but not leave its row; the row below may not move at all, although H
  // gets a subtopic.
  const [, { y }, ...others] = map.floats.map(({ box }) => box.position) as [Point, Point];
  changeText(topic('F'), 'a text that reaches G');
  typeTopic(topic('H'), 'detail', child);
  expect(topic('G').box.position.y).toBe(y);
  expect(map.floats.slice(2).map(({ box }) => box.position)).toEqual(others);
  expect(coveredTopics(map)).toEqual([]);
});

test('a row of floating topics makes room for a longer text as a whole, and comes back when that has gone', () => {
  // Places are rounded when they are shared.
  const { map, topic } = openShared('C\nF\nG\nH\nI').mine;
  // Written by double clicks, so not exactly in line, and closer to each other than what the program places.
  for (const [index, { box }] of map.floats.entries())
    box.setPosition(new Point(600 + 34 * index, [200.4, 204.4, 198.4, 202.4][index] ?? 0));
  expect(coveredTopics(map)).toEqual([]);
  const before = placesOf(map.floats);
  // Rounds down, so that 200.4 and 200 count as the same height whether or not a place has been
  // rounded on the way.
  const heights = () => map.floats.map(({ box }) => Math.floor(box.position.y));
  // The second text comes while the row has already made room for the first. Both times the topics
  // may only go sideways.
  for (const text of ['F and', 'F and more']) {
    changeText(topic('F'), text);
    expect(heights()).toEqual([200, 204, 198, 202]);
  }
  // Sorting by the left edge must give the list as it was written, so no topic has gone past
  // another one.
  expect(map.floats.toSorted((one, other) => one.box.position.x - other.box.position.x)).toEqual(map.floats);
  expect(coveredTopics(map)).toEqual([]);
  select(map, topic('F'));
  deleteSelected(map);
  // F is the first in the list and has been deleted, so its place is left out. The others close up
  // to exactly where they stood before it grew.
  expect(placesOf(map.floats)).toEqual(before.slice(1));
});

// The order in the outline is the order in which the topics are stored. Writing the row forwards
// and backwards shows that the result depends on where topics stand, and not on which is looked at
// first.
test.each([
  ['right', 'FGHI'],
  ['right', 'IHGF'],
  ['left', 'FGHI'],
  ['left', 'IHGF'],
])(
  'a row to the %s goes further that way for a longer detail, as far as needed, in whatever order it was written: %s',
  (side, written) => {
    // `replace` changes the first F that it finds, so F gets its detail F1 wherever the letter
    // stands in the row.
    const { map, topic } = openWithHistory(`C\n${[...written].join('\n')}`.replace('F', 'F\n  F1'));
    const row = ['F', 'F1', 'G', 'H', 'I'].map(topic);
    // On the right the centers are 600, 650, 700, 750 and 800; on the left they go down to 400.
    for (const [index, { box }] of row.entries())
      box.setCenter(new Point(600 + (side === 'left' ? -50 : 50) * index, 200));
    expect(coveredTopics(map)).toEqual([]);
    const before = placesOf(map.topics);
    // The texts get shorter, and the last one is the text that F1 had at the start. For each the
    // result is how far the outer end of the row is from 600.
    const ways = ['a much longer detail', 'a detail', 'F1'].map((text) => {
      changeText(topic('F1'), text);
      expect(coveredTopics(map)).toEqual([]);
      const distances = row.map(({ box }) => Math.abs(box.center.x - 600));
      expect(distances).toEqual(distances.toSorted((a, b) => a - b));
      return distances.at(-1) ?? 0;
    });
    // Three different values in falling order: the row comes back a bit with each shorter text,
    // instead of staying at the widest or waiting for the old text. After the last one all is as
    // at the start.
    expect(ways).toEqual(ways.toSorted((a, b) => b - a));
    expect(new Set(ways).size).toBe(3);
    expect(placesOf(map.topics)).toEqual(before);
  },
);

// Inside a group, room is made once for both texts. F and G are then both in the way of their
// right neighbour at the same time, which must not swap any of them.
test('a row of floating topics stays in its order when two of them get longer texts at once', () => {
  const { map, topic } = openWithHistory('C\nF\nG\nH');
  for (const [index, { box }] of map.floats.entries())
    box.setPosition(new Point(600 + 50 * index, 200 + 3 * (index % 2)));
  expect(coveredTopics(map)).toEqual([]);
  group(map, () => {
    for (const name of ['F', 'G']) changeText(topic(name), `${name} and more`);
  });
  expect(map.floats.toSorted((one, other) => one.box.position.x - other.box.position.x)).toEqual(map.floats);
});

// Nine lines in F push the longer idea down from 45. G starts 100 to the right and is not in the
// way of F itself, but the idea would come down past it. G has to go down as well, to stay the
// lower one of the two.
test('floating topics in a column keep their order, also where one goes down past another that is not in the way', () => {
  const { map, topic } = openWithHistory('C\nF\na longer idea\nG');
  putAt(topic, { C: [-600, 0], F: [0, 0], 'a longer idea': [10, 45], G: [100, 90] });
  expect(coveredTopics(map)).toEqual([]);
  changeText(topic('F'), LINES);
  expect(topic('G').box.rect.top).toBeGreaterThan(topic('a longer idea').box.rect.bottom);
});

test('a floating tree that has gone up past another one stays there when that one grows', () => {
  const places = { C: [560, 270], F: [600, 200], G: [600, 260], G1: [680, 220], G2: [680, 180] };
  const { map, topic } = openWithPlaces(places);
  expect(coveredTopics(map)).toEqual([]);
  // The text of the central topic sends the tree of G away first. That sets up the state that the
  // second edit is about.
  changeText(topic('C'), LONG.repeat(9));
  const before = placesOf([topic('G')]);
  // Makes sure that G has really gone up from 260 past F, which started at 200. Without this the
  // last check could hold for a tree that has never moved.
  expect(topic('G').box.position.y).toBeLessThan(200);
  changeText(topic('F'), 'a longer text\nof three\nlines');
  expect(placesOf([topic('G')])).toEqual(before);
});

test('a floating topic in the second row of a table stays below the first row when a text there gets long', () => {
  const { map, topic } = openWithHistory('C\nF\nG\nH\nI');
  putAt(topic, { F: [600, 200], G: [700, 200], H: [600, 240], I: [700, 240] });
  expect(coveredTopics(map)).toEqual([]);
  changeText(topic('F'), LONG.repeat(4));
  expect(topic('I').box.rect.top).toBeGreaterThan(topic('G').box.rect.bottom);
  expect(coveredTopics(map)).toEqual([]);
});

// The row has a subtopic on its left, at 540, and a last topic that is 4 higher than the others.
// Once it has made room for F, its new places count as settled: a longer and a shorter text in the
// central tree must not start the move again.
test('a row of floating topics does not move again after an edit elsewhere', () => {
  const { map, topic } = openWithHistory('C\n  A\nF\n  F1\nG\nH');
  const places = { F: [600, 204], F1: [540, 204], G: [650, 204], H: [700, 200] };
  putAt(topic, places);
  expect(coveredTopics(map)).toEqual([]);
  changeText(topic('F'), 'F and more');
  const before = placesOf(map.floats);
  for (const text of ['A and more', 'A']) changeText(topic('A'), text);
  expect(placesOf(map.floats)).toEqual(before);
});

// F goes from 600 to 800 between two edits of A. The two undos take back the second text and then
// the shift, so F is at 600 again. The next edit must not bring it to 800, where it stood when A
// was edited the last time before.
test('a floating topic stays where an undo has brought it back', () => {
  const { map, topic, stack } = openWithHistory('C\n  A\nF');
  topic('F').box.setPosition(new Point(600, 200));
  expect(coveredTopics(map)).toEqual([]);
  changeText(topic('A'), 'long');
  select(map, 'F');
  shiftSelected(map, new Point(200, 0));
  changeText(topic('A'), 'longer');
  for (let i = 0; i < 2; i++) stack.undo();
  // This measures the topics, as the next frame would do.
  expect(coveredTopics(map)).toEqual([]);
  changeText(topic('A'), 'the longest');
  expect(String(topic('F').box.position)).toBe('600,200');
});

// The three floating topics stand at 5, 45 and 85 right below the middle, and the central one is
// moved out of the way. The middle itself is therefore taken, but there is room less than 60 from
// it.
test('a new topic in the middle of the map finds the nearest free place, and moves nothing', () => {
  const { map } = openWithHistory('C\nF\nG\nH');
  for (const [index, { box }] of map.floats.entries()) box.setCenter(new Point(0, 5 + 40 * index));
  map.central?.box.setCenter(new Point(-600, 0));
  const before = placesOf(map.topics);
  const made = createFloatingInMiddle(map);
  expect(made.box.center.distanceTo(new Point())).toBeLessThan(60);
  expect(coveredTopics(map)).toEqual([]);
  // The new topic is the last in the list and is left out of the comparison.
  expect(placesOf(map.topics.slice(0, -1))).toEqual(before);
});

// The shift is the difference between the wanted place and the present one, so G ends at 605,215,
// on top of F. An overlap that a user has made is left alone, which is why this test does not ask
// for covered topics.
test('a floating topic that was put on another one stays there after edits elsewhere', () => {
  const { map, topic } = openWithHistory('C\n  A\nF\nG');
  topic('F').box.setPosition(new Point(600, 200));
  select(map, topic('G'));
  shiftSelected(map, new Point(605, 215).minus(topic('G').box.position));
  for (const text of [LONG, 'A']) changeText(topic('A'), text);
  expect(placesOf(map.floats)).toEqual(['600,200', '605,215']);
});

// F gets six lines and comes down on the tree of G. There is a gap between G1 at -40 and G2 at 60,
// and H stands below at 100. When the tree goes down, H must not use that gap but keep below, so
// its height may not become less than 100.
test('a floating topic below a branch that goes down does not go up between its subtopics', () => {
  const { map, topic } = openWithHistory('C\nF\nG\n  G1\n  G2\nH');
  const places = { C: [-600, 0], F: [20, -90], G: [0, 0], G1: [100, -40], G2: [100, 60], H: [110, 100] };
  putAt(topic, places);
  expect(coveredTopics(map)).toEqual([]);
  changeText(topic('F'), 'a text\nof\nsix\nlines\nin\nall');
  expect(topic('H').box.position.y).toBeGreaterThanOrEqual(100);
  expect(coveredTopics(map)).toEqual([]);
});

// F3 grows downwards from 80 and reaches G1 at 160. The subtopics of G are 440 apart, so there is
// a large gap behind G1 that a search for the shortest way might use. The tree has to go straight
// down instead: its x stays, and its y grows.
test('a floating tree below another one that grows goes straight down, not in between its subtopics', () => {
  const { map, topic } = openWithHistory('C\nF\n  F1\n  F2\n  F3\nG\n  G1\n  G2\n  G3');
  const places = { C: [-600, 0], F: [0, 40], F1: [100, 0], F2: [100, 40], F3: [100, 80] };
  putAt(topic, { ...places, G: [0, 600], G1: [100, 160], G2: [100, 600], G3: [100, 1040] });
  expect(coveredTopics(map)).toEqual([]);
  const { x, y } = topic('G').box.position;
  changeText(topic('F3'), Array(20).fill('line').join('\n'));
  expect(topic('G').box.position.x).toBe(x);
  expect(topic('G').box.position.y).toBeGreaterThan(y);
  expect(coveredTopics(map)).toEqual([]);
});

const FOUR_LINES = 'a longer text\nof\nsome\nlines';

/** Where topics stand, which one gets which text, and how far any may go. */
test.each<[string, Record<string, number[]>, string, string, number]>([
  ['leaves the corner of many lines', { F: [690, 200], G: [730, 240] }, 'F', LINES, 30],
  ['stays where a wide text reached', { 'some text': [650, 200], G: [710, 350] }, 'some text', LINES, 0],
  ['goes up from a tree below', { G: [730, 230], H: [690, 340], H1: [770, 300] }, 'G', FOUR_LINES, 30],
  ['goes down beside another', { F: [650, 280], G: [680, 260], H: [660, 230] }, 'H', LINES, 150],
  ['leaves a row without room', { F: [650, 230], G: [730, 260], H: [620, 210] }, 'H', FOUR_LINES, 70],
  [
    'takes several subtopics along',
    { F: [640, 310], F1: [710, 290], F2: [700, 330], G: [680, 270] },
    'F1',
    FOUR_LINES,
    60,
  ],
  ['keeps its subtopic near', { F: [630, 260], F1: [690, 240], G: [740, 230] }, 'F1', FOUR_LINES, 50],
  [
    'stays above a smaller one beside a tree',
    { F: [600, 340], F1: [520, 340], G: [690, 220], H: [700, 300] },
    'G',
    FOUR_LINES,
    30,
  ],
  [
    'stays among subtopics when one of them grows',
    { F: [710, 320], F1: [820, 180], G: [770, 230], G1: [880, 100] },
    'F1',
    'a text that is rather long',
    0,
  ],
  [
    'stays under the line of another one',
    { F: [700, 200], F1: [880, 200], G: [760, 220] },
    'G',
    FOUR_LINES,
    30,
  ],
  [
    'goes aside by the shorter way',
    { F: [700, 220], F1: [570, 380], F2: [820, 240], G: [710, 250], G1: [850, 110] },
    'F1',
    FOUR_LINES,
    100,
  ],
  [
    'stays where its row has no room for all',
    { F: [740, 220], F1: [900, 170], G: [640, 240], G1: [790, 170], H: [800, 220] },
    'G1',
    FOUR_LINES,
    110,
  ],
  [
    'gives way to a text beside its subtopic',
    { F: [680, 290], F1: [750, 240], G: [680, 320], H: [700, 240] },
    'H',
    'two\nlines',
    40,
  ],
  ['keeps its order in a row', { F: [650, 230], G: [750, 230], H: [690, 220] }, 'F', FOUR_LINES, 110],
  [
    'takes its only subtopic along if that would have to go far',
    { C: [780, 270], C1: [910, 100], C2: [930, 230], F: [790, 240], F1: [920, 190] },
    'F1',
    FOUR_LINES,
    100,
  ],
  [
    'stays when its subtopic has one, too, that would get in the way',
    { C: [83, 113], C1: [237, 88], C2: [257, -12], F: [157, 106], F1: [238, 117], F11: [328, 98] },
    'F1',
    LINES,
    30,
  ],
  ['leaves no large gap', { F: [730, 270], G: [730, 210], H: [760, 260] }, 'G', 'some\nmore\nlines', 30],
])('a floating topic goes no further than it has to: it %s', (_, places, name, text, most) => {
  const { map, topic } = openWithPlaces(places);
  expect(coveredTopics(map)).toEqual([]);
  // Keeps the points and not their strings, because distances are measured from them at the end.
  const before = map.topics.map(({ box }) => box.position);
  changeText(topic(name), text);
  expect(coveredTopics(map)).toEqual([]);
  const ways = map.topics.map(({ box }, i) => box.position.distanceTo(defined(before[i])));
  // The limit holds for the topic that goes furthest, whichever it is. A limit of 0 means that
  // nothing may move, not even the topic whose text changes.
  expect(Math.max(...ways)).toBeLessThanOrEqual(most);
});

/** Where topics stand, and which of them get longer texts, one after the other. */
test.each<[string, Record<string, number[]>, Record<string, string>]>([
  [
    'that of a tree beside another one',
    { F: [620, 220], F1: [780, 280], G: [670, 210], G1: [830, 210] },
    { G: FOUR_LINES },
  ],
  [
    'that of a subtopic whose line runs through its own tree',
    { F: [670, 200], F1: [580, 40], F2: [580, 350], G: [610, 220], G1: [700, 70] },
    { F1: 'a text that is rather long' },
  ],
  [
    'that of a tree on whose line an idea stands',
    { F: [610, 250], F1: [790, 250], F2: [440, 330], G: [670, 260] },
    { F: 'a text that is rather long' },
  ],
  [
    'that of a topic in a row where others have room',
    { F: [640, 250], F1: [800, 340], G: [840, 240], H: [650, 220] },
    { G: LINES },
  ],
  [
    'those of the only subtopics of two trees',
    { F: [680, 210], F1: [850, 280], G: [630, 390], G1: [800, 300] },
    { G1: FOUR_LINES, F1: LINES },
  ],
])(
  'floating topics cover nothing while texts are longer, and come back when these are as before: %s',
  (_, places, texts) => {
    const { map, topic } = openWithPlaces(places);
    expect(coveredTopics(map)).toEqual([]);
    const before = placesOf(map.topics);
    const names = Object.keys(texts);
    // First all new texts, then all old ones in the same order. For G1 and F1 that makes four
    // edits: G1 long, F1 long, G1 short, F1 short. The old text of a topic is its name, since the
    // outline was made from the names.
    for (const [name, text] of [...Object.entries(texts), ...names.map((each) => [each, each] as const)]) {
      changeText(topic(name), text);
      // Holds after each single edit, so also while one text is short again and the other one is
      // still long.
      expect(coveredTopics(map)).toEqual([]);
    }
    // The places have to be exactly the old ones. Small remainders would add up when somebody
    // edits the same texts again and again.
    expect(placesOf(map.topics)).toEqual(before);
  },
);

test.each<[string, Record<string, number[]>, Point]>([
  ['beside', { F: [750, 200], G: [680, 270], G1: [800, 270] }, new Point(650, 210)],
  ['on', { F: [760, 240], G: [730, 270] }, new Point(750, 240)],
])('an idea stays when a floating topic is dropped %s it and gets longer', (_, places, place) => {
  const { map, topic } = openWithPlaces(places);
  const [idea, dropped] = [topic('F'), topic('G')];
  expect(coveredTopics(map)).toEqual([]);
  const before = placesOf([idea]);
  // Does in one edit what a drop consists of: move the branch, then settle it among the others.
  // The dropped topic is the one that may give way.
  edit(map, EditKind.method_Switch_Topic_Position, (step) => {
    // Read before the move, because `settleMoved` is told where the branch stood; a line later
    // these centers would be gone.
    const centers = centersOf(branchOf(dropped));
    moveAndRecord(step, dropped, place.minus(dropped.box.position));
    settleMoved(step, map, [dropped], centers, [dropped]);
  });
  // In the second case the topic is dropped at 750,240 and covers the idea at 760,240. Even then
  // the idea stays, and later it does not give way to the longer text either.
  expect(placesOf([idea])).toEqual(before);
  changeText(dropped, FOUR_LINES);
  expect(placesOf([idea])).toEqual(before);
  expect(coveredTopics(map)).toEqual([]);
});

// F stands right below the central topic, and G beside it to the right. The twenty lines push F
// away, and the limit of 150 rules out a long way around. G is not moved to open a shorter way.
test('a floating topic in the way goes past another one if that is the nearest free place', () => {
  const { map, topic } = openWithHistory('C\nF\nG');
  const [C, F, G] = [topic('C'), topic('F'), topic('G')];
  C.box.setPosition(new Point(0, 0));
  F.box.setPosition(new Point(90, 160));
  G.box.setPosition(new Point(170, 170));
  expect(coveredTopics(map)).toEqual([]);
  const [from, place] = [F.box.position, G.box.position];
  changeText(C, Array(20).fill('some longer text').join('\n'));
  expect(F.box.position.distanceTo(from)).toBeLessThan(150);
  expect(G.box.position).toEqual(place);
  expect(coveredTopics(map)).toEqual([]);
});

test('a topic that is taken off its parent stays near, also with loose ideas beside it and a large branch below', () => {
  const { map, topic } = openWithHistory('C\n  A\n    A1\n    A2\n      A3\n    A4\nF');
  // The long text is set before the places, so that it is part of the start, and the check for
  // covered topics already counts its nine lines.
  topic('A4').text.setValue('a text\nof\nnine\nlines\nas\nit\nis\nso\nlong');
  const places = { A: [100, 0], A1: [200, -30], A2: [200, 0], A3: [300, 0], A4: [200, 40], F: [325, -28] };
  putAt(topic, places);
  expect(coveredTopics(map)).toEqual([]);
  select(map, 'A2');
  detachSelectedTopics(map);
  // A2 takes A3 along and is hemmed in: A1 is 30 above, the high A4 is 40 below, and F stands just
  // beside A3. It still has to find room less than 100 away, without moving F.
  expect(topic('A2').box.position.distanceTo(new Point(200, 0))).toBeLessThan(100);
  expect(String(topic('F').box.position)).toBe('325,-28');
  expect(coveredTopics(map)).toEqual([]);
});

// G stands at the height 180, between F1 at 100 and F2 at 300. With 200 its left edge is in line
// with theirs; with 225 it begins further out.
test.each([
  ['among', 200],
  ['at the end of', 225],
])(
  'a floating topic %s the subtopics of another one makes room when it grows, and the other tree stays',
  (_where, left) => {
    const { map, topic } = openWithHistory('C\nF\n  F1\n  F2\n  F3\nG');
    const places = {
      C: [-600, 0],
      F: [0, 300],
      F1: [200, 100],
      F2: [200, 300],
      F3: [200, 500],
      G: [left, 180],
    };
    putAt(topic, places);
    expect(coveredTopics(map)).toEqual([]);
    const tree = branchOf(topic('F'));
    const before = placesOf(tree);
    changeText(topic('G'), LINES);
    // The tree of F was not edited and keeps its places, so G alone has to find room for its nine
    // lines.
    expect(placesOf(tree)).toEqual(before);
    expect(coveredTopics(map)).toEqual([]);
  },
);

// G and H stand directly above and below F, in front of the subtopics, where the lines of the tree
// fan out. Two short lines of text still fit there, so the first edits may move nothing.
test('a floating tree stays when topics beside its lines grow, and comes back after it had to make room for a text', () => {
  const { map, topic } = openWithHistory('C\nF\n  F1\n  F2\n  F3\nG\nH');
  const places = {
    C: [-600, 0],
    F: [0, 300],
    F1: [200, 100],
    F2: [200, 200],
    F3: [200, 500],
    G: [0, 200],
    H: [0, 400],
  };
  putAt(topic, places);
  const before = placesOf(map.topics);
  for (const name of ['G', 'H']) changeText(topic(name), 'two\nlines');
  expect(placesOf(map.topics)).toEqual(before);
  changeText(topic('G'), 'a text that reaches the subtopics');
  expect(coveredTopics(map)).toEqual([]);
  // Makes sure that room was needed for the wide text. Otherwise the return that is checked next
  // would prove nothing.
  expect(placesOf(map.topics)).not.toEqual(before);
  changeText(topic('G'), 'G');
  expect(placesOf(map.topics)).toEqual(before);
});

// A2 stands between A1 and A3, which are 40 above and below it, with a wide text at its right and
// G below. The place that it finds after it has left its parent is tight. An edit of the central
// topic must not take it for one that needs more room.
test('a topic that is taken off its parent stays in the narrow place where it has found room', () => {
  const { map, topic } = openWithHistory('C\n  A\n    A1\n    A2\n    A3\nF\nG');
  topic('F').text.setValue(LONG);
  const places = { A: [100, 0], A1: [200, -40], A2: [200, 0], A3: [200, 40], F: [250, 0], G: [200, 95] };
  putAt(topic, places);
  expect(coveredTopics(map)).toEqual([]);
  select(map, 'A2');
  detachSelectedTopics(map);
  const place = String(topic('A2').box.position);
  changeText(topic('C'), 'Title');
  expect(String(topic('A2').box.position)).toBe(place);
  expect(coveredTopics(map)).toEqual([]);
});

// G is put level with the first subtopic, which has its place at 200,200. At 200 it would cover
// that; at 280 it stands at its far end.
test.each([
  ['among', 200],
  ['at the end of', 280],
])('a floating tree that is unfolded stays, and an idea %s its subtopics makes room', (_where, x) => {
  const { map, topic } = openWithHistory('C\nF\n  subtopic 1\n  subtopic 2\n  subtopic 3\nG');
  const places = { C: [-600, 0], F: [0, 300], G: [-600, 300] };
  putAt(topic, places);
  for (const [index, { box }] of topic('F').children.entries())
    box.setPosition(new Point(200, 200 + 100 * index));
  const before = placesOf(branchOf(topic('F')));
  // Folding first makes the place free for G. The places were noted before, since hidden subtopics
  // have to come back to exactly those, and G is the one that gives way.
  toggleFolded(topic('F'));
  select(map, topic('G'));
  shiftSelected(map, new Point(x, 205).minus(topic('G').box.position));
  toggleFolded(topic('F'));
  expect(placesOf(branchOf(topic('F')))).toEqual(before);
  expect(coveredTopics(map)).toEqual([]);
});

test('loose ideas come back in their order when an unfolded tree is folded again', () => {
  const subtopics = [1, 2, 3].map((index) => `  one more long subtopic ${index}\n`);
  const { map, topic } = openWithHistory(`C\nF\n${subtopics.join('')}G\nH`);
  const places = { C: [-600, 0], F: [0, 300], G: [200, -600], H: [200, -500] };
  putAt(topic, places);
  for (const [index, { box }] of topic('F').children.entries())
    box.setPosition(new Point(200, 200 + 30 * index));
  // Only while the tree is folded is there room for the ideas. G goes to 150 and H to 190, close
  // to the first subtopic, which comes back at 200.
  toggleFolded(topic('F'));
  const list = [topic('G'), topic('H')];
  for (const [index, idea] of list.entries()) {
    select(map, idea);
    shiftSelected(map, new Point(200, 150 + 40 * index).minus(idea.box.position));
  }
  const before = placesOf(list);
  toggleFolded(topic('F'));
  expect(placesOf(list)).not.toEqual(before);
  toggleFolded(topic('F'));
  // Checks the places after one more edit elsewhere, so that the ideas have not just come back,
  // but also stay there.
  changeText(topic('C'), 'Title');
  expect(placesOf(list)).toEqual(before);
});

// The three topics stand in one row, 100 apart. The long text of C reaches F, and the offset of
// 100,0 between F and F1 has to be the same afterwards, so F1 went along by the same amount.
test('a floating tree in the way goes as a whole; the central one stays', () => {
  const { map, topic } = openWithHistory('C\nF\n  F1');
  const [C, F, F1] = [topic('C'), topic('F'), topic('F1')];
  for (const [i, { box }] of [C, F, F1].entries()) box.setPosition(new Point(100 * i, 0));
  // This also measures the topics. Growth is noticed only where the former size is known.
  expect(coveredTopics(map)).toEqual([]);
  changeText(C, LONG);
  expect(String(C.box.position)).toBe('0,0');
  expect(coveredTopics(map)).toEqual([]);
  expect(String(F1.box.position.minus(F.box.position))).toBe('100,0');
});

// All 120 topics want the same place within one group. Each has to take the earlier ones into
// account, although the group has not ended yet.
test('however many new topics come to the middle at once, none covers another', () => {
  const { map } = openWithHistory('C');
  group(map, () => {
    for (let i = 0; i < 120; i++) createFloatingInMiddle(map);
  });
  expect(coveredTopics(map)).toEqual([]);
});

// The central topic stands between F1 and F2 like any idea among the subtopics of a tree. Other
// topics would have to leave such a place, but the central one keeps it, so the tree around it has
// to give way.
test('the central topic stays also among the subtopics of a floating one', () => {
  const { map, topic } = openWithHistory('C\nF\n  F1\n  F2\n  F3');
  putAt(topic, { C: [200, 180], F: [0, 300], F1: [200, 100], F2: [200, 300], F3: [200, 500] });
  expect(coveredTopics(map)).toEqual([]);
  changeText(topic('C'), LINES);
  expect(String(topic('C').box.position)).toBe('200,180');
  expect(coveredTopics(map)).toEqual([]);
});

// F stands 60 below. Staying below twenty lines of text would take it much further than the 100
// that are allowed here, so it has to go around the corner to the side.
test('a floating topic right below the central one goes to its side when that gets many lines', () => {
  const { map, topic } = openWithHistory('C\nF');
  putAt(topic, { C: [0, 0], F: [0, 60] });
  expect(coveredTopics(map)).toEqual([]);
  changeText(topic('C'), Array(20).fill('line').join('\n'));
  expect(topic('F').box.position.distanceTo(new Point(0, 60))).toBeLessThan(100);
  expect(coveredTopics(map)).toEqual([]);
});

test.each(['a floating tree', 'the callout of a relationship', 'the callout of a boundary'])(
  '%s goes aside for a long text, and comes back when that is short again',
  (what) => {
    const { map, topic } = openWithHistory('C\n  A\n  B\n  D\nF\n  F1');
    const line = what.includes('relationship') ? createRelationship(map, topic('A'), topic('D')) : null;
    // A boundary or a relationship becomes the parent of a callout. In the first case there is
    // none, and the tree of F takes the part of the callout.
    const parent = what.includes('boundary') ? createBoundary(map, [topic('D')]) : line;
    select(map, parent ?? topic('F'));
    const loose = parent ? defined(createTopicForUser(map, callout)) : topic('F');
    const { right, top } = topic('B').box.rect;
    select(map, loose);
    // Puts the loose topic 30 to the right of B and level with its top, so that each longer text
    // of B has to send it away.
    shiftSelected(map, new Point(right + 30, top).minus(loose.box.position));
    const before = placesOf(map.topics);
    // The second, longer text comes after a complete return. What is remembered for the way back
    // has to work more than once.
    for (const text of [LONG, `${LONG} ${LONG}`]) {
      changeText(topic('B'), text);
      expect(placesOf([loose])).not.toEqual([before[map.topics.indexOf(loose)]]);
      expect(coveredTopics(map)).toEqual([]);
      changeText(topic('B'), 'B');
      expect(placesOf(map.topics)).toEqual(before);
    }
  },
);

test('a callout of a boundary on the left comes back when what is inside is as before', () => {
  const { map, topic } = openWithHistory('C');
  const main = Array.from({ length: 5 }, () => createSubtopic(topic('C')));
  // New main topics are spread over both sides, so the test looks for one on the left instead of
  // relying on an index.
  const parent = defined(main.find(({ box }) => box.center.x < 0));
  const inside = createSubtopic(parent);
  select(map, defined(createBoundary(map, [parent])));
  createTopicForUser(map, callout);
  changeText(inside, 'A');
  const before = placesOf(map.topics);
  // First a text that makes the boundary larger, then the old one again. The callout hangs on the
  // boundary, and so it has to follow its outline both ways.
  for (const text of [LONG, 'A']) changeText(inside, text);
  expect(placesOf(map.topics)).toEqual(before);
  // The same once more with another cause: a new subtopic makes the boundary larger. It is
  // selected at once, so that `deleteSelected` takes exactly this one away again.
  select(map, createSubtopic(parent));
  expect(placesOf(map.topics.slice(0, -1))).not.toEqual(before);
  deleteSelected(map);
  expect(placesOf(map.topics)).toEqual(before);
});

// This map has no central topic, so the list has nothing fixed beside it and can move as a whole.
test('a list makes just enough room for a remark that is written above it, and comes back when that has gone', () => {
  const { map } = openWithHistory(newRecord(mapSchema, { hasCentral: false }));
  const list = createFloatingTopic(map, new Point(0, 0));
  group(map, () => {
    for (let i = 0; i < 12; i++) changeText(createSubtopic(list), 'milk and honey');
  });
  const topics = [...map.topics];
  const before = placesOf(topics);
  const place = list.box.position;
  const first = Math.min(...list.children.map(({ box }) => box.rect.top));
  // The center of the remark is only 8 above the upper edge of the list, so a text of normal
  // height reaches into the first line.
  const remark = createFloatingTopic(map, new Point(list.children[0]?.box.center.x, first - 8));
  changeText(remark, LONG);
  // The list goes by less than the height of the remark: far enough to free the overlap, and not a
  // whole place further.
  expect(list.box.position.distanceTo(place)).toBeLessThan(remark.box.rect.height);
  expect(coveredTopics(map)).toEqual([]);
  select(map, remark);
  deleteSelected(map);
  expect(placesOf(topics)).toEqual(before);
});

// F and the remark stand 60 above and below the middle, between the central topic and its two
// branches, where lines pass. The remark is a callout of the relationship between the subtopics of
// those branches.
test('what somebody has put among the lines of a tree stays there until a text grows over it', () => {
  const { map, topic } = openWithHistory('C\n  A\n    A1\n    far\n  B\n    B1\nF');
  const line = defined(createRelationship(map, topic('A1'), topic('B1')));
  const remark = new Topic(map, { topicType: TopicType.calloutElement }, line);
  for (const [{ box }, x, y] of [
    [topic('C'), 0, 0],
    [topic('A'), 300, -200],
    [topic('A1'), 450, -200],
    [topic('far'), 450, -400],
    [topic('B'), 300, 200],
    [topic('B1'), 450, 200],
    [topic('F'), 180, -60],
    [remark, 180, 60],
  ] as const)
    box.setCenter(new Point(x, y));
  // The boxes were moved by hand, so the relationship still has its former way until it is routed
  // anew. The edits below have to start from the present one.
  routeRelationships(map);
  const before = placesOf([topic('F'), remark]);
  for (const [name, text] of [
    ['far', LONG],
    ['F', 'its own text'],
  ] as const) {
    changeText(topic(name), text);
    expect(placesOf([topic('F'), remark])).toEqual(before);
  }
  // Now A is put 70 to the left of the remark, and its long text grows over that. Here the remark
  // may no longer keep its place, so only the absence of overlaps is checked.
  topic('A').box.setCenter(remark.box.center.minus(new Point(70, 0)));
  changeText(topic('A'), LONG);
  expect(coveredTopics(map)).toEqual([]);
});

// F stands level with the central topic, half way to the column of A. With a second subtopic the
// lines run differently, and the text of F must not end up under one of them.
test('the line to a new subtopic runs through no floating topic that stood beside the lines', () => {
  const { map, topic } = openWithHistory('C\n  A\nF');
  for (const [name, x, y] of [
    ['C', 0, 0],
    ['A', 200, -60],
    ['F', 100, 0],
  ] as const)
    topic(name).box.setCenter(new Point(x, y));
  select(map, 'C');
  createTopicForUser(map, child);
  expect(crossedTexts(map)).toEqual([]);
});

// In the first case F1 has its place beside F; in the second it is almost directly below, at 208
// to 200, where a text with several lines could grow onto F.
test.each([
  ['where there is room', [300, 0], LONG],
  ['but not on its topic', [208, 40], 'a b c d e f\n'.repeat(4)],
] as const)(
  'a long text moves the only subtopic of a floating topic, %s, and not the topic; a short one moves it back',
  (_, [x, y], text) => {
    const { map, topic } = openWithHistory('C\n  A\n  B\nF\n  F1');
    for (const [name, place] of [
      ['C', new Point(-300, 0)],
      ['A', new Point(400, 0)],
      ['B', new Point(300, 110)],
      ['F', new Point(200, 0)],
      ['F1', new Point(x, y)],
    ] as const)
      topic(name).box.setCenter(place);
    const before = placesOf([topic('F'), topic('F1')]);
    changeText(topic('F1'), text);
    // F stays during the whole test. The subtopic goes alone, and its old text brings it back to
    // its old place.
    expect(placesOf([topic('F')])).toEqual([before[0]]);
    expect(coveredTopics(map)).toEqual([]);
    changeText(topic('F1'), 'F1');
    expect(placesOf([topic('F'), topic('F1')])).toEqual(before);
  },
);

/** F1 needs more room than there is between its topic F and another one, A. */
function openWithSubtopicAside(side: 1 | -1 = 1) {
  // A stands as far behind F1 as F stands before it, 100 on each side. With -1 the whole map is
  // mirrored, so that text grows the other way. The topic "other" starts far outside and does not
  // matter until a test moves it.
  const opened = openWithHistory('C\n  A\n  B\nF\n  F1\nother');
  const { topic } = opened;
  for (const [name, x, y] of [
    ['C', -300, 0],
    ['A', 400, 0],
    ['B', 300, 110],
    ['F', 200, 0],
    ['F1', 300, 0],
    ['other', 2000, 0],
  ] as const)
    topic(name).box.setCenter(new Point(side * x, y));
  // Measured from the topic F, so that a move of both together does not count as a change.
  const offset = () => String(topic('F1').box.position.minus(topic('F').box.position));
  const before = offset();
  changeText(topic('F1'), LONG);
  // Every test that uses this helper needs a subtopic that has really gone aside, so the helper
  // checks it itself.
  expect(offset()).not.toBe(before);
  return { ...opened, offset, before };
}

type Aside = ReturnType<typeof openWithSubtopicAside>;

test.each<[string, (aside: Aside) => void, (1 | -1)?]>([
  ['its text has got short in two steps', ({ topic }) => changeText(topic('F1'), 'a\nb')],
  ['that has happened on the left', ({ topic }) => changeText(topic('F1'), 'a\nb'), -1],
  [
    'the text of its topic has changed',
    ({ topic }) => ['F and more', 'F'].map((text) => changeText(topic('F'), text)),
  ],
  [
    'a user has moved both',
    ({ map }) => {
      // Selecting F alone is enough: its subtopic goes along, and the remembered place has to be
      // understood as one beside the topic, not as a fixed one on the map.
      select(map, 'F');
      shiftSelected(map, new Point(0, -300));
    },
  ],
])(
  'a subtopic that has gone aside comes back to its place beside its topic, also when %s',
  (_, change, side) => {
    const aside = openWithSubtopicAside(side);
    change(aside);
    // The change has left F1 long or has given it a text between the two. Only this old text has
    // to bring the old offset back.
    changeText(aside.topic('F1'), 'F1');
    expect(aside.offset()).toBe(aside.before);
  },
);

// A is taken away, so that it no longer blocks the return. The topic "other" now stands at 300,0,
// exactly where F1 was. F1 must then do without its old place, since what a user has put there
// counts more.
test('a subtopic does not push away what a user has put where it stood before it went aside', () => {
  const { map, topic } = openWithSubtopicAside();
  topic('A').box.setCenter(new Point(1400, 0));
  topic('other').box.setCenter(new Point(300, 0));
  const before = placesOf([topic('F'), topic('other')]);
  changeText(topic('F1'), 'F1');
  expect(placesOf([topic('F'), topic('other')])).toEqual(before);
  expect(coveredTopics(map)).toEqual([]);
});

test('a boundary that grows sends away floating topics beside it, but none that somebody has put into it', () => {
  const { map, topic } = openWithHistory('C\n  A\n    A1\n    A2\ninside\nbeside\nenclosed');
  for (const [name, x, y] of [
    ['A', 200, 0],
    ['A1', 400, -80],
    ['A2', 400, 80],
    ['inside', 320, 0],
    ['beside', 520, 0],
    ['enclosed', 630, 0],
  ] as const)
    topic(name).box.setCenter(new Point(x, y));
  for (const name of ['A', 'enclosed']) createBoundary(map, [topic(name)]);
  // Creating a boundary sends floating topics out of it. The topic is put back by hand, as a user
  // would, and the outlines are then calculated for the start.
  topic('inside').box.setCenter(new Point(320, 0));
  updateOutlines(map);
  const floats = ['inside', 'beside', 'enclosed'];
  const before = placesOf(floats.map(topic));
  changeText(topic('inside'), 'its own text');
  changeText(topic('A1'), LONG);
  const after = placesOf(floats.map(topic));
  // The text of "inside" changes first and does not move it. The long text of A1 then widens the
  // boundary, which reaches "beside" and the one that has a boundary of its own, so both of these
  // must have left their places.
  expect(floats.filter((_, i) => after[i] === before[i])).toEqual(['inside']);
});

test('a new or larger boundary encloses no floating topic, and one in its corner stays until the line reaches it', () => {
  const { map, topic } = openWithHistory('C\n  A\n    A1\n    A2\ninside\ncorner');
  for (const [name, x, y] of [
    ['A', 200, 0],
    ['A1', 500, -200],
    ['A2', 500, 200],
    ['inside', 380, 0],
    ['corner', 240, 600],
  ] as const)
    topic(name).box.setCenter(new Point(x, y));
  // At this moment "corner" is still at 600, far below, so the new boundary concerns only
  // "inside", which stands in the middle of the branch.
  createBoundary(map, [topic('A')]);
  expect(enclosedTexts(map)).toEqual([]);
  // This place lies between A at 0 and A2 at 200, near the edge where the outline cuts the corner.
  // The next two edits change a text on either side of the line without bringing it to the topic,
  // so nothing may move.
  topic('corner').box.setCenter(new Point(240, 160));
  const before = placesOf([topic('corner')]);
  for (const name of ['corner', 'A2']) {
    changeText(topic(name), 'its own text');
    expect(placesOf([topic('corner')])).toEqual(before);
  }
  // Eight lines make A itself higher, and with it the outline near the corner. Now the topic has
  // to be outside in the end.
  changeText(topic('A'), 'line\n'.repeat(8));
  expect(enclosedTexts(map)).toEqual([]);
});

// Straight lines from A to its subtopics pass above the topic at 240,160, so that starts outside.
// A rectangle around the same topics covers the heights from -200 to 200 and would contain it.
test('a boundary that has got another shape while its branch was folded encloses no floating topic when that is unfolded', () => {
  const { map, topic } = openWithHistory('C\n  A\n    A1\n    A2\ncorner');
  createBoundary(map, [topic('A')]);
  selectOnly(map, defined(map.boundaries[0]));
  changeBoundaryShape(map, BoundaryShape.straightLinesBoundaryShape);
  for (const [name, x, y] of [
    ['A', 200, 0],
    ['A1', 500, -200],
    ['A2', 500, 200],
    ['corner', 240, 160],
  ] as const)
    topic(name).box.setCenter(new Point(x, y));
  expect(enclosedTexts(map)).toEqual([]);
  toggleFolded(topic('A'));
  // The shape changes while the subtopics are hidden, when the outline is small and touches
  // nothing. Unfolding is what brings the large rectangle, and so has to move the topic.
  changeBoundaryShape(map, BoundaryShape.rectangleBoundaryShape);
  toggleFolded(topic('A'));
  expect(enclosedTexts(map)).toEqual([]);
});

test('a floating topic comes back to the corner of a boundary, unless its line runs there because of another one inside', () => {
  const { map, topic } = openWithHistory('C\n  A\n    A1\n    A2\nG\n  G1\ncorner');
  // Outlines follow the boxes only when they are updated, so each change by hand has to end with
  // that.
  const put = (places: readonly (readonly [string, number, number])[]) => {
    for (const [name, x, y] of places) topic(name).box.setCenter(new Point(x, y));
    updateOutlines(map);
  };
  const inside = [
    ['A', 200, 0],
    ['A1', 500, -200],
    ['A2', 500, 200],
  ] as const;
  // The floating topics wait far below while the boundary is created, so that it does not push
  // them. Then everything gets its real place, including the topics inside, which may have moved
  // for the boundary.
  put([...inside, ['G', 140, 900], ['G1', 40, 900], ['corner', 240, 600]]);
  createBoundary(map, [topic('A')]);
  put([...inside, ['G', 140, 160], ['G1', 40, 160], ['corner', 240, 160]]);
  const before = placesOf([topic('corner')]);
  changeText(topic('G'), 'a longer text');
  // G has its subtopic on the left and grows towards "corner", which stands 100 to its right. This
  // check makes sure that it had to leave before the return is tested.
  expect(placesOf([topic('corner')])).not.toEqual(before);
  changeText(topic('G'), 'G');
  expect(placesOf([topic('corner')])).toEqual(before);
  put([['corner', 350, 180]]);
  // A boundary around A2 alone lies inside the one around A and pushes the outer line further out.
  // The topic at 350,180, near A2, must not be caught by that.
  createBoundary(map, [topic('A2')]);
  expect(enclosedTexts(map)).toEqual([]);
});

// The branch is uneven: A2 lies far below A1, and A3 far to its right. The outline passes close to
// the topic at 150,575, and the slightly longer text may touch it. That is no reason to send the
// topic away, as the outline itself has not changed.
test('a floating topic whose text reaches the corner of a boundary stays there, also where branches inside have subtopics', () => {
  const { map, topic } = openWithHistory('C\n  A\n    A1\n      A2\n      A3\ncorner');
  createBoundary(map, [topic('A')]);
  for (const [name, x, y] of [
    ['A', 200, 0],
    ['A1', 600, 300],
    ['A2', 600, 600],
    ['A3', 900, 300],
    ['corner', 150, 575],
  ] as const)
    topic(name).box.setCenter(new Point(x, y));
  updateOutlines(map);
  const before = placesOf([topic('corner')]);
  changeText(topic('corner'), 'corner a');
  expect(placesOf([topic('corner')])).toEqual(before);
});

// The remark belongs to the relationship and not to the branch, but it stands 60 to the left of A2
// and so within the boundary around A. An edit that hardly changes the outline must not treat it
// as something that has just been enclosed.
test('a callout that somebody has put into a boundary stays there when a text inside changes', () => {
  const { map, topic } = openWithHistory('C\n  A\n    A1\n    A2\n    a longer text\n    A4\n    A5');
  createBoundary(map, [topic('A')]);
  const line = defined(createRelationship(map, topic('A1'), topic('A5')));
  const remark = new Topic(map, { topicType: TopicType.calloutElement }, line);
  remark.box.setCenter(topic('A2').box.center.minus(new Point(60, 0)));
  const before = placesOf([remark]);
  changeText(topic('A2'), 'A2 b');
  expect(placesOf([remark])).toEqual(before);
});

// The boundary spans the branch of A. F1 stands at 740 between the two subtopics and is inside,
// while its topic F at 880 is outside, so the outline runs between the two.
test.each([
  ['F1', 'F1 and'],
  ['A1', LONG],
])(
  'a subtopic in a boundary stays in it, and its floating topic outside, when %s gets longer',
  (name, text) => {
    const { map, topic } = openWithHistory('C\n  A\n    A1\n    A2\nF\n  F1');
    createBoundary(map, [topic('A')]);
    for (const [each, x, y] of [
      ['A', 200, 0],
      ['A1', 700, -200],
      ['A2', 700, 200],
      ['F', 880, 0],
      ['F1', 740, 0],
    ] as const)
      topic(each).box.setCenter(new Point(x, y));
    updateOutlines(map);
    changeText(topic(name), text);
    // Exactly one text is enclosed, and it begins with F1, whether or not that has got longer. F
    // in the list would mean that the line has reached it; an empty list would mean that F1 has
    // been pushed out.
    expect(enclosedTexts(map)).toEqual([expect.stringMatching(/^"F1/)]);
  },
);

// The first case has one boundary, and the subtopic F1 grows in height. In the second a boundary
// around A1 lies in the one around A, and F itself grows.
test.each<[string, string[], Record<string, number[]>, string, string]>([
  ['subtopic', ['A'], { A1: [350, -180], A2: [350, 180], F: [200, 60], F1: [350, 20] }, 'F1', LINES],
  ['own', ['A', 'A1'], { A1: [550, -80], A2: [550, 80], F: [470, -20], F1: [390, -60] }, 'F', FOUR_LINES],
])(
  'a floating topic that somebody has put into boundaries stays there when its %s text gets longer',
  (_, enclosed, places, name, text) => {
    const { map, topic } = openWithHistory('C\n  A\n    A1\n    A2\nF\n  F1');
    for (const each of enclosed) createBoundary(map, [topic(each)]);
    for (const [each, [x, y]] of Object.entries({ C: [-600, 0], A: [150, 0], ...places }))
      topic(each).box.setCenter(new Point(x, y));
    // The boundaries were created before the topics got their places, so their outlines have to be
    // calculated again before the first edit.
    updateOutlines(map);
    expect(coveredTopics(map)).toEqual([]);
    const before = placesOf([topic('F')]);
    changeText(topic(name), text);
    expect(placesOf([topic('F')])).toEqual(before);
  },
);

test('callouts cover nothing when one of them or their topic gets long, and come back when it is short again', () => {
  const { map, topic } = openWithHistory('C\n  A\n    A1');
  const callouts = ['a', 'b', 'c', 'd'].map((text) => typeTopic(topic('A'), text, callout));
  const before = placesOf(map.topics);
  // The inner list is built before the first change, so its second entry is still the old text of
  // the topic. Each topic thus gets long and short again before the next one has its turn, and the
  // topic A is tested in the same way as its callouts.
  for (const each of [topic('A'), ...callouts])
    for (const text of ['three\nrather long\nlines of text', each.text.getValue()]) {
      changeText(each, text);
      expect(coveredTopics(map)).toEqual([]);
    }
  expect(placesOf(map.topics)).toEqual(before);
});

test('a callout that a user has put on a text stays there when another one beside it changes', () => {
  const { map, topic } = openWithHistory('C\n  A\n    A1\n    A2');
  const note = typeTopic(topic('A'), 'note', callout);
  select(map, note);
  // Puts the note 10 right of and 10 below the corner of A1, so that it covers the text. That was
  // done on purpose, and an edit of the neighbour A2 is no reason to undo it.
  shiftSelected(map, topic('A1').box.position.plus(new Point(10, 10)).minus(note.box.position));
  const before = placesOf([note]);
  changeText(topic('A2'), 'longer');
  expect(placesOf([note])).toEqual(before);
});

// The new topic is wanted 20 beside the center of A, where it would cover that. The nearest free
// place could lie between A and its subtopics, but that is inside the boundary, so it has to go
// further.
test('a new topic that covers others in a boundary goes out of that', () => {
  const { map, topic } = openWithHistory('C\n  A\n    A1\n    A2');
  createBoundary(map, [topic('A')]);
  for (const [name, x, y] of [
    ['A', 200, 0],
    ['A1', 500, -200],
    ['A2', 500, 200],
  ] as const)
    topic(name).box.setCenter(new Point(x, y));
  updateOutlines(map);
  createFloatingNear(map, topic('A').box.center.plus(new Point(20, 0)));
  expect(enclosedTexts(map)).toEqual([]);
});

// With three callouts, the later ones find the places of the earlier ones taken and still must not
// go to the topics inside.
test('callouts of boundaries keep off the topics inside', () => {
  const { map, topic } = openWithHistory('C\n  A\n    A1\n    A2\n    A3');
  select(map, defined(createBoundary(map, [topic('A')])));
  for (let i = 0; i < 3; i++) createTopicForUser(map, callout);
  expect(coveredTopics(map)).toEqual([]);
});

test.each([1, 3])(
  'the outermost of %i boundaries grows with a text, and pushes its callout away, but not out of it',
  (count) => {
    const { map, topic } = openWithHistory('C\n  A');
    // All boundaries are around the same topic, so they lie around each other, and the one created
    // last is the outermost. With three of them a change of the text has to pass through two inner
    // outlines first.
    const boundary = defined(Array.from({ length: count }, () => createBoundary(map, [topic('A')])).at(-1));
    select(map, boundary);
    const beside = defined(createTopicForUser(map, callout));
    const inside = defined(createTopicForUser(map, callout));
    const { left, top, bottom } = topic('A').box.rect;
    // Gives the right end of the outline. It updates the outlines before it reads, as the text may
    // have changed since they were last calculated.
    const edge = () => {
      updateOutlines(map);
      return Math.max(...boundary.outline.outer.map(({ x }) => x));
    };
    // One callout is put 10 outside the line, the other one inside it, 5 below the topic. Growth
    // has to treat them differently.
    const placeBeside = edge() + 10;
    beside.box.setPosition(new Point(placeBeside, top));
    inside.box.setPosition(new Point(left, bottom + 5));
    const before = placesOf([inside]);
    // Grows by about the width of an icon.
    changeText(topic('A'), 'A and');
    // Shows that the line has grown by more than 10, past the former place of the callout. Only
    // then do the next two checks say something.
    expect(edge()).toBeGreaterThan(placeBeside);
    expect(beside.box.rect.left).toBeGreaterThan(edge());
    expect(placesOf([inside])).toEqual(before);
  },
);

// Each topic in the first two branches gets three subtopics where the test needs neighbours on
// both sides. The second one of the first branch, with three more below it, gets one boundary; the
// second one of the other branch gets the other.
test('a boundary runs through no text beside it, also where its topic goes', () => {
  const { map, topic, stack } = openWithHistory('C');
  const type = (parent: Topic) => {
    const made = createSubtopic(parent);
    changeText(made, 'some text');
    return made;
  };
  const typeThree = (parent: Topic) => [type(parent), type(parent), type(parent)] as const;
  const [one, other] = typeThree(topic('C'));
  const [, middle] = typeThree(one);
  const [above, leaf] = typeThree(other);
  typeThree(middle);
  const before = placesOf(map.topics);
  createBoundary(map, [middle]);
  createBoundary(map, [leaf]);
  expect(enclosedTexts(map)).toEqual([]);
  // The lines of some boundary shapes swing far out, and need room.
  expect(leaf.box.rect.top - above.box.rect.bottom).toBeGreaterThan(20);
  // Takes the enclosed topic with its boundary into the other branch, where it meets new
  // neighbours, one of them with a boundary of its own.
  reparentInPlace(middle, other);
  expect(enclosedTexts(map)).toEqual([]);
  // Three undos for three edits: the move to the other branch and the two boundaries. The room
  // that was made belongs to these edits, so nothing of it may be left.
  for (let i = 0; i < 3; i++) stack.undo();
  expect(placesOf(map.topics)).toEqual(before);
});

test('the line around a branch runs through no text beside it when topics inside get boundaries, too', () => {
  const { map, topic } = openWithHistory('C');
  const type = (parent: Topic) => typeTopic(parent, 'some text');
  const typeThree = (parent: Topic) => [type(parent), type(parent), type(parent)] as const;
  const [above, enclosed, below] = typeThree(topic('C'));
  const [first, middle, last] = typeThree(enclosed);
  const [deepest] = typeThree(first);
  const [nearest] = typeThree(below);
  typeThree(above);
  const boundary = createBoundary(map, [enclosed]);
  // Collects the topics of the two neighbouring branches that the outer line touches or encloses.
  // The branch inside is left out, since that is supposed to be enclosed.
  const crossed = () => {
    updateOutlines(map);
    const { outer = [] } = boundary?.outline ?? {};
    return [above, below].flatMap(branchOf).filter(({ box }) => isThroughOrAround(outer, box.rect));
  };
  const before = placesOf(map.topics);
  // The inner boundaries come one by one: around a topic deep inside, around two siblings, and
  // around one of these two once more. Each can push the outer line further out, so the check
  // follows each one.
  for (const inside of [[deepest], [middle, last], [last]]) {
    createBoundary(map, inside);
    expect(crossed()).toEqual([]);
  }
  const after = placesOf(map.topics);
  // A neighbour grows and gets its old text back. The places have to be those with all boundaries,
  // not those from before they were added.
  for (const text of ['two\nlines', 'some text']) {
    changeText(nearest, text);
    expect(crossed()).toEqual([]);
  }
  expect(placesOf(map.topics)).toEqual(after);
  // Skips the first boundary, which is the outer one. `slice` also makes a copy, so that deleting
  // does not disturb the loop.
  for (const inner of map.boundaries.slice(1)) {
    select(map, inner);
    deleteSelected(map);
  }
  // `before` was noted when the outer boundary was already there, so only the room for the inner
  // ones has to be gone.
  expect(placesOf(map.topics)).toEqual(before);
});

// Twelve main topics with four subtopics each make 60 long texts in one group.
test('many edits make room once, as a part of the same undo', () => {
  const { map, topic, stack } = openWithHistory('C');
  const before = placesOf(map.topics);
  group(map, () => {
    for (let i = 0; i < 12; i++) {
      const main = createSubtopic(topic('C'));
      changeText(main, LONG);
      for (let j = 0; j < 4; j++) changeText(createSubtopic(main), LONG);
    }
  });
  expect(coveredTopics(map)).toEqual([]);
  expect(leaningSides(map)).toEqual([]);
  stack.undo();
  // One undo takes everything back, and there is nothing further to undo. If making room were
  // recorded as a step of its own, the places or `canUndo` would differ.
  expect([placesOf(map.topics), stack.undoState.canUndo]).toEqual([before, false]);
});

// The topic "far" hangs on B1 on the one side but stands on the other, 40 above L. With -1 the map
// is mirrored.
test.each([1, -1])(
  'a subtopic that somebody has put on the opposite side of the map makes way for texts there, and for no others: %i',
  (side) => {
    const { map, topic } = openWithHistory('C\n  A\n  B\n    B1\n      far\n  L');
    const centers = { C: [0, 0], A: [150, 0], B: [150, 60], B1: [250, 60], far: [-150, -40], L: [-150, 0] };
    for (const [name, [x = 0, y]] of Object.entries(centers))
      topic(name).box.setCenter(new Point(side * x, y));
    expect(coveredTopics(map)).toEqual([]);
    const before = placesOf([topic('far')]);
    // Both topics stand on the side where the branch of "far" has its parents. Their growth must
    // not move it, although it belongs to the same branch as B1.
    for (const name of ['A', 'B1']) changeText(topic(name), FOUR_LINES);
    expect(placesOf([topic('far')])).toEqual(before);
    // L is its neighbour on the map, though not in the tree. Here "far" may move, and only
    // overlaps are ruled out.
    changeText(topic('L'), FOUR_LINES);
    expect(coveredTopics(map)).toEqual([]);
  },
);

test('a topic that has grown upwards leaves those below it where they are', () => {
  const { map, topic } = openWithHistory('C');
  const mains = ['A', 'B', 'D', 'E', 'F'].map((text, i) => {
    const main = createSubtopic(topic('C'));
    changeText(main, text);
    // The heights are -90, -30, 30, 90 and 150, so the first topic is the uppermost and has free
    // room above it.
    main.box.setPosition(new Point(200, 60 * i - 90));
    return main;
  });
  const below = placesOf(mains.slice(1));
  // Twenty lines need far more than the 60 to the next topic. As the other four must not move, the
  // whole growth has to go upwards.
  if (mains[0]) changeText(mains[0], 'line\n'.repeat(20));
  expect(coveredTopics(map)).toEqual([]);
  expect(placesOf(mains.slice(1))).toEqual(below);
});

/** A main topic with one subtopic for each letter. */
function typedBranch(letters: string) {
  const opened = openWithHistory('C');
  const { map, topic, stack } = opened;
  select(map, topic('C'));
  const main = defined(createTopicForUser(map, child));
  const subtopics = [...letters].map((letter) => typeTopic(main, letter));
  // Measured from the main topic and rounded, in the order of the tree, so that a move of the
  // whole branch changes nothing here.
  const heights = () => main.children.map(({ box }) => Math.round(box.center.y - main.box.center.y));
  return { map, stack, main, subtopics, heights };
}

test('subtopics close up when one of them goes, and stand around their topic again', () => {
  const { map, stack, main, subtopics, heights } = typedBranch('abcd');
  const [, b, , d] = subtopics;
  const before = placesOf(map.topics);
  // Four subtopics stand evenly around their topic: two rows above and two below, at one and a
  // half and at half a spacing.
  expect(heights()).toEqual([-1.5, -0.5, 0.5, 1.5].map((row) => row * SPACING.sub));
  select(map, defined(b));
  deleteSelected(map);
  // With three left, the middle one is level with the topic again.
  expect(heights()).toEqual([-SPACING.sub, 0, SPACING.sub]);
  reparentInPlace(defined(d), defined(main.children[0]));
  // Now d hangs on a, so only a and c are left. They stand 48 apart, and again evenly around the
  // topic.
  expect(heights()).toEqual([-24, 24]);
  stack.undo();
  stack.undo();
  // Compared as sorted lists, so that it does not matter if an undo has brought a topic back at
  // another position in `map.topics`.
  expect(placesOf(map.topics).toSorted()).toEqual(before.toSorted());
});

test('subtopics that somebody has arranged stay where they are', () => {
  const { map, main, subtopics, heights } = typedBranch('abcd');
  const [a, b, c, d] = subtopics as [Topic, Topic, Topic, Topic];
  // Nearer to each other than typed ones, with a branch among them.
  select(map, b);
  createTopicForUser(map, child);
  // Sets the four at -100, -66, -32 and 2 from the height of the main topic, so they are 34 apart
  // and not centered around it.
  for (const [i, { box }] of [a, b, c, d].entries())
    box.setCenter(new Point(box.center.x, main.box.center.y - 100 + 34 * i));
  for (const { box } of b.children) box.setCenter(new Point(box.center.x, b.box.center.y));
  const arranged = heights();
  changeText(c, 'other');
  // Neither another text nor a new sibling may bring the usual spacing back: the arranged heights
  // stay, and the new one has to find its own place.
  expect(heights()).toEqual(arranged);
  select(map, main);
  createTopicForUser(map, child);
  expect(heights().slice(0, 4)).toEqual(arranged);
  select(map, c);
  deleteSelected(map);
  // The last one comes up.
  const [, , last = 0] = heights();
  expect(heights().slice(0, 2)).toEqual(arranged.slice(0, 2));
  // Without c, the last one comes up from 2 but stays below b at -66. It closes the gap only in
  // part or in full, and never goes past its neighbour.
  expect([last > (arranged[1] ?? 0), last < (arranged[3] ?? 0)]).toEqual([true, true]);
});

// The subtopic in the middle gets the picture, so that there is a neighbour on either side that
// has to go away and come back.
test('where a picture has gone, the neighbours come together again', async () => {
  const { map, topic, pictures, frames } = openWithHistory('C\n  T');
  select(map, 'T');
  const [, b] = ['a', 'b', 'c'].map((text) => {
    const made = createTopicForUser(map, child);
    if (made) changeText(made, text);
    return made;
  });
  const before = placesOf(topic('T').children);
  select(map, b ?? 'T');
  changeTopicImage(map, new ImageResource(map, { guid: idOf('upload') }));
  // The size of a picture is known only when it has arrived, and the frames after that let the map
  // take it into account. The places may be looked at only after both.
  await pictures.arrive();
  frames.run(700);
  expect(placesOf(topic('T').children)).not.toEqual(before);
  changeTopicImage(map, Guid.empty);
  expect(placesOf(topic('T').children)).toEqual(before);
});

test('subtopics that went aside for the picture of their topic come back when that has gone', async () => {
  const { map, topic, pictures, frames } = openWithHistory('C\n  T\n    A');
  const [T, A] = [topic('T').box, topic('A').box];
  const gap = () => A.rect.left - T.rect.right;
  // The subtopic starts 36 to the right of its topic, and this gap is what has to be there again
  // in the end.
  A.setPosition(new Point(T.rect.right + 36, T.position.y));
  select(map, 'T');
  changeTopicImage(map, new ImageResource(map, { guid: idOf('upload') }));
  await pictures.arrive();
  frames.run(700);
  expect(gap()).toBeGreaterThanOrEqual(30);
  changeTopicImage(map, Guid.empty);
  expect(gap()).toBeGreaterThanOrEqual(30);
  // A gap between 30 and 40 means that A has followed the edge of its topic back. If it had stayed
  // where the picture had pushed it, the gap would be wider.
  expect(gap()).toBeLessThan(40);
});

test('a main topic that went up for its picture comes down when that has gone', async () => {
  const { map, topic, pictures, frames } = openWithHistory('C');
  // The picture gets its size before it is asked for, so that it is certain to be higher than the
  // topic without it.
  pictures.picture = { naturalWidth: 100, naturalHeight: 100 };
  const typeOn = (parent: Topic, count: number) => {
    select(map, parent);
    return Array.from({ length: count }, () => defined(createTopicForUser(map, child)));
  };
  const mains = typeOn(topic('C'), 3);
  // Four subtopics for each main topic make the column full, so a higher first topic has to move
  // something.
  for (const main of mains) typeOn(main, 4);
  const first = defined(mains[0]);
  const before = first.box.rect.getCenter().y;
  select(map, first);
  changeTopicImage(map, new ImageResource(map, { guid: idOf('upload') }));
  await pictures.arrive();
  frames.run(700);
  expect(first.box.rect.height).toBeGreaterThan(100);
  changeTopicImage(map, Guid.empty);
  // The place need not be exact here, but a topic that had stayed up for a picture of 100 would be
  // further off than 10.
  expect(Math.abs(first.box.center.y - before)).toBeLessThan(10);
});

test('a floating topic comes back for a short text, also when undos had made that long once more', () => {
  const { map, topic, stack } = openWithHistory(mapOf('C\n  A\n  B\n  D\nF\n  F1'));
  const { right, top } = topic('B').box.rect;
  select(map, 'F');
  // Puts the tree of F 30 to the right of B, where a long text of B will reach it.
  shiftSelected(map, new Point(right + 30, top).minus(topic('F').box.position));
  const before = String(topic('F').box.position);
  changeText(topic('B'), LONG);
  changeText(topic('B'), 'B');
  for (let i = 2; i < 10; i++) changeText(topic('A'), 'A'.repeat(i));
  // Nine undos: eight take back the texts of A from two to nine letters, and the ninth makes B
  // long again.
  for (let i = 1; i < 10; i++) stack.undo();
  // As the next frame would do.
  for (const each of map.topics) boxWithImage(each);
  // B gets short by a new edit and not by an undo. F has to find its place also on this way,
  // although the history in between was taken back.
  changeText(topic('B'), 'B');
  expect(String(topic('F').box.position)).toBe(before);
});

test('the callout of a relationship is back when a text at the end of that is as before', () => {
  const { map, topic } = openWithHistory(mapOf('C\n  A\n  B\n  D\n  E'));
  select(map, defined(createRelationship(map, topic('A'), topic('D'))));
  const callout = defined(createTopicForUser(map, NewTopicKind.callout));
  shiftSelected(map, new Point(374, 87).minus(callout.box.position));
  changeText(topic('A'), 'x');
  // A round trip at the other end of the relationship comes first, and the place is noted only
  // after it. The test then compares two states that were both reached by edits.
  changeText(topic('A'), 'A');
  const before = callout.box.position;
  // The text of D gets long, then half as long, then as before, so the way back goes through a
  // state in between.
  for (const text of ['long text '.repeat(4), 'long text '.repeat(2), 'D']) changeText(topic('D'), text);
  // The place of the callout depends on the way of the line, so a difference of less than 2 is
  // accepted instead of an exact match.
  expect(callout.box.position.distanceTo(before)).toBeLessThan(2);
});
