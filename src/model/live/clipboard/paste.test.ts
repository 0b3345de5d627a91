/*
 * Drives copying, cutting and pasting on small maps that are opened from text outlines, and checks
 * what is in the map afterwards. Most tests take the same path: select the sources, copy or cut
 * them into the shared clipboard, select the target, then paste and look at the new items through
 * a helper that compares the map before and after. The selection thus has two roles, as the source
 * of a copy and as the target of a paste, and has to be changed between the two. Pictures and some
 * changes need time, so those tests run frames or wait before they measure.
 */
import { DOMParser } from '@xmldom/xmldom';
import { beforeEach, expect, test } from 'vitest';
import { Point } from '../../../foundation/geometry/point.ts';
import { Rect } from '../../../foundation/geometry/rect.ts';
import { defined } from '../../../foundation/testing/defined.ts';
import { NewTopicKind } from '../../properties/viewEnums.ts';
import { imageSchema } from '../../records/pictureRecords.ts';
import { newRecord } from '../../records/schema.ts';
import { fullMap, idOf } from '../../records/testing/fullMap.ts';
import { createBoundary, createRelationship } from '../commands/createLines.ts';
import { createTopicForUser } from '../commands/createTopics.ts';
import { toggleFolded } from '../commands/fold.ts';
import { changeTopicImage } from '../commands/topicImages.ts';
import { changeMapStyle } from '../formats/mapStyle.ts';
import type { MapObject } from '../item.ts';
import type { Topic } from '../items/topic.ts';
import type { MindMap } from '../map.ts';
import { setPlaceMark } from '../overlays.ts';
import { itemOf, select, typeTopic } from '../testing/commands.ts';
import { openTestMap } from '../testing/openTestMap.ts';
import { clipboard, clipboardFromXml, clipboardToXml } from './clipboard.ts';
import { copySelected, cutSelected } from './copyTree.ts';
import { paste } from './paste.ts';

/**
 * Two spaces make a level and brackets make a callout: C holds A and B, A holds A1 and the callout
 * K, A1 holds A2, and F is a second central topic. The branch of A therefore has four topics and
 * the map seven, on which places and counts in the tests rest.
 */
const MAP = 'C\n  A\n    A1\n      A2\n    (K)\n  B\nF';

// The clipboard is one object for all maps, so without this a test could paste what the one before
// it has copied. A cut may stay recorded, but moveOf ignores it unless its object is the very data
// being pasted.
beforeEach(() => {
  clipboard.object = null;
});

/** What the work adds to the map. */
function added(map: MindMap, work: () => void) {
  // The lengths are taken first because new items are found by their place at the end of each
  // list. If the work also deletes items, the slices start too late: with one topic gone and one
  // made, the result is empty.
  const [topics, lines, boundaries] = [map.topics.length, map.relationships.length, map.boundaries.length];
  work();
  return {
    topics: map.topics.slice(topics),
    relationships: map.relationships.slice(lines),
    boundaries: map.boundaries.slice(boundaries),
  };
}

/** As an outline; a star marks callouts. */
const outline = (topic: Topic | undefined): string =>
  topic
    ? `${topic.text.getValue()}${topic.isCallout ? '*' : ''}(${[...topic.children, ...topic.callouts].map(outline).join(' ')})`
    : '';

test.each([
  ['a topic onto a topic', 'F', 'A', 'A', 2],
  ['a central topic onto a topic', 'C', 'F', 'F', 2],
  ['a callout stays one', 'K', 'B', 'B', 3],
  ['a subtopic onto nothing floats', 'A', undefined, undefined, 4],
])('%s', (_, copied, target, parent, type) => {
  const { map, topic, stack } = openTestMap(MAP);
  select(map, copied);
  copySelected(map);
  // Selecting no names clears the selection, so the last row pastes without a target.
  select(map, ...(target ? [target] : []));
  const { topics } = added(map, () => paste(map));
  // For A both sides read A(A1(A2()) K*()). The pattern is tied to the start of the text, so it
  // can touch the star of a copied callout but not that of a callout further down.
  expect(outline(topics[0])).toBe(outline(topic(copied)).replace(/^K\*/, type === 3 ? 'K*' : 'K'));
  expect(topics[0]?.parent ?? undefined).toBe(parent && topic(parent));
  expect(topics[0]?.topicType.getValue()).toBe(type);
  const restored = stack.last?.actions.filter((action) => 'kind' in action && action.kind === 161);
  // The whole paste is the last step on the stack, with one action of kind 161 for each new topic:
  // six for the branch of C, four for that of A, one for F or K.
  expect([stack.last?.kind, restored?.length]).toEqual([181, topics.length]);
});

