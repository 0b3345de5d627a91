/*
 * Calls the methods of `ImportingContext` on a small map and compares the undo steps they leave,
 * written as arrays of the step's kind followed by its recorded changes. `take` prepares a context
 * on topic A, runs some work and returns the last step, or undefined if there is none. Layout
 * methods for new maps are checked to leave no step at all, and the last test runs single steps
 * through `EditCheck`.
 */
import { expect, test } from 'vitest';
import { Point } from '../foundation/geometry/point.ts';
import { EditCheck } from '../history/testing/checkEdit.ts';
import { lastStep } from '../model/live/testing/commands.ts';
import { openTestMap } from '../model/live/testing/openTestMap.ts';
import { ImageType } from '../model/properties/enums.ts';
import { ImportingContext } from './importingContext.ts';

const MAP = 'C\n  A\n    A1\n  B\nF';
const PICTURE = '0b6e7a70-0001-4000-8000-000000000001';

/** A context on topic A; `work` then takes one step. */
function take(work: (context: ImportingContext) => void) {
  const opened = openTestMap(MAP);
  const context = new ImportingContext(opened.map).with(opened.topic('A'));
  work(context);
  return { ...opened, context, step: opened.stack.last && lastStep(opened.stack) };
}

// The text is written without a comparison, so the same text still makes a step, though one
// without changes. In the font row the empty name is skipped and only bold makes a step. A
// semicolon inside a link becomes %3b, because semicolons separate the links of a topic. Both
// images come out 100 wide with their proportions kept: 400,200 as 100,50 and 50,20 as 100,40.
test.each<[string, (context: ImportingContext) => void, unknown[]]>([
  ['text', (c) => c.text('New'), [1001, [1001, 'A', 'New']]],
  ['the same text', (c) => c.text('A'), [1001]],
  ['no text', (c) => c.text(), [1001, [1001, 'A', '']]],
  ['a note', (c) => c.note('x'), [1019, [1019, '', '<html><body>x</body></html>']]],
  ['a link', (c) => c.link('example.org/a;b'), [1020, [1020, '', 'http://example.org/a%3bb']]],
  ['a mail link', (c) => c.link('mailto:ada@example.org'), [1020, [1020, '', 'mailto:ada@example.org']]],
  ['a format', (c) => c.format('topic', { shape: 5 }), [1005, [1005, '0', '5']]],
  [
    'a short web colour',
    (c) => c.format('topic', { fillColor: '#f0a' }),
    [5001, [1009, expect.anything(), '0xff00aa']],
  ],
  ['the font', (c) => c.format('font', { name: '', bold: true }), [1014, [1014, 'false', 'true']]],
  ['the map', (c) => c.format('map', { bgColor: '#102030' }), [6001, [6001, expect.anything(), '0x102030']]],
  ['any cell', (c) => c.change(1017, ({ topic }) => topic?.tieShape, 3), [1017, [1017, '0', '3']]],
  ['a large image', (c) => c.imageSizeFromText('400,200'), [1023, [1023, expect.anything(), '100,50']]],
  ['a small image', (c) => c.imageSizeFromText('50,20'), [1023, [1023, expect.anything(), '100,40']]],
  ['folding', (c) => c.collapse(true), [1002, [1002, 'false', 'true']]],
  ['the rainbow', (c) => c.rainbow(false), [6014, [6014, 'false', 'false']]],
])('%s is one step', (_, work, step) => {
  expect(take(work).step).toEqual(step);
});

test('a missing value, or one that changes nothing, makes no undo step', () => {
  // A is not folded, and the context has no current relationship or boundary, so
  // `collapse(false)`, `label` and the boundary format find nothing to change. A size with a zero
  // side is dropped too.
  const { stack } = take((context) => {
    context.note().note('').link('').addLink().label('x').icon().freeMindIcon('no such icon');
    context.image('', ImageType.pngImage).background('', ImageType.pngImage).imageSizeFromText('0,5');
    context.position(null).collapse(false).style().format('topic', { fillColor: '', shape: undefined });
    context
      .change(1020, ({ topic }) => topic?.link, '')
      .format('boundary', { lineWidth: 2 })
      .relationship(context.topic, null);
  });
  expect(stack.steps).toEqual([]);

  // The first line makes four steps. The second repeats its values: the note and the image equal
  // the stored ones, and adding a link that is already listed leaves the list and its order alone.
  const again = take((context) => {
    context.note('x').link('a.org').addLink('b.org').image(PICTURE, ImageType.pngImage);
    context.note('x').addLink('http://a.org').image(PICTURE, ImageType.pngImage);
  });
  expect(again.stack.steps.map(({ kind }) => kind)).toEqual([1019, 1020, 1020, 1018]);
  expect(again.topic('A').link.getValue()).toBe('http://b.org;http://a.org;');
});

