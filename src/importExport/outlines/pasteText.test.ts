/*
 * Pastes texts into small maps and compares what comes out: the outline that `writeOutline`
 * returns, the places of the boxes, and what undo and redo bring back. Before each test a new map
 * with the branch C, A, B and a separate topic F replaces the four shared variables; a test that
 * needs another map assigns those that it uses again. The usual course is to select a target,
 * paste, and read the map, after `comeToRest` where a step was undone.
 */
import { beforeEach, expect, test } from 'vitest';
import { Point } from '../../foundation/geometry/point.ts';
import { Rect } from '../../foundation/geometry/rect.ts';
import { defined } from '../../foundation/testing/defined.ts';
import { openWithHistory } from '../../history/testing/openWithHistory.ts';
import { changeText } from '../../model/live/commands/changeText.ts';
import type { Topic } from '../../model/live/items/topic.ts';
import { setPlaceMark } from '../../model/live/overlays.ts';
import { select, typeTopic } from '../../model/live/testing/commands.ts';
import { coveredTopics, leaningSides } from '../../model/live/testing/tidiness.ts';
import { shownOf } from '../../view2d/testing/shownOf.ts';
import { writeOutline } from './outline.ts';
import { pasteText } from './pasteText.ts';
import { textFiles } from './textFiles.ts';

let { map, topic, stack, comeToRest } = openWithHistory();
beforeEach(() => {
  ({ map, topic, stack, comeToRest } = openWithHistory('C\n  A\n    B\nF'));
});

const named = (text: string): Topic => {
  const found = defined(
    map.topics.find((each) => each.text.getValue() === text),
    `topic ${text}`,
  );
  return found;
};

test('an outline hangs on the selected topic, to its outer side, as one step', () => {
  const before = writeOutline(map);
  select(map, 'B');
  pasteText(map, 'one\ntwo\n\tdeep\nthree');
  const { rect, center } = topic('B').box;
  expect(topic('B').children.map(({ text }) => text.getValue())).toEqual(['one', 'two', 'three']);
  const boxes = ['one', 'two', 'three'].map((text) => named(text).box);
  expect(boxes.map(({ position: { x } }) => Math.round(x - rect.right))).toEqual([36, 36, 36]);
  // Heights relative to B: `one` and `three` have to mirror each other, so their sum is near 0,
  // and `deep`, the only child of `two`, is level with it.
  const [one, two, three] = boxes.map((box) => box.center.y - center.y);
  expect(Math.abs((one ?? 0) + (three ?? 0))).toBeLessThan(3);
  expect(named('deep').box.center.y - center.y).toBeCloseTo(two ?? 0, 0);
  comeToRest();
  const { x, y } = named('deep').box.center;
  stack.undo();
  comeToRest();
  expect(writeOutline(map)).toBe(before);
  expect(stack.isAtStart).toBe(true);
  stack.redo();
  comeToRest();
  expect(writeOutline(map)).toBe(
    'C\r\n\tA\r\n\t\tB\r\n\t\t\tone\r\n\t\t\ttwo\r\n\t\t\t\tdeep\r\n\t\t\tthree\r\nF\r\n',
  );
  const again = named('deep').box.center;
  expect(Math.max(Math.abs(again.x - x), Math.abs(again.y - y))).toBeLessThan(1);
});

// In the first row no line is indented, so the kind of mark alone tells the level: o is one level
// below •, ▪ one below o, and the next • returns to the first. The second row has the same tree by
// 0, 4 and 8 blanks.
test.each([
  ['by marks', 'Costs\n•\tGround\no\tPrice\n▪\tIn May\n•\tRoof'],
  ['by blanks', 'Costs\n• Ground\n    ◦ Price\n        ▪ In May\n• Roof'],
])('a list of a text processor that tells its levels %s keeps these, and loses its marks', (_, text) => {
  select(map, 'B');
  pasteText(map, text);
  expect(writeOutline(map)).toContain(
    ['Costs', 'Ground', '\tPrice', '\t\tIn May', 'Roof'].map((line) => `\t\t\t${line}\r\n`).join(''),
  );
});