test('a pasted branch keeps its shape, and several ones stand below each other', () => {
  const { map, topic } = openTestMap(MAP);
  setPlaceMark(map, Rect.around(new Point(1000, 500)));
  select(map, 'A', 'F');
  copySelected(map);
  select(map);
  const { topics } = added(map, () => paste(map));
  const [A, A1] = topics;
  // New topics come group by group, so the first is the root of A's branch and the last is F. They
  // share the x of the mark and stand 108 apart, one above and one below its y of 500.
  expect([A, topics.at(-1)].map((root) => String(root?.box.center))).toEqual(['1000,420', '1000,528']);
  const shape = (root?: Topic, below?: Topic) =>
    root && below && String(below.box.center.minus(root.box.center));
  expect(shape(A, A1)).toBe(shape(topic('A'), topic('A1')));
});

test.each([
  ['here', false],
  ['on another page', true],
])('columns stay aligned in what was copied %s, also where it gets smaller and turns round', (_, isText) => {
  const { map } = openTestMap('C');
  changeMapStyle(map, 27);
  for (const text of ['A', 'Long name', 'Abc', 'A', 'Long name', 'Abc']) typeTopic(itemOf(map, 'C'), text);
  select(map, 'C');
  copySelected(map);
  const copied = defined(clipboard.object);
  // Going through XML replaces the clipboard object with one that is built from text alone, as on
  // another page. The parser is passed in because Node has none of its own.
  if (isText) clipboard.object = clipboardFromXml(clipboardToXml(copied), new DOMParser());
  const other = openTestMap('D');
  changeMapStyle(other.map, 27);
  select(other.map, 'D');
  paste(other.map);
  const [pasted] = other.topic('D').children;
  const edges = pasted?.children.map(({ box }) => Math.round(box.rect.left)) ?? [];
  // The six texts have different lengths, so equal left edges show that each topic was placed by
  // its edge and not by its middle.
  expect(edges).toEqual(Array(6).fill(edges[0]));
  expect(pasted?.message.getUserValue()).toBeUndefined();
});

test('subtopics from both sides of a topic keep their order when they come to the same side', () => {
  const { map, topic } = openTestMap('C\n  A1\n  A2\n  A3\n  A4\nF');
  // A1 and A2 go to the right at heights 0 and 60, A3 and A4 to the left at the same heights.
  // Height alone therefore cannot tell A1 from A3, and the order has to come from the outline.
  for (const [index, { box }] of topic('C').children.entries())
    box.setCenter(new Point(index < 2 ? 150 : -150, 60 * (index % 2)));
  select(map, 'C');
  copySelected(map);
  select(map, 'F');
  const [root, ...below] = added(map, () => paste(map)).topics;
  const fromTop = below.toSorted((one, other) => one.box.center.y - other.box.center.y);
  expect(fromTop.map(outline)).toEqual(['A1()', 'A2()', 'A3()', 'A4()']);
  const heights = fromTop.map(({ box }) => box.center.y - defined(root).box.center.y);
  // The four stand 40 apart and evenly around their root: -60, -20, 20 and 60 add up to zero.
  expect(heights).toEqual([-60, -20, 20, 60]);
});

