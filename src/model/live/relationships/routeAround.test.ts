/*
 * Checks where relationship lines run once they are led around topics, labels and callouts. Most
 * tests build a small map from an outline, whose names then serve to look topics up, place boxes
 * at chosen points, and compare the line's points with the boxes. Some call `routeRelationships`
 * themselves after changing items directly; others go through commands such as `changeText` and
 * expect the lines to be up to date afterwards, and undo to restore them. Two tests save and
 * reopen a map after random edits, since a route must follow from what is stored and not from the
 * order of the edits.
 */
import { expect, test } from 'vitest';
import { Point } from '../../../foundation/geometry/point.ts';
import { lengthOf, passesThrough } from '../../../foundation/geometry/polyline.ts';
import { Guid } from '../../../foundation/guid.ts';
import { defined } from '../../../foundation/testing/defined.ts';
import { SeededRandom } from '../../../history/testing/draw.ts';
import { openWithHistory } from '../../../history/testing/openWithHistory.ts';
import { EditKind } from '../../properties/edits.ts';
import { RelationshipShape, TopicType } from '../../properties/enums.ts';
import { NewTopicKind } from '../../properties/viewEnums.ts';
import { bendSelected } from '../commands/bendRelationships.ts';
import { changeText } from '../commands/changeText.ts';
import { createRelationship } from '../commands/createLines.ts';
import { createTopicForUser } from '../commands/createTopics.ts';
import { deleteSelected } from '../commands/deleteSelected.ts';
import { edit } from '../edit.ts';
import { Relationship } from '../items/relationship.ts';
import { Topic } from '../items/topic.ts';
import type { MindMap } from '../map.ts';
import { selectOnly } from '../selection.ts';
import { mapRecord } from '../storage/saveMap.ts';
import { openTestMap } from '../testing/openTestMap.ts';
import { updateRelationships } from './relationshipGeometry.ts';
import { routeRelationships } from './routeRelationships.ts';

const { bezierLineShape, elbowLineShape, angledLineShape, normalAngledLineShape } = RelationshipShape;
/**
 * Straight lines are left out: they have no bend that could lead them around a text, and the last
 * test expects their route to stay null.
 */
const ROUTED_SHAPES = [bezierLineShape, elbowLineShape, angledLineShape, normalAngledLineShape];

// The last column is the side on which the middle of the line must lie, as the sign of its x
// relative to the start: 1 is to the right of the column, -1 to the left. Between A and C the
// right side is taken up by the subtopics a, b and c, so that line has to go left.
test.each([
  ['downwards', 'a', 'c', 1],
  ['upwards', 'c', 'a', 1],
  ['between neighbours', 'a', 'b', 1],
  ['on the inner side, if subtopics stand on the outer one', 'A', 'C', -1],
])('a line between topics of one column runs beside the column: %s', (_, from, to, side) => {
  for (const relationshipShape of ROUTED_SHAPES) {
    const { map, topic } = openTestMap('M\n  A\n    a\n    b\n    c\n  B\n  C');
    // The longer text makes the middle topic of each column stick out beyond its neighbours, so a
    // line that just clears the short texts would still run into it.
    for (const name of ['b', 'B']) topic(name).text.setValue('a longer text');
    const [start, end] = [topic(from), topic(to)];
    const line = new Relationship(map, start, end, {
      guid: Guid.create(),
      relationshipShape,
      textNode: { text: 'and after that' },
    });
    routeRelationships(map);
    // The ends are left out because the line touches their outlines. Comparing depths keeps just
    // the column itself: from a to c that leaves b, from A to C it leaves B.
    const others = map.topics.filter((each) => each !== start && each !== end && each.depth === start.depth);
    // The corners of the label are checked together with the points of the line, since a route may
    // be clear for the stroke and still put the text on a neighbour.
    for (const point of [...line.getPolyLine(), ...line.label.area()]) {
      for (const { box } of others) expect(box.contains(point), `${box.rect} at ${point}`).toBe(false);
    }
    expect(Math.sign(line.getPoint50().x - start.box.center.x)).toBe(side);
  }
});