test('a chain of steps makes one item after the other, and skips what is missing', () => {
  const { map } = openTestMap(MAP);
  const made: unknown[] = [];
  const texts = ['New', undefined, null];
  for (const text of texts) {
    // A new context in each round starts without a topic, so nothing carries over from the round
    // before.
    new ImportingContext(map)
      .set((context) => {
        context.floatRange = 10;
      })
      .centralOrFloating(false)
      .text('before')
      .whenPresent(
        () => text,
        (context, value) => context.text(value).note('x').continue(),
      )
      .text('', true)
      .do((topic) => made.push(`${topic?.text.getValue()} ${topic?.hasNote}`));
  }
  // `whenPresent` skips undefined as well as null, and the strict empty text at the end erases
  // nothing, so "before" stays.
  expect(made).toEqual(['New true', 'before false', 'before false']);
});

test('a position is that of the corner, while its record contains centres', () => {
  const { topic, step } = take((context) => context.position(new Point(500, 300)));
  expect(String(topic('A').box.position)).toBe('500,300');
  // The box is moved first and the move recorded afterwards, from the old centre to the new one.
  expect(step).toEqual([197, [195, expect.anything(), '1', String(topic('A').box.center)]]);
});

test('the layout of a whole map moves branches, and floating topics if it shall, and leaves no step', () => {
  const { map, topic, stack } = openTestMap('C\n  A\n    A1\nF\n  B');
  const context = new ImportingContext(map);
  topic('A1').box.setCenter(new Point(5000, 5000));
  topic('F').box.setCenter(new Point(3000, 3000));
  context.arrangeMainBranches();
  expect(topic('A1').box.center.distanceTo(topic('A').box.center)).toBeLessThan(300);
  expect(String(topic('F').box.center)).toBe('3000,3000');
  // Measured only after the branches are arranged: `arrangeAll` arranges them again and then moves
  // F with its whole branch, which must keep this offset.
  const way = topic('B').box.center.minus(topic('F').box.center);
  context.arrangeAll(100);
  const { x, y } = topic('F').box.center;
  expect(Math.max(Math.abs(x), Math.abs(y))).toBeLessThanOrEqual(50);
  expect(String(topic('B').box.center.minus(topic('F').box.center))).toBe(String(way));
  expect(stack.steps).toEqual([]);
});

test('new topics appear near the origin, subtopics at their parent', () => {
  const { context, topic, map } = take((c) => {
    c.floatRange = 8;
    c.floating();
  });
  const { x, y } = context.topic?.box.center ?? new Point(99, 99);
  expect(Math.max(Math.abs(x), Math.abs(y))).toBeLessThanOrEqual(4);
  // A1 is the first child of A, so the new subtopic has index 1. With the floating topic, the five
  // topics of the outline become seven.
  expect(context.subtopic(topic('A')).topic).toBe(topic('A').children[1]);
  expect(map.topics).toHaveLength(7);
});

test('steps can be undone, and each reaches those who share the map', () => {
  const check = new EditCheck(MAP);
  // These run in this order on one map. `position` moves C alone and leaves its subtopics behind,
  // and `balance` then places them beside it again.
  const steps: Record<string, (context: ImportingContext) => void> = {
    floating: (c) => c.floating(),
    subtopic: (c) => c.topic && c.subtopic(c.topic),
    note: (c) => c.note('<b>x</b>'),
    rainbow: (c) => c.rainbow(true),
    color: (c) => c.format('topic', { lineColor: '#123' }),
    position: (c) => c.position(new Point(40, 50)),
    balance: (c) => c.arrangeColumn(30),
    collapse: (c) => c.collapse(true),
  };
  // Each step gets a new context on the central topic, since `floating` and `subtopic` leave their
  // new topic as the current one.
  for (const [name, work] of Object.entries(steps)) {
    const changes = check.run(name, ({ map }) => work(new ImportingContext(map).with(map.central)));
    expect(changes, name).not.toEqual([]);
  }
});