test('topics of a column come in the order in which they stand there, however they were selected', () => {
  const { map, topic } = openTestMap('C\n  A\n  B\nF\nG\nH\nI');
  for (const [name, x, y] of [
    ['H', 500, 0],
    ['F', 505, 40],
    ['G', 495, 80],
    ['I', 900, 20],
  ] as const)
    topic(name).box.setPosition(new Point(x, y));
  select(map, 'I', 'F', 'B', 'G', 'A', 'H');
  cutSelected(map);
  select(map, 'C');
  expect(added(map, () => paste(map)).topics.map(outline)).toEqual([
    'I()',
    'H()',
    'A()',
    'F()',
    'B()',
    'G()',
  ]);
});

test('a pasted topic stands as far from its topic as a typed one', () => {
  const { map, topic } = openTestMap('C\n  A\n  B');
  changeMapStyle(map, 27);
  select(map, 'A');
  const typed = createTopicForUser(map, NewTopicKind.child);
  copySelected(map);
  select(map, 'B');
  const [pasted] = added(map, () => paste(map)).topics;
  // A gap runs from the right edge of the parent to the left edge of the topic, which is a
  // distance only where topics grow to the right.
  const gaps = [typed, pasted].map(
    (each) => (each?.box.rect.left ?? 0) - (each?.parentTopic?.box.rect.right ?? 0),
  );
  expect(pasted?.parent).toBe(topic('B'));
  expect(Math.abs((gaps[0] ?? 0) - (gaps[1] ?? 0)), String(gaps)).toBeLessThan(5);
});

test('lines between copied topics join the copies, lines to others keep their other end', () => {
  const { map, topic, frames, stack } = openTestMap(MAP);
  createRelationship(map, topic('A1'), topic('A2'));
  createRelationship(map, topic('A2'), topic('B'));
  createBoundary(map, [topic('A1')]);
  select(map, 'A');
  cutSelected(map);
  frames.run(400);
  select(map, 'F');
  // The first round can move the cut items under their old identifiers. In the second they are in
  // the map again, so moveOf refuses a move once the cut counts as pasted, and new items are made.
  // Both ways have to give the same lines.
  for (const copies of [1, 2]) {
    const { topics, relationships, boundaries } = added(map, () => paste(map));
    // In the order of the outline, the outside end last.
    const known: MapObject[] = [...topics, topic('B')];
    // The pasted A, A1, A2 and K have places 0 to 3 and the old B has 4, so [2, 4] is the line
    // from the new A2 to the B that was never cut. Any other end would give -1.
    const placeOf = (item: MapObject) => known.indexOf(item);
    expect(relationships.map(({ ref1, ref2 }) => [placeOf(ref1), placeOf(ref2)])).toEqual([
      [1, 2],
      [2, 4],
    ]);
    expect(boundaries.map(({ enclosed }) => enclosed.map(placeOf))).toEqual([[1]]);
    expect([stack.last?.kind, topic('F').children.length]).toEqual([185, copies]);
  }
});

test('items that are cut together are pasted once each, with the lines and boundaries between them', () => {
  const { map, topic, frames } = openTestMap('C\n  A\n    A1\n  B\n  D\nF');
  const line = defined(createRelationship(map, topic('A1'), topic('B')));
  const boundary = defined(createBoundary(map, [topic('A'), topic('B')]));
  // The order is mixed on purpose for the check: A1 hangs on A, and the line and the boundary hang
  // on topics that are cut too. startsAmong leaves A and B as starts, and the rest comes along
  // with them once.
  select(map, 'B', line, 'A1', 'A', boundary);
  cutSelected(map);
  frames.run(400);
  // Of six topics C, D and F are left.
  expect([map.topics.length, map.relationships.length, map.boundaries.length]).toEqual([3, 0, 0]);
  for (const target of [['F'], []]) {
    select(map, ...target);
    const { topics, relationships, boundaries } = added(map, () => paste(map));
    // Looks among the new topics alone, so a line or boundary that still held an old topic would
    // give undefined here.
    const name = (item: MapObject) => topics.find((made) => made === item)?.text.getValue();
    // There is an entry for each new topic, so A1 shows up inside A and again by itself, though it
    // was made once.
    expect(topics.map(outline)).toEqual(['A(A1())', 'A1()', 'B()']);
    expect(relationships.map(({ ref1, ref2 }) => [name(ref1), name(ref2)])).toEqual([['A1', 'B']]);
    expect(boundaries.map(({ enclosed }) => enclosed.map(name))).toEqual([['A', 'B']]);
  }
});

