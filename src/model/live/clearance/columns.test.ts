import { expect, test } from 'vitest';
import { Point } from '../../../foundation/geometry/point.ts';
import { defined } from '../../../foundation/testing/defined.ts';
import { openWithHistory } from '../../../history/testing/openWithHistory.ts';
import { EditKind } from '../../properties/edits.ts';
import { NewTopicKind } from '../../properties/viewEnums.ts';
import { cutSelected } from '../clipboard/copyTree.ts';
import { paste } from '../clipboard/paste.ts';
import { changeText } from '../commands/changeText.ts';
import { createBoundary } from '../commands/createLines.ts';
import { createTopicForUser } from '../commands/createTopics.ts';
import { deleteSelected } from '../commands/deleteSelected.ts';
import { toggleFolded, toggleFoldedSelected } from '../commands/fold.ts';
import { reparentInPlace } from '../commands/reparent.ts';
import { edit, group } from '../edit.ts';
import { fontCommands } from '../formats/formats.ts';
import { changeMapStyle } from '../formats/mapStyle.ts';
import type { Topic } from '../items/topic.ts';
import type { MindMap } from '../map.ts';
import { moveAndRecord } from '../placement/moveBranch.ts';
import { centersOf } from '../placement/offsetWithLine.ts';
import { settleMoved } from '../placement/settleMoved.ts';
import { shiftSelected } from '../placement/shiftSelected.ts';
import { selectOnly, selectThese } from '../selection.ts';
import { typeTopic } from '../testing/commands.ts';
import { coveredTopics, crossedTexts } from '../testing/tidiness.ts';
import { branchWithCallouts } from '../walks.ts';
import { SPACING } from './column.ts';
import { coversOthers, offsetClearOfTopics, offsetToFreePlace } from './offsetToFreePlace.ts';

const { child, callout } = NewTopicKind;
const NAMES = ['Templates', 'Search', 'Migration', 'Accessibility'];

function typeBelow(map: MindMap, parent: Topic, names: readonly string[]): Topic[] {
  return names.map((name) => {
    selectOnly(map, parent);
    const made = defined(createTopicForUser(map, child));
    // On a page the first subtopic ends up 36 from its topic. Texts have other widths in tests.
    if (parent.children.length === 1) {
      const { right, top } = parent.box.rect;
      made.box.setPosition(new Point(right + 36, top + (parent.box.size.height - made.box.size.height) / 2));
    }
    changeText(made, name);
    return made;
  });
}

/** A main topic with four subtopics, as typed. */
function typed() {
  const opened = openWithHistory('C');
  const { map, topic } = opened;
  const [main = topic('C')] = typeBelow(map, topic('C'), ['Build']);
  return { ...opened, main, column: typeBelow(map, main, NAMES) };
}

const spacingsOf = (column: readonly Topic[]) =>
  column.slice(1).map(({ box }, i) => Math.round(box.center.y - (column[i]?.box.center.y ?? 0)));
const gapsOf = (column: readonly Topic[]) =>
  column.map(({ box, parentTopic }) => {
    const parent = parentTopic?.box.rect ?? box.rect;
    const isLeft = box.center.x < parent.getCenter().x;
    return Math.round(isLeft ? parent.left - box.rect.right : box.rect.left - parent.right);
  });
const placesOf = ({ topics }: MindMap) => topics.map(({ text, box }) => `${text.getValue()} ${box.position}`);

const EVEN = Array(3).fill(SPACING.sub);

test.each([0, 1, 2, 3])('a text that gets long and short again leaves no hole: topic %i', (place) => {
  const { map, column, stack } = typed();
  const before = placesOf(map);
  expect([spacingsOf(column), gapsOf(column)]).toEqual([EVEN, [36, 36, 36, 36]]);
  changeText(defined(column[place]), 'three\nlines\nhere');
  const long = placesOf(map);
  changeText(defined(column[place]), NAMES[place] ?? '');
  expect([spacingsOf(column), gapsOf(column)]).toEqual([EVEN, [36, 36, 36, 36]]);
  stack.undo();
  expect(placesOf(map)).toEqual(long);
  stack.undo();
  expect(placesOf(map)).toEqual(before);
});

