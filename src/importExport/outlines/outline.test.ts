import { expect, test } from 'vitest';
import { openTestMap } from '../../model/live/testing/openTestMap.ts';
import { type OutlineItem, readOutline, writeOutline } from './outline.ts';
import { textFiles } from './textFiles.ts';

/** Each idea with its ancestors, as in "a/b/c". */
function waysOf(text: string): string[] {
  const way = ({ text, parent }: OutlineItem): string => (parent ? `${way(parent)}/${text}` : text);
  return readOutline(text).map(way);
}

test.each([
  ['a level that was left is found again', 'A\n\tB\n\t\tC\nD\n\t\tE', ['A', 'A/B', 'A/B/C', 'D', 'A/B/E']],
  ['skipped levels close up', 'A\n\t\t\tB\n\tC', ['A', 'A/B', 'A/C']],
  ['the first line is at the top', '\t\tA\n\tB', ['A', 'A/B']],
  ['a part of a longer outline keeps its tree', '\t\tA\n\t\t\tB\n\n\t\tC\n\t\t\tD', ['A', 'A/B', 'C', 'C/D']],
  ['bars count as tabs', 'A\n|B\n\t|C', ['A', 'A/B', 'A/B/C']],
  ['any line ends', 'A\r\n\tB\rC\n\n\tD', ['A', 'A/B', 'C', 'C/D']],
  ['blanks around a text don’t matter', '  A \n   \n\t B  ', ['A', 'A/B']],
  ['a line of tabs counts only with others below it', 'A\n\t\n\t\tB\n\t\t\n\t', ['A', 'A/', 'A//B']],
  ['items of a list lose their marks', '- A\n\t- B\n- C', ['A', 'A/B', 'C']],
  ['cells of a table stay apart', 'Name\tAge\nAda\t\t36\t', ['Name Age', 'Ada 36']],
  ['words on two lines of a slide stay apart', 'Hello\vWorld\n\tA', ['Hello World', 'Hello World/A']],
  ['wide blanks tell levels', 'A\n　B\n　　C\nD', ['A', 'A/B', 'A/B/C', 'D']],
  ['blanks tell levels', '  A\n    B\n       C\n    D\n E\n\n  F', ['A', 'A/B', 'A/B/C', 'A/D', 'E', 'E/F']],
])('%s', (_, text, ways) => {
  expect(waysOf(text)).toEqual(ways);
});

test('each idea has its number, index, depth and number of children', () => {
  const places = readOutline('A\n\tB\nC\n\t\tD').map((idea) => [
    idea.id,
    idea.index,
    idea.depth,
    idea.children,
  ]);
  expect(places).toEqual([
    [0, 0, 0, 1],
    [1, 1, 1, 1],
    [2, 2, 0, 0],
    [3, 3, 2, 0],
  ]);
});

test('a map is written as its trees, without callouts, and can be read again', () => {
  const { map, topic } = openTestMap('C\n  A\n    B\n    (K)\n  D\nF\n  G');
  topic('B').text.setValue('B\nb');
  const text = writeOutline(map);
  expect(text).toBe('C\r\n\tA\r\n\t\tB b\r\n\tD\r\nF\r\n\tG\r\n');
  expect(waysOf(text)).toEqual(['C', 'C/A', 'C/A/B b', 'C/D', 'F', 'F/G']);
});

test('a map that was saved as text keeps the numbers in its texts when it is opened again', () => {
  const saved = 'C\r\n\t1. Week\r\n\t2. Week\r\n';
  const { map } = openTestMap('');
  textFiles.read(saved)(map);
  expect(writeOutline(map)).toBe(saved);
});
