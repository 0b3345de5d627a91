/*
 * Fills maps from indented outlines and checks where the topics end up. `topicsOf` turns an
 * outline into imported topics and `fill` hands them to `fillMap`; the tests then read boxes by
 * their text through `rectOf`, or ask `coveredTopics` for overlaps. The last two tests also delete
 * a topic, to see how imported columns react to later edits.
 */
import { expect, test } from 'vitest';
import { type MapPoint, Point } from '../foundation/geometry/point.ts';
import { Rect } from '../foundation/geometry/rect.ts';
import { deleteSelected } from '../model/live/commands/deleteSelected.ts';
import { select } from '../model/live/testing/commands.ts';
import { openTestMap } from '../model/live/testing/openTestMap.ts';
import { coveredTopics } from '../model/live/testing/tidiness.ts';
import { type ForeignTopic, fillMap } from './foreignMap.ts';

/** One topic for each line of an indented outline; those in the first column have no parent, a "+" folds. */
function topicsOf(outline: string, position?: MapPoint): ForeignTopic[] {
  const above: ForeignTopic[] = [];
  // `above` keeps the latest topic of each level, and one space of indent is one level, so the
  // parent is the entry one level up. In the first column that is `above[-1]`, which is undefined.
  return outline.split('\n').map((line) => {
    const level = line.search(/\S/);
    const text = line.trim().replace('+', '');
    const topic = { parent: above[level - 1], text, isFolded: line.includes('+'), position };
    above[level] = topic;
    return topic;
  });
}

function fill(topics: readonly ForeignTopic[], spreadsFloats = false) {
  const opened = openTestMap();
  fillMap(opened.map, { topics, spreadsFloats });
  // Looks the topic up at each call, so it also gives places after later edits. Of equal texts the
  // first counts, and a missing one gives an empty rectangle.
  const rectOf = (text: string) =>
    opened.map.topics.find((topic) => topic.text.getValue() === text)?.box.rect ?? new Rect();
  return { ...opened, rectOf };
}

test('main topics stand in groups of six beside their parent, wherever it is', () => {
  const outline = ['C', ...['1', '2', '3', '4', '5', '6'].flatMap((name) => [` ${name}`, `  ${name}a`])];
  for (const position of [new Point(), new Point(900, 400), new Point(-900, -400)]) {
    const { rectOf } = fill(topicsOf(outline.join('\n'), position));
    const { left, right } = rectOf('C');
    const { x, y } = rectOf('C').getCenter();
    expect(rectOf('C').topLeft).toEqual(position);
    const rows = ['1', '2', '3', '4', '5', '6'].map((name) => {
      const center = rectOf(name).getCenter();
      return [center.x > x ? 'right' : 'left', Math.round(center.y - y)];
    });
    // Three topics on a side have their middle at row (3 - 1) / 2 = 1, so rows 0, 1 and 2 lie at
    // -60, 0 and 60 from the root's centre.
    const column = [-60, 0, 60];
    expect(rows).toEqual([...column.map((row) => ['right', row]), ...column.map((row) => ['left', row])]);
    // Each branch grows away from its parent.
    expect(rectOf('1a').left - rectOf('1').right).toBeCloseTo(50);
    expect(rectOf('4').left - rectOf('4a').right).toBeCloseTo(50);
    expect([rectOf('1').left - right, left - rectOf('4').right].map(Math.round)).toEqual([50, 50]);
  }
});

test('branches and floating trees make room for each other', () => {
  const long = 'a text that goes on '.repeat(12);
  const branch = (name: string, count: number) =>
    [` ${name}`, ...Array.from({ length: count }, (_, i) => `  ${name}${i} ${i % 3 ? '' : long}`)].join('\n');
  // Branches have from none to six subtopics, of which numbers 0 and 3 get the long text, so
  // neighbours differ much in height and width.
  const tree = Array.from({ length: 15 }, (_, i) => branch(`b${i}`, i % 7)).join('\n');
  const outline = ['C', tree, 'F', tree, 'G', tree, 'H'].join('\n');
  for (const spreads of [true, false])
    expect(coveredTopics(fill(topicsOf(outline), spreads).map)).toEqual([]);
});

test('floating topics that cover each other in the file are placed beside each other', () => {
  // So many floating topics exceed the limit of 50, so `spreadsFloats` places them in rows;
  // without it, they start from one shared corner.
  const heap = Array.from({ length: 250 }, (_, i) => `topic ${i}`).join('\n');
  for (const spreads of [true, false])
    expect(coveredTopics(fill(topicsOf(heap, new Point(5, 5)), spreads).map)).toEqual([]);
});

test('folded branches take no room, and have their places when they are opened', () => {
  const { map, rectOf } = fill(topicsOf('C\n A+\n  A1\n   A11\n  A2\n  A3\n  A4\n B'));
  expect(map.topics.filter(({ isVisible }) => isVisible)).toHaveLength(3);
  // Two topics on a side stand one row above the root and level with it, 60 apart, and A's hidden
  // subtopics must not widen that.
  expect(rectOf('B').getCenter().y - rectOf('A').getCenter().y).toBeCloseTo(60);
  expect(rectOf('A11').left).toBeCloseTo(rectOf('A1').right + 50);
});

test('an imported column closes up when a subtopic is deleted, as a typed one does', () => {
  const { map, rectOf } = fill(topicsOf('C\n Places\n  Rome\n  Paris\n  Oslo\n  Vienna'));
  const gaps = (...texts: string[]) =>
    texts.slice(1).map((text, i) => Math.round(rectOf(text).top - rectOf(texts[i] ?? '').top));
  const [even] = gaps('Rome', 'Paris');
  select(map, ...map.topics.filter(({ text }) => text.getValue() === 'Paris'));
  deleteSelected(map);
  expect(gaps('Rome', 'Oslo', 'Vienna')).toEqual([even, even]);
});

test('an imported branch stays below the rows of others when a folded one between them is deleted', () => {
  const { map, rectOf } = fill(
    topicsOf('C\n Places\n  Rome\n  Paris+\n   Louvre\n   Seine\n  Oslo\n   Harbour\n   Opera'),
  );
  select(map, ...map.topics.filter(({ text }) => text.getValue() === 'Paris'));
  deleteSelected(map);
  // Harbour is the first of Oslo's two subtopics, so it is the one that could run into Rome's row
  // when Oslo moves up.
  expect(rectOf('Harbour').top).toBeGreaterThan(rectOf('Rome').bottom);
});