test('a text that gets long and short again moves nothing for good, also beside a subtopic that a user has moved', () => {
  const { map, main, column } = typed();
  const [, second = main, third = main, last = main] = column;
  for (const [topic, count] of [
    [second, 2],
    [third, 3],
  ] as const)
    typeBelow(map, topic, ['a', 'b', 'c'].slice(0, count));
  selectOnly(map, last);
  shiftSelected(map, new Point(160, 30));
  const before = placesOf(map);
  for (const text of ['three\nlines\nhere', NAMES[2] ?? '']) changeText(third, text);
  expect(placesOf(map)).toEqual(before);
});

test.each([0, 1, 2, 3])('a topic that gets a little higher leaves its column even: topic %i', (place) => {
  const { map, column } = typed();
  selectOnly(map, defined(column[place]));
  fontCommands.changeFontSize(map, 14);
  expect(spacingsOf(column)).toEqual(EVEN);
});

test.each([0, 30])('subtopics move with the edge of their topic, also from %i further out', (further) => {
  const { map, main, column } = typed();
  for (const topic of column) {
    selectOnly(map, topic);
    shiftSelected(map, new Point(further, 0));
  }
  for (const text of ['Build and much more than that', 'B']) {
    changeText(main, text);
    expect(gapsOf(column)).toEqual(Array(4).fill(36 + further));
  }
});

test('undoing a change of style brings every topic back to its place', () => {
  const { map, stack } = typed();
  const states = [placesOf(map)];
  for (const style of [3, 11, 7]) {
    changeMapStyle(map, style);
    states.push(placesOf(map));
  }
  for (const state of states.toReversed().slice(1)) {
    stack.undo();
    expect(placesOf(map)).toEqual(state);
  }
});

test('the line to an only subtopic is straight again when a style with underlined texts comes back', () => {
  const { map, column } = typed();
  const [first] = column;
  if (first) typeBelow(map, first, ['Letter']);
  const [boxed = 0, underlined = 0] = ['Sunset', 'Organic Mind Map'].map((name) =>
    Array.from({ length: 28 }, (_, index) => index).findIndex(
      (index) => map.ports.styles.getStyle(index)?.name === name,
    ),
  );
  changeMapStyle(map, underlined);
  const before = placesOf(map);
  for (const style of [boxed, underlined]) changeMapStyle(map, style);
  expect(placesOf(map)).toEqual(before);
});

const MOVES: Readonly<Record<string, (map: MindMap, topic: Topic, parent: Topic) => void>> = {
  'hung elsewhere': (_, topic, parent) => reparentInPlace(topic, parent),
  'cut and pasted': (map, topic, parent) => {
    selectOnly(map, topic);
    cutSelected(map);
    selectOnly(map, parent);
    paste(map);
  },
};

// In these styles, texts at another depth have very different sizes.
const CASES = [2, 7, 27].flatMap((style) => Object.keys(MOVES).map((how) => ({ style, how })));

test.each(CASES)('a branch that is $how is at its default place there: style $style', ({ style, how }) => {
  const { map, topic, main, column, stack } = typed();
  const [other = main] = typeBelow(map, topic('C'), ['Other']);
  typeBelow(map, defined(column[1]), ['a', 'a longer text', 'b']);
  changeMapStyle(map, style);
  const [before, gaps] = [placesOf(map), gapsOf(column)];
  MOVES[how]?.(map, main, other);
  const moved = defined(other.children[0]);
  expect(gapsOf(moved.children)).toEqual(gaps);
  const [, second = main] = moved.children;
  const below = gapsOf(second.children);
  MOVES[how]?.(map, second, topic('C'));
  expect(gapsOf(topic('C').children.at(-1)?.children ?? [])).toEqual(below);
  stack.undo();
  stack.undo();
  if (how === 'cut and pasted') for (let i = 0; i < 2; i++) stack.undo();
  expect(placesOf(map).toSorted()).toEqual(before.toSorted());
});