/** Three branches on the right and two on the left, each with a column of five subtopics. */
function columnsOfTopics() {
  // `main` and `subtopics` are the left edges of a branch and of its column, `top` is the y of the
  // first subtopic. Subtopics follow every 40 units, so the first column has its tops from -296 to
  // -136 and the next one begins at -90. The branch stands 73 below `top`, near the middle
  // subtopic at 80.
  const BRANCHES = [
    { main: 85, subtopics: 221, top: -296 },
    { main: 85, subtopics: 221, top: -90 },
    { main: 85, subtopics: 221, top: 116 },
    { main: -184, subtopics: -291, top: -222 },
    { main: -184, subtopics: -291, top: -16 },
  ];
  const outline = BRANCHES.flatMap((_, i) => [`  ${i}`, ...[0, 1, 2, 3, 4].map((j) => `    ${i}.${j}`)]);
  const opened = openTestMap(['Plan', ...outline].join('\n'));
  const { topic } = opened;
  topic('Plan').box.setCenter(new Point(0, 0));
  for (const [i, { main, subtopics, top }] of BRANCHES.entries()) {
    const branch = topic(`${i}`);
    branch.text.setValue(`A branch ${i}`);
    branch.box.setPosition(new Point(main, top + 73));
    // The texts change here, but the tests go on looking topics up by their names in the outline,
    // such as "4.4" for the one that now reads "Topic 4.4".
    for (const [j, subtopic] of branch.children.entries()) {
      subtopic.text.setValue(`Topic ${i}.${j}`);
      subtopic.box.setPosition(new Point(subtopics, top + 40 * j));
    }
  }
  return opened;
}

test('a line from one column to another finds its way between the texts of both', () => {
  const { map, topic } = columnsOfTopics();
  // The lines stay in the map, so each later one has to find its way with the earlier ones and
  // their routes already there.
  for (const [from, to] of [
    ['4.4', '0.0'],
    ['3.0', '2.4'],
    ['4.4', '1.1'],
    // For these lines there is also a way right along the frame of a text.
    ['4.1', '0.0'],
    ['1.2', '3.4'],
    ['2.2', '3.3'],
  ] as const) {
    const [start, end] = [topic(from), topic(to)];
    const line = new Relationship(map, start, end, { guid: Guid.create() });
    routeRelationships(map);
    const others = map.topics.filter((each) => each !== start && each !== end);
    // Frames are grown by 1 so that a line running exactly along the edge of a text counts as
    // crossing it.
    const crossed = others.filter(({ box }) => passesThrough(line.getPolyLine(), box.rect.grownBy(1)));
    expect(crossed.map(({ text }) => text.getValue())).toEqual([]);
  }
});

test('a line goes no long way round for the label of another one', () => {
  const { map, topic } = columnsOfTopics();
  // Both lines join the same two topics in opposite directions, so the best way for one is also
  // the best for the other, and the label of one stands where the other would like to run.
  const [there, back] = [
    ['4.4', '0.0'],
    ['0.0', '4.4'],
  ].map(([from = '', to = '']) => {
    const textNode = { text: `from ${from}` };
    return new Relationship(map, topic(from), topic(to), { guid: Guid.create(), textNode });
  });
  routeRelationships(map);
  const length = (line?: Relationship) => lengthOf(line?.getPolyLine() ?? []);
  // The second line may be at most a tenth longer than the first: a small detour around the label
  // is fine, a way around a whole column is not.
  expect(length(back) / length(there)).toBeLessThan(1.1);
});

/** How the lines of a map are led, and where their labels stand there. */
function linesOf(map: MindMap) {
  // Rounding to one decimal hides tiny differences from computing the same place in another way.
  // -0.04 and 0.04 both end up as 0, because JSON writes negative zero without its sign.
  const rounded = (_: string, value: unknown) =>
    typeof value === 'number' ? Number(value.toFixed(1)) : value;
  // Keyed by identifier, since `toEqual` compares maps regardless of the order of their entries,
  // and the order of the lines in the list is not what is tested.
  return new Map(
    map.relationships.map(({ id, route, labelSpot }) => [id, JSON.stringify([route, labelSpot], rounded)]),
  );
}