test('links between copied topics lead to their copies, all others stay', () => {
  const { map, topic } = openTestMap('C\n  A\n    A1\n  B');
  // Links write the identifier in upper case, so finding the copied topic must not depend on the
  // case in which the map holds it.
  const linkTo = ({ id }: MapObject | undefined = map) => `topic:${id.toUpperCase()}#t;`;
  const others = `mailto:a@b.example;file://f;${linkTo(topic('B'))}http://a`;
  topic('A').link.setValue(linkTo(topic('A1')) + others);
  select(map, 'A');
  copySelected(map);
  const { topics } = added(map, () => paste(map));
  // B was not copied, so the link to it keeps its identifier, as do the mail, file and web links
  // around it.
  expect(topics[0]?.link.getValue()).toBe(linkTo(topics[1]) + others);
});

test('a boundary that is pasted onto another replaces it, and all that hung on that is deleted', () => {
  const { map, topic, stack } = openTestMap(MAP);
  const copied = defined(createBoundary(map, [topic('A')]));
  const replaced = defined(createBoundary(map, [topic('B'), topic('A')]));
  copied.lineColor.setValue('0x123456');
  select(map, replaced);
  createTopicForUser(map, 3);
  createRelationship(map, replaced, topic('F'));
  select(map, copied, 'F');
  copySelected(map);
  select(map, replaced);
  // One callout is deleted with the old boundary and one is made from F, so the number of topics
  // stays the same and this list is empty. The new callout is found through the pasted boundary
  // instead.
  const { topics } = added(map, () => paste(map));
  const [, pasted] = map.boundaries;
  expect(map.boundaries).toEqual([copied, pasted]);
  expect([pasted?.lineColor.getValue(), pasted?.enclosed]).toEqual(['0x123456', [topic('B'), topic('A')]]);
  expect(topics).toEqual([]);
  expect(pasted?.callouts.map(outline)).toEqual(['F*()']);
  expect([map.relationships, map.selectedItems]).toEqual([[], []]);
  // The deletions have to stand at the head of the step, before anything that the paste makes.
  const deletions = stack.last?.actions
    .slice(0, 3)
    .map((action) => 'kind' in action && [action.kind, action.values[1]]);
  expect(deletions).toEqual([
    [141, 'true'],
    [142, 'true'],
    [143, 'true'],
  ]);
});

test('a boundary around several topics can be cut and pasted elsewhere', () => {
  const { map, topic, frames } = openTestMap(MAP);
  const boundary = createBoundary(map, [topic('A'), topic('B')]);
  if (boundary) select(map, boundary);
  cutSelected(map);
  frames.run(400);
  expect(map.boundaries).toEqual([]);
  select(map);
  paste(map);
  // A boundary that is copied alone brings no topics, so without a target there is nothing for it
  // to enclose. The clipboard stays filled, and the next paste puts it around F.
  expect(map.boundaries).toEqual([]);
  select(map, 'F');
  paste(map);
  expect(map.boundaries.map(({ enclosed }) => enclosed)).toEqual([[topic('F')]]);
});