test('a subtopic that becomes a sibling of its parent stands at the usual spacing below the last one there', () => {
  const { map, topic } = openWithHistory('C');
  const [main = topic('C')] = typeBelow(map, topic('C'), ['M']);
  const [first = main, wider = main] = typeBelow(map, main, ['a', 'wider']);
  const [, , last = main] = typeBelow(map, first, ['b', 'c', 'd']);
  reparentInPlace(last, main);
  expect(spacingsOf([wider, last])).toEqual([SPACING.sub]);
});

test('a subtopic that is hung on its own parent again comes last there, and leaves no hole', () => {
  const { main, column } = typed();
  const [first = main, second = main, ...others] = column;
  reparentInPlace(second, main);
  expect(spacingsOf([first, ...others, second])).toEqual(EVEN);
});

test('a text that gets long and is hung elsewhere in one go leaves no hole', () => {
  const { map, topic, main, column } = typed();
  const [other = main] = typeBelow(map, topic('C'), ['Other']);
  const [, second = main] = column;
  group(map, () => {
    changeText(second, 'three\nlines\nhere');
    reparentInPlace(second, other);
  });
  expect(spacingsOf(main.children)).toEqual(EVEN.slice(1));
});

const COMING_AND_GOING: Readonly<Record<string, (map: MindMap, one: Topic, three: Topic) => void>> = {
  'hangs elsewhere for a while': (_, one, three) => {
    const topic = three.children.at(-1) ?? three;
    reparentInPlace(topic, one);
    reparentInPlace(topic, three);
  },
  'is typed and deleted': (map, one) => {
    const [more = one] = typeBelow(map, one, ['more']);
    typeBelow(map, more, ['and', 'more']);
    selectOnly(map, more);
    deleteSelected(map);
  },
  'is added as a callout and deleted': (map, one) => {
    selectOnly(map, defined(one.children[1]));
    selectOnly(map, createTopicForUser(map, callout));
    deleteSelected(map);
  },
  'gets long while it is folded, and short again': (_, one) => {
    toggleFolded(one);
    changeText(one, 'three\nlines\nhere');
    toggleFolded(one);
    changeText(one, 'One');
  },
  'is enclosed for a while': (map, one) => {
    selectOnly(map, createBoundary(map, one.children.slice(1, 2)));
    deleteSelected(map);
  },
};

test.each(Object.keys(COMING_AND_GOING))('the others return to their places after a topic %s', (how) => {
  const { map, topic } = openWithHistory('C');
  const mains = typeBelow(map, topic('C'), ['One', 'Two', 'Three']);
  for (const main of mains) typeBelow(map, main, ['a', 'b', 'c']);
  const [one = topic('C'), , three = one] = mains;
  const before = placesOf(map).toSorted();
  COMING_AND_GOING[how]?.(map, one, three);
  expect(placesOf(map).toSorted()).toEqual(before);
});

test('a callout that gets long and short again comes back to its topic, and the others to it', () => {
  const { map, topic } = openWithHistory('C');
  const mains = typeBelow(map, topic('C'), ['One', 'Two', 'Three']);
  for (const main of mains) typeBelow(map, main, ['a', 'b', 'c']);
  const { 1: two = topic('C') } = mains;
  for (const parent of [two, defined(two.children[1])]) {
    selectOnly(map, parent);
    const made = defined(createTopicForUser(map, callout));
    changeText(made, 'short');
    const before = placesOf(map);
    for (const text of ['three\nlines\nwhich are as wide as all that stands beside them', 'short'])
      changeText(made, text);
    expect(placesOf(map)).toEqual(before);
  }
});

test('topics that a user has put close together stand so again after their parent was folded', () => {
  const { map, main, column } = typed();
  const [first = main] = column;
  typeBelow(map, first, ['a', 'b', 'c']);
  selectOnly(map, first);
  shiftSelected(map, new Point(0, 20));
  const before = placesOf(map);
  toggleFolded(main);
  toggleFolded(main);
  expect(placesOf(map)).toEqual(before);
});