test.each([1, 2, 3])(
  'a map that is opened again looks as it did, in whatever order its lines were made: %i',
  (seed) => {
    const { map, topic } = columnsOfTopics();
    // A whole number, since places are stored as such.
    topic('Plan').box.setPosition(new Point(-28, -17));
    const draw = new SeededRandom(seed);
    const ends = map.topics.filter(({ depth }) => depth === 2);
    for (let i = 0; i < 25; i++) {
      edit(map, EditKind.method_Create_Relation, () => {
        // Both ends are drawn independently, so the same topic can come up twice and lines from a
        // topic to itself are covered too.
        const [from = topic('Plan'), to = from] = [draw.oneOf(ends), draw.oneOf(ends)];
        // Identifiers are derived from the seed and the step because `inDrawingOrder` falls back
        // on them: lines that end at topics all have the same rank, so the identifier alone
        // decides which comes first. Random ones would make a failure impossible to repeat.
        const line = new Relationship(map, from, to, Guid.from(`${seed} ${i}`));
        line.textNode.text.editValue(`see ${i}`);
      });
      const changed = draw.oneOf(ends);
      if (changed) changeText(changed, 'text '.repeat(1 + draw.below(4)));
      selectOnly(map, draw.oneOf(map.relationships) ?? null);
      // A line is deleted in steps 5, 11, 17 and 23, so that the remaining ones must also give up
      // detours they had made for its label.
      if (i % 6 === 5) deleteSelected(map);
      // Compared after every step and not just at the end, so a failure points to the edit after
      // which the open map and the reopened one differ.
      const opened = openTestMap(mapRecord(map)).map;

      expect(linesOf(opened)).toEqual(linesOf(map));
    }
  },
);

test('lines between topics that stand between whole units take the same routes when the map is opened again', () => {
  const { map } = columnsOfTopics();
  const draw = new SeededRandom(1);
  const ends = map.topics.filter(({ depth }) => depth === 2);
  edit(map, EditKind.method_Create_Relation, () => {
    // Moves each topic by tenths of a unit. Stored places are whole numbers, so the reopened map
    // has slightly different boxes, and a route that depended on the fractions would change.
    for (const { box } of map.topics)
      box.setPosition(box.position.plus(new Point(draw.below(10) / 10, draw.below(10) / 10)));
    for (const [i, from] of ends.entries()) {
      // Each topic is joined to the one seven places further on, wrapping around at the end: of 25
      // topics, number 20 leads to number 2. So lines run between different columns and each topic
      // has one line going out and one coming in.
      const to = ends[(i + 7) % ends.length] ?? from;
      new Relationship(map, from, to, Guid.from(`line ${i}`)).textNode.text.editValue('see also');
    }
  });
  const routesOf = ({ relationships }: MindMap) => new Map(relationships.map(({ id, route }) => [id, route]));
  // Routes are compared without rounding, unlike in `linesOf`, so even a slightly different
  // distance or side fails.
  expect(routesOf(openTestMap(mapRecord(map)).map)).toEqual(routesOf(map));
});

test('a line runs between a topic and its subtopic, as near as that may stand', () => {
  const { map, topic } = openTestMap('M\n  A\n    above\n    a\n    b\n  B');
  const { rect } = topic('A').box;
  // The subtopics start 30 units right of A, which is the gap the line must fit into. Each y is
  // that of a box's centre relative to A's centre, hence half the height is subtracted below: a
  // and b lie 20 above and 20 below it.
  for (const [name, x, y] of [
    ['above', rect.right + 30, -60],
    ['a', rect.right + 30, -20],
    ['b', rect.right + 30, 20],
    ['B', rect.left - 400, -130],
  ] as const) {
    const { box } = topic(name);
    box.setPosition(new Point(x, rect.getCenter().y + y - box.size.height / 2));
  }
  // Moves the central topic far down, where it can't affect the way from a to B.
  topic('M').box.setCenter(new Point(0, 1000));
  const line = createRelationship(map, topic('a'), topic('B'));
  routeRelationships(map);
  // Otherwise it would leave `a` on another side and go all the way round.
  expect(line?.route?.from).toBe(Math.PI);
});