test('the callout of a boundary turns round with the branch that is pasted on the other side', () => {
  const { map, topic } = openTestMap('C\n  A\n    A1\n    A2\n  B\n  D');
  const boundary = createBoundary(map, [topic('A')]);
  if (boundary) select(map, boundary);
  const former = createTopicForUser(map, NewTopicKind.callout);
  // The callout stands 60 to the right of A2 and 60 below it, about 85 away. On the other side it
  // has to be to the left of the new A2, still less than 100 away.
  former?.box.setCenter(topic('A2').box.center.plus(new Point(60, 60)));
  select(map, 'A');
  copySelected(map);
  select(map, 'C');
  const { topics } = added(map, () => paste(map));
  const subtopic = topics.find(({ text }) => text.getValue() === 'A2');
  const callout = topics.find(({ isCallout }) => isCallout);
  if (!subtopic || !callout) throw new Error('Not all has been pasted');
  expect(subtopic.box.center.x).toBeLessThan(topic('C').box.center.x);
  expect(subtopic.box.center.x - callout.box.center.x).toBeGreaterThan(0);
  expect(subtopic.box.center.distanceTo(callout.box.center)).toBeLessThan(100);
});

test('the callout of a relationship that is copied alone comes beside the old one', () => {
  const { map, topic } = openTestMap(MAP);
  const line = defined(createRelationship(map, topic('A'), topic('B')));
  const callout = typeTopic(line, 'note', NewTopicKind.callout);
  // With the target this far off, a distance below 200 from the old callout shows that the new one
  // is not placed relative to F.
  topic('F').box.setCenter(new Point(0, 2000));
  select(map, line);
  copySelected(map);
  select(map, 'F');
  const { topics } = added(map, () => paste(map));
  expect(topics[0]?.box.center.distanceTo(callout.box.center)).toBeLessThan(200);
});

test('a copied relationship becomes a loop on the topic that it is pasted onto', () => {
  const { map, topic } = openTestMap(MAP);
  const copied = createRelationship(map, topic('A'), topic('B'));
  if (copied) select(map, copied);
  copySelected(map);
  select(map);
  paste(map);
  select(map, 'F');
  paste(map);
  // Skipping the original leaves a single line, so the paste without a target has added none. Onto
  // F, both ends become F.
  expect(map.relationships.slice(1).map(({ ref1, ref2 }) => [ref1, ref2])).toEqual([
    [topic('F'), topic('F')],
  ]);
});

test('what was hidden when it was copied is seen where it is pasted', () => {
  const { map, topic, frames } = openTestMap(MAP);
  createRelationship(map, topic('A1'), topic('A2'));
  toggleFolded(topic('A'));
  frames.run(400);
  // A1 is hidden by now, since A is folded. The copy must not take over that state.
  select(map, 'A1');
  copySelected(map);
  select(map);
  const { topics, relationships } = added(map, () => paste(map));
  expect([...topics, ...relationships].map((item) => item.isVisible)).toEqual([true, true, true]);
});

test('what is pasted onto a folded topic is seen', () => {
  const { map, topic, frames } = openTestMap(MAP);
  select(map, 'F');
  copySelected(map);
  toggleFolded(topic('A'));
  frames.run(400);
  select(map, 'A');
  const { topics } = added(map, () => paste(map));
  // A1 was hidden by the fold, so its being visible shows that the paste has unfolded A and not
  // just revealed the new topic.
  expect([topics[0]?.parent, topics[0]?.isVisible, topic('A1').isVisible]).toEqual([topic('A'), true, true]);
});

test('pictures and custom properties come along into another map', () => {
  const { map: source } = openTestMap(fullMap());
  select(source, 'A');
  copySelected(source);
  const { map } = openTestMap(MAP);
  // Pasting twice into the same map shows what is shared and what is not: the two icons are added
  // to the map once, while each topic gets a custom property with its own identifier.
  const [pasted, again] = [0, 1].map(() => added(map, () => paste(map)).topics[0]);
  expect(pasted?.icons.map(({ id }) => id)).toEqual([idOf('number 1'), idOf('loose icon')]);
  expect(map.mapImages.getImage(pasted?.imageId.getValue() ?? idOf('none')).id).toBe(idOf('picture'));
  expect(map.mapIcons.icons).toHaveLength(2);
  const [property, other] = [pasted, again].map((topic) => topic?.customProperties[0]);
  expect(property?.name.getValue()).toBe(other?.name.getValue());
  expect(property?.id).not.toBe(other?.id);
});