test('what a folded topic on the left hides stays beside it when its text changes', () => {
  const { map, topic } = openWithHistory('C');
  const [main = topic('C')] = typeBelow(map, topic('C'), ['Build']);
  shiftSelected(map, new Point(-2 * main.box.center.x, 0));
  typeBelow(map, main, NAMES);
  const before = gapsOf(main.children);
  toggleFolded(main);
  changeText(main, 'Build and much more than that');
  toggleFolded(main);
  expect(gapsOf(main.children)).toEqual(before);
});

test('a branch that reached round its topic stays where it is when that part has gone', () => {
  const { map, topic } = openWithHistory('C\n  A\n    A1\n      A2');
  const { left, top, bottom } = topic('A').box.rect;
  topic('A1').box.setPosition(new Point(left - 80, top - 5));
  topic('A2').box.setPosition(new Point(left, bottom + 40));
  const before = topic('A1').box.position;
  selectOnly(map, topic('A2'));
  deleteSelected(map);
  expect(topic('A1').box.position).toEqual(before);
});

test('a branch that a user has dragged over others keeps its place between its neighbours when these move', () => {
  const { topic } = openWithHistory('C\n  A\n    A1\n  B\n    B1\n    B2\n  D\n  J');
  const { x, y } = topic('C').box.center;
  const places = {
    A: [70, -70],
    A1: [150, -70],
    B: [70, 0],
    B1: [-150, 120],
    B2: [150, 0],
    D: [70, 70],
    J: [-130, 60],
  };
  for (const [name, [right = 0, down = 0]] of Object.entries(places)) {
    const { width, height } = topic(name).box.size;
    topic(name).box.setPosition(new Point(x + right - width / 2, y + down - height / 2));
  }
  changeText(topic('A1'), 'a\ntext\nwith\nmany\nlines\nhere\nand\nmore');
  const heights = ['A', 'B', 'D'].map((name) => topic(name).box.center.y);
  expect(heights).toEqual(heights.toSorted((a, b) => a - b));
});

test.each([
  { dragged: 0, down: -30, gone: 1 },
  { dragged: 0, down: -90, gone: 2 },
  { dragged: 2, down: 90, gone: 0 },
  { dragged: 2, down: 90, gone: 3 },
])('main branches close a gap, also with a subtopic dragged to the opposite side: %o', (step) => {
  const { map, topic } = openWithHistory('C');
  // Three on each side.
  const main = ['1', '2', '3', '4', '5', '6'].map((name) => typeTopic(topic('C'), name));
  for (const each of main) for (const name of ['a', 'b']) typeTopic(each, name);
  const held = defined(main[step.dragged]?.children[0]);
  selectOnly(map, held);
  shiftSelected(map, new Point(2 * (topic('C').box.center.x - held.box.center.x), step.down));
  const before = new Map(map.topics.map((each) => [each, each.box.center]));
  selectOnly(map, main[step.gone] ?? null);
  deleteSelected(map);
  expect(coveredTopics(map)).toEqual([]);
  const distances = map.topics.map((each) => before.get(each)?.distanceTo(each.box.center) ?? 0);
  // About the height of a main topic with two subtopics.
  expect(Math.max(...distances)).toBeLessThan(100);
});

/** Main topics that are typed to the right, with so many subtopics each. */
function typedMains(counts: readonly number[]) {
  const opened = openWithHistory('C');
  const { map, topic } = opened;
  const mains = counts.map((count, index) => {
    const made = defined(typeBelow(map, topic('C'), [`Main ${index}`])[0]);
    typeBelow(map, made, Array(count).fill('sub'));
    return made;
  });
  const heights = () => mains.map(({ box }) => box.center.y);
  return { ...opened, mains, heights };
}