/** A line from D to A that bends around below B. It would run through B if that had a longer text. */
function lineOverText() {
  const opened = openWithHistory('C\nA\nB\nD');
  const { map, topic } = opened;
  const [A, B, D] = [topic('A'), topic('B'), topic('D')];
  // A, B and D stand in a row with their centres at x = 0, 300 and 600, so B lies exactly halfway
  // between the ends of the line.
  for (const [i, { box }] of [A, B, D].entries()) box.setCenter(new Point(300 * i, 1000));
  const line = defined(createRelationship(map, D, A));
  const crosses = () => passesThrough(line.getPolyLine(), B.box.rect);
  return { ...opened, A, B, D, line, crosses };
}

test('a line gives way to a text that grows in between, and comes back with undo', () => {
  const { map, B, line, stack, crosses } = lineOverText();
  const direct = String(line.getPolyLine());
  const changed: object[] = [];
  map.journal.onChange(({ notes }) => changed.push(...notes.changedObjects));
  changeText(B, 'line\n'.repeat(12));
  // Not crossing is not enough: if the text had never reached the old line, that would hold
  // without any detour. The second value shows that the line really has moved.
  expect([crosses(), String(line.getPolyLine()) === direct]).toEqual([false, false]);
  // The line is among the changes, so it is drawn again.
  expect(changed).toContain(line);
  stack.undo();
  expect(String(line.getPolyLine())).toBe(direct);
});

test('a line that the user has bent at one end stays as it is when texts change, also when the map is opened again', () => {
  const { map, B, line, stack } = lineOverText();
  changeText(B, 'line\n'.repeat(12));
  const led = String(line.getPolyLine());
  selectOnly(map, line);
  bendSelected(map, new Point(0, 30), [1]);
  line.recalculate();
  // The control point at the other end was set by the route and not by the user. It is recorded to
  // show that it stays too, although the text that caused the detour grows again.
  const end = String(line.bezier.getControlPoint(2));
  const bent = String(line.getPolyLine());
  changeText(B, 'line\n'.repeat(20));
  expect([String(line.getPolyLine()), String(line.bezier.getControlPoint(2))]).toEqual([bent, end]);
  const [opened] = openTestMap(mapRecord(map)).map.relationships;
  expect(String(opened?.bezier.getControlPoint(2))).toBe(end);
  // The first undo takes back the longer text, the second one the bend, which leaves the line as
  // it was led around twelve lines of text.
  stack.undo();
  stack.undo();
  expect(String(line.getPolyLine())).toBe(led);
});

test('a line keeps its route while the user drags a topic', () => {
  const { map, B, D, line } = lineOverText();
  changeText(B, 'line\n'.repeat(12));
  let [x, y] = [Number.NaN, Number.NaN];
  for (let step = 0; step < 100; step++) {
    D.box.setCenter(D.box.center.plus(new Point(-1, -2)));
    updateRelationships(map);
    const middle = line.getPoint50();
    // D moves by about 2.2 units per step, so the middle of the line should move little as well. A
    // switch to another route would show as a jump. The first step has nothing to compare with, as
    // x and y are still NaN.
    if (step > 0) expect(Math.hypot(middle.x - x, middle.y - y)).toBeLessThan(5);
    [x, y] = [middle.x, middle.y];
  }
});

test('callouts of a line in a column stand beside it, and it does not give way to them', () => {
  const { map, topic } = openTestMap('M\n  A\n    a\n    b\n    c\n    d\n    e');
  const line = defined(createRelationship(map, topic('a'), topic('e')));
  const before = String(line.getPolyLine());
  selectOnly(map, line);
  const callouts = [1, 2].map((count) => {
    const callout = createTopicForUser(map, NewTopicKind.callout);
    if (callout) changeText(callout, 'a remark '.repeat(count));
    return callout;
  });
  expect(String(line.getPolyLine())).toBe(before);
  for (const callout of callouts) {
    // A callout that was not created makes this expression something other than `false`, so the
    // test fails instead of passing without a check.
    expect(callout && passesThrough(line.getPolyLine(), callout.box.rect)).toBe(false);
    expect(callout?.box.rect.grownBy(80).contains(line.getPoint50())).toBe(true);
  }
});