// Numbers count as marks only in some texts: 1 and 2 are dropped, but 3 and 17 don't follow each
// other and stay. With `1.1` below it even `1.` stays, while a `9.30` below it doesn't save it. A
// single line keeps its dash.
test.each([
  ['- Oats\n  * Milk\n- Eggs', ['Oats', '\tMilk', 'Eggs']],
  ['Buy\n1. Oats\n\t1) Milk\n2. Eggs', ['Buy', 'Oats', '\tMilk', 'Eggs']],
  ['3. May\n17. June', ['3. May', '17. June']],
  ['1. Aim\n\t1.1 Question\n2. Theory', ['1. Aim', '\t1.1 Question', '2. Theory']],
  ['1. Opening\n\t9.30 Coffee\n2. Talks', ['Opening', '\t9.30 Coffee', 'Talks']],
  ['- 5 degrees', ['- 5 degrees']],
])('%j loses the marks of a typed list, and nothing else', (text, lines) => {
  select(map, 'B');
  pasteText(map, text);
  expect(writeOutline(map)).toContain(lines.map((line) => `\t\t\t${line}\r\n`).join(''));
});

test('pasted lines and cells stand as if they had been typed', () => {
  const lines = ['one', 'two 2', 'three'];
  const places = [true, false].map((isPasted) => {
    ({ map, topic } = openWithHistory('C'));
    const mains = ['A', 'B', 'D'].map((text) => typeTopic(topic('C'), text));
    for (const main of mains) for (const text of ['x', 'y', 'z']) typeTopic(main, text);
    const [first = topic('C')] = mains;
    select(map, first);
    // A string pattern replaces just the first blank, so `two 2` is pasted as two cells, `two` and
    // `2`, and has to end up as one text with a blank.
    if (isPasted) pasteText(map, lines.join('\n').replace(' ', '\t'));
    else for (const text of lines) typeTopic(first, text);
    // Dividing by 3 before rounding forgives small differences in height: 60 and 61 both give 20.
    return map.topics.map(({ text, box: { center } }) => {
      return `${text.getValue()} ${Math.round(center.x)} ${Math.round(center.y / 3)}`;
    });
  });
  expect(places[0]?.toSorted()).toEqual(places[1]?.toSorted());
});

test('each paste is a step of its own, however fast they follow each other', () => {
  select(map, 'F');
  pasteText(map, 'one\ntwo');
  // Follows without `comeToRest`; if both pastes shared a step, the first undo would also take
  // `one` and `two` away.
  pasteText(map, 'three\n\tfour');
  expect(topic('F').children).toHaveLength(3);
  stack.undo();
  comeToRest();
  expect(topic('F').children.map(({ text }) => text.getValue())).toEqual(['one', 'two']);
  stack.undo();
  comeToRest();
  expect(topic('F').children).toEqual([]);
});

test('no topic of an outline lies over another, nor over those that were there', () => {
  const long = 'word '.repeat(60);
  const text = `a\n\ta1\n\t\t${long}\n\t\ta12\n\ta2\n\ta3\nb\n\tb1 ${long}\n\tb2\n\tb3`;
  // B comes twice, so that the second outline has to find room beside the first; A is filled last,
  // when its branch has already grown.
  for (const target of ['B', 'B', 'F', 'A']) {
    select(map, target);
    pasteText(map, text);
  }
  expect(coveredTopics(map)).toEqual([]);
});

test('topics of an outline stand around their parent, however much hangs on the first one', () => {
  ({ map } = openWithHistory('C\n  A'));
  select(map, 'A');
  pasteText(map, 'a\n\ta1\n\ta2\n\ta3\nb\nc');
  expect(leaningSides(map)).toEqual([]);
});

test('on the left of its parent a topic carries its outline to the left', () => {
  // Has to come before B is moved, since it reads B's old position; B then goes 200 to the left of
  // A's new place.
  topic('A').box.setPosition(topic('C').box.position.minus(topic('B').box.position));
  topic('B').box.setPosition(topic('A').box.position.minus(new Point(200, 0)));
  select(map, 'A');
  pasteText(map, 'x\na much longer text');
  // In one column with the topic that is already there.
  const { right, bottom } = topic('B').box.rect;
  for (const text of ['x', 'a much longer text']) {
    // The texts differ much in width, so equal right edges show that the column is aligned on the
    // side of the parent.
    expect(named(text).box.rect.right).toBeCloseTo(right, 0);
    expect(named(text).box.rect.top).toBeGreaterThan(bottom);
  }
});

test('without a selected topic the outline stands where the map was touched last', () => {
  // Nothing is selected in the new map, so the mark decides: its left top corner, 1000,1000,
  // becomes the position of the topic.
  setPlaceMark(map, new Rect(1000, 1000, 100, 40));
  pasteText(map, 'one');
  expect(named('one').isFloating).toBe(true);
  expect(String(named('one').box.position)).toBe('1000,1000');
});