test.each([
  { place: 0, down: -20 },
  { place: 1, down: 2 },
])('main topics that a user has moved stay there when one of them is unfolded: %o', ({ place, down }) => {
  const { map, topic } = openWithHistory('C');
  const mains = ['One', 'Two', 'Three'].map((name) => typeTopic(topic('C'), name));
  const folded = defined(mains[place]);
  for (const name of ['a', 'b', 'c']) typeTopic(folded, name);
  for (const main of mains) {
    selectOnly(map, main);
    shiftSelected(map, new Point(0, down));
  }
  const before = placesOf(map);
  for (let i = 0; i < 2; i++) toggleFolded(folded);
  expect(placesOf(map)).toEqual(before);
});

test('a topic that a user has dragged across the text of another branch stays there when branches are folded and unfolded', () => {
  const { map, topic } = openWithHistory('C');
  const [one = topic('C'), two = one] = ['One', 'Two', 'Three'].map((name) => typeTopic(topic('C'), name));
  const [a = one] = ['a', 'b', 'c'].map((name) => typeTopic(one, name));
  typeTopic(two, 'Some words');
  selectOnly(map, a);
  shiftSelected(map, new Point(120, 220));
  expect(crossedTexts(map)).not.toEqual([]);
  const before = placesOf(map);
  for (const folded of [one, two, topic('C'), topic('C'), one, two]) toggleFolded(folded);
  selectThese(map, [one, two]);
  for (let press = 0; press < 2; press++) toggleFoldedSelected(map);
  expect(placesOf(map)).toEqual(before);
});

test('a branch that was moved while it was folded does not come between the topics of another one', () => {
  const { map, topic } = openWithHistory('C\n  A\n    A1\n  B');
  typeTopic(typeTopic(topic('B'), 'Some words'), 'More');
  toggleFolded(topic('A'));
  selectOnly(map, topic('A'));
  const [a, b] = [topic('A').box.center.y, topic('B').box.center.y];
  shiftSelected(map, new Point(0, b - a - SPACING.main));
  toggleFolded(topic('A'));
  expect(crossedTexts(map)).toEqual([]);
});

test('a short topic beside a large branch hardly moves when either grows', () => {
  const { map, mains, heights } = typedMains([9, 0, 2]);
  const [large, short] = mains as [Topic, Topic];
  for (const change of [
    () => typeBelow(map, large, ['one more']),
    () => changeText(short, 'a text that is longer than that of the large branch'),
    () => changeText(short, 'short'),
  ]) {
    const before = heights();
    change();
    for (const [index, height] of heights().entries())
      expect(Math.abs(height - (before[index] ?? 0))).toBeLessThan(50);
  }
});

test.each([3, -3])(
  'a subtopic that was put beside another branch, %i from its edge, stays there when a size changes elsewhere',
  (gap) => {
    const { map, mains, heights } = typedMains([4, 0, 4, 0]);
    const [beside, moved] = [defined(mains[0]?.children[0]), defined(mains[2]?.children[0])];
    selectOnly(map, moved);
    shiftSelected(map, beside.box.rect.topRight.plus(new Point(gap, 0)).minus(moved.box.position));
    const before = heights();
    changeText(defined(mains[3]), 'on the other side');
    expect(heights()).toEqual(before);
  },
);

test.each([0, 1, 2])(
  'where topic %i leaves a column, the room that a user has left elsewhere stays',
  (gone) => {
    const { map, topic, mains } = typedMains([0, 0, 0]);
    const far = typeTopic(topic('C'), 'Far');
    const column = [...mains, far];
    for (const [index, each] of column.entries())
      each.box.setPosition(new Point(120, 60 * index + (each === far ? 300 : 0)));
    selectOnly(map, column[gone] ?? null);
    deleteSelected(map);
    const left = column.filter((_, index) => index !== gone);
    expect(spacingsOf(left)).toEqual([60, 360]);
  },
);