test.each([
  { from: 'right', to: 'left' },
  { from: 'left', to: 'left' },
  { from: 'left', to: 'right' },
])('a pasted picture comes where its topic has room for it: from $from to $to', async ({ from, to }) => {
  const { map, topic, pictures } = openTestMap('C\n  A\n    A1\n      A2\n  B\n    B1');
  const places = { A: from, A1: from, A2: from, B: to, B1: to };
  // The order of the names matters, as each topic is placed from the edge of its parent, which
  // must have its final place by then. A gap of 36 is left on either side, and B's branch is 300
  // lower, out of the way.
  for (const [name, side] of Object.entries(places)) {
    const { parentTopic, box } = topic(name);
    const parent = parentTopic?.box.rect ?? box.rect;
    const x = side === 'left' ? parent.left - 36 - box.size.width : parent.right + 36;
    box.setPosition(new Point(x, name.startsWith('A') ? 0 : 300));
  }
  pictures.picture = { naturalWidth: 100, naturalHeight: 100 };
  select(map, 'A1', 'A2');
  changeTopicImage(map, defined(map.ports.library.randomImage(map), 'a picture'));
  // A topic gets its final size when its picture has arrived, so the copy has to wait for that.
  // The pasted topics load theirs anew, hence the second wait before the gaps are measured.
  await pictures.arrive();
  select(map, 'A1');
  copySelected(map);
  select(map, 'B');
  const { topics } = added(map, () => paste(map));
  await pictures.arrive();
  const gaps = topics.map(({ parentTopic, box: { rect } }) => {
    const parent = parentTopic?.box.rect ?? rect;
    return Math.round(to === 'left' ? parent.left - rect.right : rect.left - parent.right);
  });
  expect(gaps).toEqual([36, 36]);
});

test('topics that are pasted with pictures on the left stand in line', async () => {
  const { map: source, pictures } = openTestMap('C\n  A1\n  A2\n  A3');
  pictures.picture = { naturalWidth: 100, naturalHeight: 100 };
  select(source, 'A1', 'A2', 'A3');
  changeTopicImage(source, defined(source.ports.library.randomImage(source), 'a picture'));
  await pictures.arrive();
  copySelected(source);
  const { map, topic, pictures: later } = openTestMap('C\n  B');
  // Puts B on the left of C, so that what is pasted onto it grows to the left and its right edges
  // have to line up.
  topic('B').box.setCenter(new Point(-150, 0));
  later.picture = { naturalWidth: 100, naturalHeight: 100 };
  select(map, 'B');
  const { topics } = added(map, () => paste(map));
  await later.arrive();
  const gaps = topics.map(({ box: { rect } }) => Math.round(topic('B').box.rect.left - rect.right));
  expect(gaps).toEqual([36, 36, 36]);
});

test('pictures that only a note shows come along where the map carries them', () => {
  const base64 = 'data:image/png;base64,AA';
  const { map: source, topic } = openTestMap(MAP);
  // The note names the picture by its data and not by an identifier, so this record can be matched
  // only by comparing the two texts.
  source.mapImages.addRecord(newRecord(imageSchema, { guid: idOf('drawn'), base64 }));
  const note = `<p>Look</p><img src="${base64}">`;
  topic('A').note.html.setValue(note);
  select(source, 'A');
  copySelected(source);
  const { map } = openTestMap(MAP);
  const { topics } = added(map, () => paste(map));
  expect(topics[0]?.note.html.getValue()).toBe(note);
  expect(map.mapImages.imagesById.get(idOf('drawn'))?.base64.getValue()).toBe(base64);
});

test('copying nothing empties the clipboard', () => {
  const { map } = openTestMap(MAP);
  select(map, 'A');
  copySelected(map);
  select(map);
  // Without a start copyOfItems returns null, and this replaces the copy of A instead of leaving
  // it to be pasted.
  copySelected(map);
  expect(clipboard.object).toBeNull();
});
