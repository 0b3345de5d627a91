import { expect, test } from 'vitest';
import { SeededRandom } from '../../history/testing/draw.ts';
import { mergeNotes } from './mergeNotes.ts';
import { depthOf, linesOf, noteOf as noteOfLines } from './noteLines.ts';

/** Paragraphs, or HTML as it is. */
const noteOf = (text: string) => {
  const blocks = text.split('|').map((block) => (block.startsWith('<') ? block : `<p>${block}</p>`));
  return text && `<html><body>${blocks.join('')}</body></html>`;
};

const ul = (items: string) => `<ul>${items.replace(/\w+/g, '<li>$&</li>')}</ul>`;
const table = (rows: string) =>
  `<table><tbody>${rows.replace(/\w+/g, '<tr><td>$&</td></tr>')}</tbody></table>`;
const row = (cells: string) => table('x').replace('x', cells.split(' ').join('</td><td>'));
const below = (items: string) => `<ul><li>one${ul(items)}</li></ul>`;

test.each([
  ['what each has added', 'a|b', 'a|m|b', 'a|b|t', 'a|m|b|t'],
  ['what each has added in the same place', 'a', 'a|m', 'a|t', 'a|m|t'],
  ['what each has taken out', 'a|b|c|d', 'a|b|d', 'a|c|d', 'a|d'],
  ['what each has changed, one below the other', 'a|b|c', 'a1|b|c', 'a|b1|c', 'a1|b1|c'],
  ['a change beside a new paragraph', 'a|b', 'a|b|m', 'a|b1', 'a|b1|m'],
  ['a paragraph that both have changed', 'a|b|c', 'a|bm|c', 'a|bt|c', 'a|bm|bt|c'],
  ['a paragraph that both have changed alike', 'a|b', 'a|b1', 'a|b1', 'a|b1'],
  ['what one has changed, and the other one taken out', 'a|b', 'a', 'a|b1', 'a|b1'],
  ['what one has moved', 'a|b|c|d', 'b|c|a|d', 'a|b|c1|d', 'b|c1|a|d'],
  ['what one has moved, and the other one changed', 'a|b|c|d', 'b|c|d|a', 'a1|b|c|d', 'a1|b|c|d'],
  ['what both have moved', 'a|b|c|d', 'b|c|d|a', 'b|a|c|d', 'b|c|d|a'],
  ['what nobody has written before', '', 'm', 't', 'm|t'],
  ['nothing', 'a|b', 'a', 'b', ''],
  ['equal paragraphs', 'x|a|x|b|x', 'x|a|x|b', 'x|a1|x|b|x', 'x|a1|x|b'],
  ['items', ul('a b c'), ul('a b c m'), ul('a1 c'), ul('a1 c m').replaceAll(' ', '')],
  ['rows', table('a b c'), table('a b1 c'), table('a b t c'), table('a b1 t c')],
  ['what each has written in a row', row('a b b c'), row('a m b c'), row('a1 b t c'), row('a1 m t c')],
  ['items below an item', below('a b'), below('a b m'), below('a t b'), below('a t b m')],
  ['a list that others have left', `a|${ul('a')}`, 'a', `a1|${ul('a')}`, 'a1'],
  ['a list that one has taken out', `a|${ul('a b')}`, 'a', `a|${ul('a b c')}`, `a|${ul('c')}`],
  [
    'a list of another kind',
    ul('a b'),
    ul('a b').replaceAll('ul', 'ol'),
    ul('a1 b'),
    ul('a1 b').replaceAll('ul', 'ol'),
  ],
])('a note of two people holds %s', (_, before, mine, theirs, both) => {
  const [from, to] = [[before, mine, theirs].map((note) => noteOf(note.replaceAll(' ', ''))), both];
  const [began = '', note = '', other = ''] = from;
  expect(mergeNotes(note, other, began)).toBe(noteOf(to.replaceAll(' ', '')));
});

test('a correction of the same line is told, and nothing else', () => {
  const toldOf = (mine: string, theirs: string) => {
    let told = 0;
    mergeNotes(noteOf(mine), noteOf(theirs), noteOf('a|b'), () => told++);
    return told;
  };
  expect([
    toldOf('a1|b', 'a2|b'),
    toldOf('a1|b', 'a|b2'),
    toldOf('a|b|m', 'a|b|t'),
    toldOf('b', 'a1|b'),
    // One has also taken out the line above it.
    toldOf('a|b1', 'b2'),
  ]).toEqual([1, 0, 0, 0, 1]);
});

const RICH = noteOf(
  `a1|<p><br></p>|${ul('a2 a3')}|<p><br></p>|${table('a4 a5 a6')}|a7|<ol><li>b1${ul('b2 b3')}</li><li>b4</li></ol>`,
).replaceAll(' ', '');
const wordsIn = (note: string): string[] => note.match(/\w\d+/g) ?? [];
const BROKEN = /<(p|body)>(<p>)?<(li|tr)|<\/(p|ul|ol|table)><(li|tr)|<\/(li|tr)><p/;

/** Adds, corrects, takes out and moves a few lines. */
function changeAtRandom(note: string, draw: SeededRandom, writer: string): string {
  let lines = linesOf(note);
  for (let i = 0; i < 4; i++) {
    const hasNothingBelow = (at: number) => depthOf(lines[at + 1] ?? '0') <= depthOf(lines[at] ?? '');
    const at = draw.oneOf([...lines.keys()].filter((each) => hasNothingBelow(each)));
    const line = lines[at ?? -1];
    if (at === undefined || line === undefined) break;
    const other = line.replace(/\w\d+|<br>/, `${writer}${draw.below(1e9)}`);
    const rest = lines.toSpliced(at, 1);
    const alike = [...rest.keys()].filter((each) => rest[each]?.slice(0, 5) === line.slice(0, 5));
    const ways = [rest, lines.toSpliced(at, 1, other), lines.toSpliced(at, 0, other)];
    lines = draw.oneOf([...ways, rest.toSpliced(draw.oneOf(alike) ?? at, 0, line)]) ?? lines;
  }
  return noteOfLines(lines);
}

test('no new word is lost, nothing comes back or stands there twice, and lists stay whole', () => {
  expect(noteOfLines(linesOf(RICH))).toBe(RICH);
  for (let seed = 0; seed < 1000; seed++) {
    const draw = new SeededRandom(seed);
    const [mine, theirs] = [changeAtRandom(RICH, draw, 'm'), changeAtRandom(RICH, draw, 't')];
    const isMeant = (word: string) =>
      !wordsIn(RICH).includes(word) || (mine.includes(word) && theirs.includes(word));
    const meant = new Set([...wordsIn(mine), ...wordsIn(theirs)].filter(isMeant));
    const both = mergeNotes(mine, theirs, RICH);
    expect([seed, ...wordsIn(both).sort()]).toEqual([seed, ...[...meant].sort()]);
    expect(both).not.toMatch(BROKEN);
  }
});