test('a topic that stands further out comes in line when its line would run through the text of a new sibling', () => {
  const { map, mains } = typedMains([0, 0, 0]);
  const last = defined(mains.at(-1));
  for (const [index, { box }] of mains.entries())
    box.setPosition(new Point(index === 2 ? 220 : 120, index === 2 ? 340 : 100 + 60 * index));
  expect(crossedTexts(map)).toEqual([]);
  typeTopic(defined(mains[1]), 'a longer text in the middle', NewTopicKind.sibling);
  expect([last.box.position.x, crossedTexts(map)]).toEqual([120, []]);
});

test.each([0, 600])('subtopics close up also where one of them stands %i further out', (out) => {
  const { map, column } = typed();
  const [, gone, far] = column as [Topic, Topic, Topic];
  far.box.setPosition(far.box.position.plus(new Point(out, 0)));
  selectOnly(map, gone);
  deleteSelected(map);
  expect(spacingsOf(column.filter((each) => each !== gone))).toEqual(EVEN.slice(1));
});

type Places = Readonly<Record<string, readonly [number, number]>>;

/** The topics of an outline, with their middles at these places. */
function openAt(outline: string, places: Places) {
  const opened = openWithHistory(outline);
  for (const [name, [x, y]] of Object.entries(places)) opened.topic(name).box.setCenter(new Point(x, y));
  return opened;
}

/** A topic with a column of others, at these places. `a1` hangs on `a`, and `F` floats. */
function columnAt(places: Places) {
  const depthOf = (name: string) => name.length + (name < 'a' ? -1 : 1);
  const lines = Object.keys(places).map((name) => '  '.repeat(depthOf(name)) + name);
  return openAt(['C', '  T', ...lines].join('\n'), { T: [200, 0], ...places });
}

test('a subtopic that was dragged among the branches on the opposite side makes way when one of them grows', () => {
  const { map, topic } = openAt('C\n  A\n    A1\n  B\n  D\n  L\n  M\n  N', {
    C: [0, 0],
    A: [150, -60],
    B: [150, 0],
    D: [150, 60],
    L: [-150, -60],
    M: [-150, 0],
    N: [-150, 60],
    A1: [-150, 90],
  });
  changeText(topic('M'), 'a\ntext\nwith\nsix\nlines\nhere');
  expect(coveredTopics(map)).toEqual([]);
});

test('the room that a user has left beside a topic stays when that is deleted', () => {
  const { map, topic } = columnAt({ a: [350, -40], b: [350, 0], c: [350, 40], d: [350, 140], e: [350, 240] });
  selectOnly(map, topic('d'));
  deleteSelected(map);
  expect(topic('e').box.center.y).toBe(240);
});

test.each([
  ['left', 1],
  ['right', -1],
] as const)(
  'a topic whose line would cross texts comes in line with those at their %s, not with others further in',
  (edge, side) => {
    const { map, topic } = openAt('C\n  T\n    u\n    a\n    b\n    c', {
      T: [side * 200, 0],
      u: [side * 230, -80],
      a: [side * 400, 0],
      b: [side * 400, 40],
      c: [side * 580, 50],
    });
    changeText(topic('a'), 'three\nlines\nhere');
    expect(topic('c').box.rect[edge]).toBeCloseTo(topic('b').box.rect[edge]);
    expect(coveredTopics(map)).toEqual([]);
  },
);

test('a topic that a user has put further out stays there when it grows, however near its line runs to texts', () => {
  const moved = Array.from({ length: 15 }, (_, i) => 300 + 3 * i).filter((x) => {
    const { topic } = columnAt({ a: [270, -40], b: [270, 0], c: [x, -100] });
    const { left } = topic('c').box.rect;
    changeText(topic('c'), 'longer');
    return topic('c').box.rect.left !== left;
  });
  expect(moved).toEqual([]);
});

interface Arranged {
  places: Places;
  step: (topic: (name: string) => Topic) => void;
  /** The topic that is where it was, after the step. */
  stays: string;
}

const remove = (topic: Topic) => {
  selectOnly(topic.map, topic);
  deleteSelected(topic.map);
};
const typeSibling = (topic: Topic) => typeTopic(topic, 'new', NewTopicKind.sibling);