test('lists without a common heading stand one below the other, in their order and without large holes', () => {
  const list = (name: string, count: number, below = '') =>
    [name, ...Array.from({ length: count }, (_, i) => `\t${name} ${i}${below}`)].join('\n');
  for (const lists of [
    [list('Groceries', 6), list('Hardware', 6), list('Post', 2)],
    [list('A', 12), 'B', list('C', 9, '\n\t\tx\n\t\ty\n\t\tz'), list('D', 1), list('E', 10)],
  ]) {
    ({ map, topic } = openWithHistory('C\n  A\n  B'));
    pasteText(map, lists.join('\n'));
    const areas = map.floats.map(({ box }) => box.branchArea(({ box: { rect } }) => rect));
    // Top of each tree minus the bottom of the one before. A positive smallest gap also proves the
    // order, as a tree in the wrong place would give a negative one.
    const gaps = areas.slice(1).map(({ top }, i) => top - (areas[i]?.bottom ?? top));
    expect([areas.length, Math.min(...gaps) > 0, Math.max(...gaps) < 150]).toEqual([
      lists.length,
      true,
      true,
    ]);
  }
});

test('what was pasted beside a tree stays there when a text of the tree changes', () => {
  ({ map, topic } = openWithHistory('C'));
  select(map, 'C');
  pasteText(map, 'one\n\tx\n\ty\ntwo\n\tx\n\ty\nthree\n\tx\n\tlast');
  select(map);
  pasteText(map, 'Lonely place\nTwo');
  const places = () => ['Lonely place', 'Two'].map((text) => String(named(text).box.position));
  const before = places();
  changeText(named('last'), 'l');
  expect(places()).toEqual(before);
});

test('a single address becomes the first link of the selected topic, or of a new one', () => {
  topic('A').link.setValue('http://old.org;');
  select(map, 'A');
  // The blanks are trimmed and the scheme is recognized in capitals, but the address keeps its
  // spelling.
  pasteText(map, ' HTTPS://new.org ');
  expect(topic('A').link.getValue()).toBe('HTTPS://new.org;http://old.org;');
  select(map);
  pasteText(map, 'https://new.org');
  const added = map.topics.at(-1);
  expect([added?.isFloating, added?.link.getValue(), map.topics.length]).toEqual([
    true,
    'https://new.org',
    5,
  ]);
  stack.undo();
  comeToRest();
  expect(map.topics).toHaveLength(4);
  // Without a scheme this is plain text.
  pasteText(map, 'new.org');
  expect(named('new.org').isFloating).toBe(true);
});

test('text without any line does nothing', () => {
  pasteText(map, ' \r\n  ');
  expect(stack.isAtStart).toBe(true);
});

test('main topics of a text with one root are evenly spaced, also next to a large branch', () => {
  ({ map } = openWithHistory());
  textFiles.read('C\n\tA\n\t\tw\n\t\tx\n\t\ty\n\t\tz\n\tB\n\tD\n\tE\n\tF\n\tG')(map);
  // A with its four children is left out; the distances between the other five must not be
  // stretched by it.
  const heights = ['B', 'D', 'E', 'F', 'G'].map((text) => named(text).box.center.y);
  expect(heights.slice(1).map((y, i) => Math.round(y - (heights[i] ?? 0)))).toEqual([60, 60, 60, 60]);
});

test('a text file fills a map, and hangs on nothing that is selected there', () => {
  const before = writeOutline(map);
  select(map, 'A');
  textFiles.read('Plan\r\n\tFirst\r\n\t\tStep\r\nNotes\r\n')(map);
  expect(writeOutline(map)).toBe(`${before}Plan\r\n\tFirst\r\n\t\tStep\r\nNotes\r\n`);
  // Fails while reading, before there is a function that could change a map.
  expect(() => textFiles.read('PNG\r\n\0\0\0\rIHDR')).toThrow('no text');
});

test('pasted topics fade out as they were when they are undone, and come back so', () => {
  select(map, 'C');
  pasteText(map, 'one\n\tdeep\ntwo');
  comeToRest();
  const shown = shownOf(map);
  const texts = () => map.topics.map(({ text }) => text.getValue());
  const places = () => map.topics.map(({ box }) => box.center);
  const before = [texts(), places()];
  stack.undo();
  // Asked right after the undo, while the topics still fade: `shown` must still see them at their
  // old places. After `comeToRest` they are gone.
  expect(shown(() => [texts(), places()])).toEqual(before);
  comeToRest();
  expect(shown(texts)).not.toContain('one');
  stack.redo();
  expect(shown(() => [texts(), places()])).toEqual(before);
});