test('callouts move along when their line takes another route, and undo brings them back', () => {
  const { map, topic, stack } = openWithHistory('M\n  A\n    a\n    b\n    c\n    d\n    e');
  const line = defined(createRelationship(map, topic('a'), topic('e')));
  selectOnly(map, line);
  const callout = defined(createTopicForUser(map, NewTopicKind.callout));
  const placed = String(callout.box.center);
  const fromLine = () => callout.box.center.minus(line.getPoint50()).length;
  const before = fromLine();
  changeText(topic('c'), 'a much longer text '.repeat(3));
  expect(String(callout.box.center)).not.toBe(placed);
  // With a precision of 0 the distances may differ by less than half a unit, which leaves room for
  // rounded places.
  expect(fromLine()).toBeCloseTo(before, 0);
  stack.undo();
  expect(String(callout.box.center)).toBe(placed);
});

test('a callout that comes along goes to the other side of its line only if no text stands there', () => {
  // Builds a new map on each call, so both runs start out the same except for the place of F. The
  // first run, with F far away, finds out where the callout goes; the second puts F exactly there.
  const goesTo = (inTheWay: Point) => {
    const { map, topic } = openTestMap('M\n  A\n    a\n    b\n    c\n    d\n    e\nF\nwide');
    topic('wide').text.setValue('a much longer text '.repeat(3));
    topic('wide').box.setCenter(new Point(0, 2000));
    topic('F').box.setCenter(inTheWay);
    const line = createRelationship(map, topic('a'), topic('e'));
    const callout = new Topic(map, { topicType: TopicType.calloutElement }, line);
    callout.box.setCenter(line?.getPoint50().plus(new Point(50, 0)) ?? new Point());
    // As if the user had dragged it there, so that it does not make room for others.
    edit(map, EditKind.method_Create_Relation, () =>
      topic('wide').box.setPosition(topic('c').box.rect.topRight.plus(new Point(10, 0))),
    );
    return { center: callout.box.center, isOnText: callout.box.rect.isIntersecting(topic('F').box.rect) };
  };
  const { center } = goesTo(new Point(0, 2100));
  expect(goesTo(center).isOnText).toBe(false);
});

test('a line runs on behind the callout of another one, so that neither sets the other off', () => {
  const { map, topic, D, line } = lineOverText();
  const direct = String(line.getPolyLine());
  const other = createRelationship(map, D, topic('C'));
  const callout = new Topic(map, { topicType: TopicType.calloutElement }, other);
  callout.box.setCenter(line.getPoint50());
  changeText(callout, 'a remark');
  // Makes sure that the callout still covers the middle of the line. Had it moved aside, the
  // unchanged line below would prove nothing.
  expect(callout.box.contains(line.getPoint50())).toBe(true);
  expect(String(line.getPolyLine())).toBe(direct);
});

test('a callout far from its line goes aside for a text in its way, and not to the other side of the line', () => {
  const { map, B, line } = lineOverText();
  const callout = new Topic(map, { topicType: TopicType.calloutElement }, line);
  callout.box.setCenter(line.getPoint50().plus(new Point(0, 200)));
  changeText(B, 'line\n'.repeat(12));
  expect(callout.box.rect.isIntersecting(B.box.rect)).toBe(false);
  // y grows downwards, so the callout, which began 200 units below the line, must still be below
  // it.
  expect(callout.box.center.y).toBeGreaterThan(line.getPoint50().y);
});

test('a line is led around a text only while that can be seen, and while it has a shape that bends', () => {
  const { map, B, line } = lineOverText();
  changeText(B, 'line\n'.repeat(12));
  const isLed = (change: () => void) => {
    change();
    routeRelationships(map);
    return line.route !== null;
  };
  const { straightLineShape } = RelationshipShape;
  // The entries are evaluated in order on the same map, and each builds on the change before it.
  // The first changes nothing and confirms that there is a detour to lose.
  expect([
    isLed(() => {}),
    isLed(() => B.visible.setValue(false)),
    isLed(() => B.visible.setValue(true)),
    isLed(() => line.relationshipShape.setValue(straightLineShape)),
  ]).toEqual([true, false, true, false]);
});