/** As by a drag with the pointer. */
function drop(topic: Topic, x: number, y: number): void {
  const before = centersOf(branchWithCallouts(topic));
  edit(topic.map, EditKind.method_Switch_Topic_Position, (step) => {
    moveAndRecord(step, topic, new Point(x, y));
    settleMoved(step, topic.map, [topic], before, [topic]);
  });
}

const ARRANGED: Readonly<Record<string, Arranged>> = {
  'a text far away grows into its line': {
    places: { a: [350, 0], b: [670, 40] },
    step: (topic) => changeText(topic('a'), 'a text that is much longer'),
    stays: 'b',
  },
  'a sibling is typed beside it': {
    places: { a: [350, 0], b: [630, 60] },
    step: (topic) => typeSibling(topic('a')),
    stays: 'b',
  },
  'a sibling is typed between it and one further out': {
    places: { a: [350, 0], b: [630, 60], c: [350, 120] },
    step: (topic) => typeSibling(topic('a')),
    stays: 'a',
  },
  'a branch beside it gets a boundary': {
    places: { a: [450, -160], c: [350, -40], c3: [450, 0], d: [390, 40] },
    step: (topic) => createBoundary(topic('c').map, [topic('c')]),
    stays: 'd',
  },
  'a sibling goes beside a folded branch': {
    places: { b: [350, 0], b3: [450, 40], c: [350, 80], d: [350, 140] },
    step: (topic) => {
      toggleFolded(topic('b'));
      remove(topic('c'));
    },
    stays: 'd',
  },
  'a folded branch is deleted': {
    places: { a: [350, -80], b: [350, 40], b1: [450, 20], b2: [450, 60], c: [350, 120] },
    step: (topic) => {
      toggleFolded(topic('b'));
      remove(topic('b'));
    },
    stays: 'c',
  },
  'a sibling goes to the end of the column': {
    places: { a: [350, 20], b: [350, 80], c: [350, 120], d: [350, 200] },
    step: (topic) => reparentInPlace(topic('c'), topic('T')),
    stays: 'a',
  },
  'a sibling further out grows, and comes in line': {
    places: { a: [350, 50], a2: [450, 70], b: [350, 110], c: [350, 150], d: [470, 190], d1: [570, 190] },
    step: (topic) => changeText(topic('d'), 'a\ntext\nwith\nsix\nlines\nhere'),
    stays: 'a',
  },
  'a branch beside it gets a boundary, and grows': {
    places: { c: [530, 80], d: [410, 140], F: [350, 180], F1: [450, 160] },
    step: (topic) => {
      createBoundary(topic('T').map, [topic('T')]);
      changeText(topic('c'), 'a\ntext\nwith\nsix\nlines\nhere');
    },
    stays: 'F',
  },
  'a text near it gets long and short again': {
    places: { b: [350, 0], c: [510, 140], F: [500, 100], F2: [600, 120] },
    step: (topic) => {
      for (const text of ['a text that is much longer', 'b']) changeText(topic('b'), text);
    },
    stays: 'F',
  },
  'it stands between its topic and the central one, and gets a subtopic': {
    places: { b: [40, 20], b2: [-60, 40] },
    step: (topic) => typeTopic(topic('b2'), 'new'),
    stays: 'b',
  },
  'a sibling is dropped between it and a branch': {
    places: { a: [350, 0], b: [350, 50], c: [350, 130], c1: [450, 90] },
    step: (topic) => drop(topic('b'), 20, -30),
    stays: 'a',
  },
  'a sibling goes, and the line to a subtopic runs past it': {
    places: { a: [350, 0], b: [350, 60], b2: [450, 80], c: [430, 120], c1: [530, 80], d: [370, 240] },
    step: (topic) => remove(topic('a')),
    stays: 'b',
  },
  'its subtopic is dropped on another topic': {
    places: { F: [350, 240], F1: [450, 240] },
    step: (topic) => drop(topic('F1'), -430, -230),
    stays: 'F',
  },
};

test.each(Object.entries(ARRANGED))('a topic stays where a user has put it when %s', (_, row) => {
  const { topic } = columnAt(row.places);
  const { center } = topic(row.stays).box;
  row.step(topic);
  expect(topic(row.stays).box.center).toEqual(center);
});

test('a column closes up to the usual spacing, not further, where a large branch goes', () => {
  const { topic } = columnAt({ a: [410, 0], b: [350, 80], b1: [450, 40], b3: [450, 120], c: [350, 160] });
  remove(topic('b'));
  expect(spacingsOf([topic('a'), topic('c')])[0]).toBeGreaterThanOrEqual(SPACING.sub);
});

test('a callout below its topic stays below it when that grows', () => {
  const { topic } = columnAt({ a: [350, 40], b: [350, 100] });
  const made = typeTopic(topic('b'), 'a longer callout', callout);
  made.box.setCenter(topic('b').box.center.plus(new Point(40, 60)));
  changeText(topic('b'), 'three\nlines\nhere');
  expect(made.box.center.y).toBeGreaterThan(topic('b').box.center.y + 40);
});

test('a callout in a folded branch comes back to its topic when others make that long and short again', () => {
  const { map, topic } = columnAt({ c: [350, 160], c1: [450, 120], c2: [450, 160], c3: [450, 200] });
  typeTopic(topic('c1'), 'a longer callout', callout);
  toggleFolded(topic('c'));
  const before = placesOf(map);
  for (const text of ['three\nlines\nhere', 'c1']) changeText(topic('c1'), text);
  expect(placesOf(map)).toEqual(before);
});

test('a new sibling pushes a topic whose edge it would cover', () => {
  const { map, topic } = openAt('C\n  a\n  b', { C: [0, 0], a: [110, -80], b: [150, -10] });
  typeSibling(topic('a'));
  expect(coveredTopics(map)).toEqual([]);
});

test.each<[string, Places, string, string[], number, number]>([
  ['as far as a branch needs', { a: [450, 0], a2: [570, 20], F: [530, -10] }, 'a', [], 0, 28],
  ['clear of a line, too', { a: [450, 0], a2: [580, 20], F: [420, 0] }, 'F', [], 0, -38],
  ['nowhere from beside a sibling', { a: [450, 0], a1: [560, -20], a2: [560, 20] }, 'a2', [], 0, 0],
  ['nowhere for hidden ones', { a: [450, 0], a1: [550, -20], F: [540, -20] }, 'F', ['a'], 0, 0],
  ['nowhere for what it hides', { a: [450, 0], F: [410, -40], F2: [520, -20] }, 'F', ['F'], 0, 0],
])('a branch that is put on others goes %s', (_, places, name, folded, x, y) => {
  const { topic } = columnAt(places);
  for (const each of folded) toggleFolded(topic(each));
  const offset = offsetToFreePlace(branchWithCallouts(topic(name)));
  expect([offset.x, offset.y].map(Math.round)).toEqual([x, y]);
});

test('what is hidden covers nothing, and nothing has to keep clear of it', () => {
  const { topic } = columnAt({ a: [450, 0], a1: [580, -20], F: [510, -30], F1: [590, -30] });
  expect(coversOthers(topic('F1'))).toBe(true);
  toggleFolded(topic('a'));
  expect(coversOthers(topic('F1'))).toBe(false);
  toggleFolded(topic('a'));
  toggleFolded(topic('F'));
  expect([offsetClearOfTopics(topic('F')), offsetToFreePlace([topic('F1')])]).toEqual([
    new Point(),
    new Point(),
  ]);
});

test('each further boundary around a branch moves its neighbour by the room for one line', () => {
  const { map, topic } = columnAt({ a: [350, -40], b: [350, 0], c: [350, 40] });
  selectOnly(map, topic('a'));
  createTopicForUser(map, child);
  const [, two = 0, three = 0] = [1, 2, 3].map(() => {
    createBoundary(map, [topic('a')]);
    return topic('b').box.center.y;
  });
  expect(three - two).toBeCloseTo(8);
});
