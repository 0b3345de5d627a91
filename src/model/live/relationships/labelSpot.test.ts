/*
 * Checks where the label of a relationship ends up: on its line, slid along it, on its other side
 * or straight beside it. Each test builds a map from an indented outline, places topics by hand,
 * draws a line and writes its text. The helpers then measure the label's outline against texts,
 * ties and lines. Moving a box with `setCenter` is not an edit in itself, so an edit follows
 * before the label is examined.
 */
import { expect, test } from 'vitest';
import { isPointInPolygon } from '../../../foundation/geometry/hull.ts';
import { Line } from '../../../foundation/geometry/line.ts';
import { Point } from '../../../foundation/geometry/point.ts';
import { passesThrough } from '../../../foundation/geometry/polyline.ts';
import { Rect } from '../../../foundation/geometry/rect.ts';
import { Guid } from '../../../foundation/guid.ts';
import { defined } from '../../../foundation/testing/defined.ts';
import { hitTie } from '../../../shapes/ties.ts';
import { EditKind } from '../../properties/edits.ts';
import { RelationshipShape } from '../../properties/enums.ts';
import { NewTopicKind } from '../../properties/viewEnums.ts';
import { idOf } from '../../records/testing/fullMap.ts';
import { changeText } from '../commands/changeText.ts';
import { createRelationship } from '../commands/createLines.ts';
import { createTopicForUser } from '../commands/createTopics.ts';
import { deleteSelected } from '../commands/deleteSelected.ts';
import { changeTopicImage } from '../commands/topicImages.ts';
import { edit } from '../edit.ts';
import { Relationship } from '../items/relationship.ts';
import { ImageResource } from '../pictures/resources.ts';
import { selectOnly } from '../selection.ts';
import { typeTopic } from '../testing/commands.ts';
import { openTestMap } from '../testing/openTestMap.ts';

/**
 * Goes through `edit` instead of setting the cell directly, so the label is placed as after typing
 * by a user.
 */
const write = (line: Relationship, text: string) =>
  edit(line.map, EditKind.property_Change_Relation_Text, () => line.textNode.text.editValue(text));

/** The texts that the label lies on. */
function covered({ map, label }: Relationship): string[] {
  const ring = label.area();
  // Two checks are needed: the outline may cut through a text, or enclose it without crossing it.
  // Shrinking the box by 1 lets a label touch a text at its border without counting as covering
  // it.
  return map.topics
    .filter(({ box }) => passesThrough(ring, box.rect.shrunkBy(1)) || isPointInPolygon(ring, box.center))
    .map(({ text }) => text.getValue());
}

/**
 * Tests the label's surface as a grid of points, since a tie may cross it without passing near a
 * corner.
 */
function liesOnTie({ map, label }: Relationship): boolean {
  const ring = label.area();
  const { left, top, right, bottom } = Rect.around(...ring);
  const points: Point[] = [];
  // Points lie 2 units apart; a box of 100 by 20 gives 50 times 10, so 500 points.
  for (let x = left; x < right; x += 2) for (let y = top; y < bottom; y += 2) points.push(new Point(x, y));
  // A slanted label does not fill the rectangle around it, so the points in the empty corners are
  // dropped.
  const inside = points.filter((point) => isPointInPolygon(ring, point));
  return map.topics.some(({ box: { tie } }) => inside.some((at) => tie && hitTie(tie.shape, tie, at, 1)));
}

test('a label without room on its line stands straight beside it', () => {
  const { map, topic } = openTestMap('M\n  A\n    a\n    b\n    c\n  B');
  const line = defined(createRelationship(map, topic('a'), topic('b')));
  write(line, 'has to be done before');
  expect(line.labelSpot?.beside).toBeDefined();
  expect(line.label.lineAt().angle).toBe(0);
  expect(covered(line)).toEqual([]);
  selectOnly(map, line);
  // The callout goes to the selected line, so the label has to share the space beside it with one
  // more topic.
  createTopicForUser(map, NewTopicKind.callout);
  expect(covered(line)).toEqual([]);
});

const { bezierLineShape, straightLineShape, elbowLineShape, angledLineShape, normalAngledLineShape } =
  RelationshipShape;

/** The distance between a label and its own line. */
function distanceToLine(line: Relationship): number {
  const ring = line.label.area();
  // For the first corner `ring.at(-1)` is the last one, which closes the outline. Edges without
  // length are left out.
  const edges = ring.map((corner, i) => new Line(ring.at(i - 1), corner)).filter(({ isNull }) => !isNull);
  // Samples the line at steps of at most 1 unit. A piece 2.5 long gets 3 points, at 0, 0.83 and
  // 1.67; its end is the start of the next piece. The first corner has no piece before it and adds
  // nothing.
  const points = line.getPolyLine().flatMap((to, i, corners) => {
    const from = corners[i - 1] ?? to;
    const count = Math.ceil(from.distanceTo(to));
    return Array.from({ length: count }, (_, step) => from.plus(to.minus(from).times(step / count)));
  });
  const fromPoint = (point: Point) => Math.min(...edges.map((edge) => edge.distanceToPoint(point)));
  // A point inside the label counts as distance 0; otherwise its nearest edge would make a
  // crossing line look distant.
  return Math.min(...points.map((point) => (isPointInPolygon(ring, point) ? 0 : fromPoint(point))));
}

test.each([
  ['curved', bezierLineShape],
  ['straight', straightLineShape],
  ['elbow', elbowLineShape],
  ['angled', angledLineShape],
  ['level and upright', normalAngledLineShape],
])('a label keeps off its own line: %s', (_, shape) => {
  const { map, topic } = openTestMap('a\nb');
  const line = defined(createRelationship(map, topic('a'), topic('b')));
  line.relationshipShape.setValue(shape);
  // Offsets of the two control points from the centres of their topics. The empty entry stands for
  // automatic control points.
  const handles = [
    [],
    [
      [-80, -200],
      [300, 90],
    ],
    [
      [250, 10],
      [-250, 10],
    ],
    [
      [90, 260],
      [-30, 40],
    ],
  ];
  // For each shape, b is placed around a in 16 directions at two distances, with four sets of
  // handles: 128 positions. Turn 4 at distance 120 puts b 120 units straight below a.
  for (const distance of [120, 400]) {
    for (let turn = 0; turn < 16; turn++) {
      const angle = (turn * Math.PI) / 8;
      const end = new Point(distance * Math.cos(angle), distance * Math.sin(angle));
      topic('b').box.setCenter(topic('a').box.center.plus(end));
      for (const [first, second] of handles) {
        // The inner default `= []` lets the empty entry of `handles` pass, where `first` and
        // `second` are undefined.
        for (const [cp, [x = 0, y = 0] = []] of [
          [1, first],
          [2, second],
        ] as const) {
          const { center } = topic(cp === 1 ? 'a' : 'b').box;
          // The line is reused for all positions, so without the reset in the other branch,
          // handles from the previous round would stay.
          if (first) line.setControlPoint(cp, center.plus(new Point(x, y)));
          else line.setControlPointAutomatic(cp, true);
        }
        write(line, `bring ${turn}`);
        // The message names the distance, the turn and the first handle, to find the failing
        // position among all of them.
        expect(distanceToLine(line), `${distance} ${turn} ${first}`).toBeGreaterThan(1.9);
      }
    }
  }
});

test('a label goes along its line where something large hides the middle of it', () => {
  const { map, topic } = openTestMap('M\nA\nB');
  changeText(topic('M'), 'Summer party');
  topic('M').font.size.setValue(150);
  // Exactly halfway between the ends set below, at (-800, 0) and (800, 20), so the big text hides
  // the middle of the line.
  topic('M').box.setCenter(new Point(0, 10));
  // Lines as long as this one are not led around texts.
  topic('A').box.setCenter(new Point(-800, 0));
  topic('B').box.setCenter(new Point(800, 20));
  const line = defined(createRelationship(map, topic('A'), topic('B')));
  line.relationshipShape.setValue(normalAngledLineShape);
  write(line, 'see also');
  expect(covered(line)).toEqual([]);
});

test('a label looks for room again when the picture of a topic has come', async () => {
  const { map, topic, pictures } = openTestMap('M\n  A\n    a\n    b\n    c\n  B');
  pictures.onDemand = true;
  const line = defined(createRelationship(map, topic('a'), topic('c')));
  write(line, 'before');
  selectOnly(map, topic('a'));
  changeTopicImage(map, new ImageResource(map, { guid: idOf('house'), name: 'house' }));
  // Remembered while the picture is still on its way. No edit follows, so only its arrival can
  // make the label move.
  const before = line.labelSpot;
  await pictures.arrive();
  expect(line.labelSpot).not.toEqual(before);
  expect(covered(line)).toEqual([]);
});

test('a label covers no tie, however the ties bend', () => {
  const { map, topic } = openTestMap('M\n  A\n    a\n  B\n    b');
  const [A, B] = [topic('A').box, topic('B').box];
  for (const [name, text] of [
    ['M', 'Moving house'],
    ['A', 'Movers'],
    ['B', 'Party'],
  ] as const) {
    // Texts come first, because the widths read below depend on them.
    changeText(topic(name), text);
  }
  topic('M').box.setCenter(new Point());
  topic('a').box.setCenter(new Point(-300, 125));
  topic('b').box.setCenter(new Point(-300, 185));
  // Fixes the right edge at -158 whatever the width of the text: a box 100 wide gets its centre at
  // -208.
  A.setCenter(new Point(-158 - A.size.width / 2, 125));
  B.setCenter(new Point(-137 - B.size.width / 2, 185));
  const line = defined(createRelationship(map, topic('A'), topic('B')));
  write(line, 'thank all of them');
  expect(liesOnTie(line)).toBe(false);
});

test('a label stays beside its short line when a branch grows there', () => {
  const { map, topic } = openTestMap('M\n  A\n  B\n  C');
  changeText(topic('M'), 'Choir trip');
  topic('M').box.setCenter(new Point(115, 140));
  changeText(topic('B'), 'Hotel');
  changeText(topic('C'), 'Concert');
  const line = defined(createRelationship(map, topic('B'), topic('C')));
  write(line, 'park near it');
  // The line itself is not touched again; the label has to stay in place through edits elsewhere.
  for (const text of ['Hotel A', 'Hotel B', 'Deposit']) typeTopic(topic('C'), text);
  const center = Rect.around(...line.label.area()).getCenter();
  // Between the heights of both ends means that the label has not been driven away from its line.
  expect(center.y).toBeGreaterThan(topic('B').box.center.y);
  expect(center.y).toBeLessThan(topic('C').box.center.y);
});

test('a label slides along its line where it would cover a tie', () => {
  const { map, topic } = openTestMap('M\n  A\nX\nY');
  topic('X').box.setCenter(new Point(-300, 0));
  topic('Y').box.setCenter(new Point(300, 0));
  const line = defined(createRelationship(map, topic('X'), topic('Y')));
  // Read before M and A are moved, as their new places are derived from it. Their centres lie at
  // opposite offsets, (-30, -150) and (30, 150), so the straight connection between them runs
  // through this very point.
  const { x, y } = line.getPoint50();
  topic('M').box.setCenter(new Point(x - 30, y - 150));
  topic('A').box.setCenter(new Point(x + 30, y + 150));
  write(line, 'who pays?');
  // No `beside` means that the label has kept to its line instead of leaving it.
  expect([line.labelSpot?.beside, liesOnTie(line)]).toEqual([undefined, false]);
});

test('a label changes to the other side of its line where a text stands on its usual side', () => {
  const { map, topic } = openTestMap('M\nA\nB');
  for (const [i, name] of ['A', 'B'].entries()) topic(name).box.setCenter(new Point(900 * i, 1000));
  const line = defined(createRelationship(map, topic('A'), topic('B')));
  line.relationshipShape.setValue(straightLineShape);
  write(line, 'then');
  const { x, y } = Rect.around(...line.label.area()).getCenter();
  // The line is level at 1000 and y grows downwards, so the usual side is above it.
  expect(y).toBeLessThan(1000);
  // Puts the lower edge of M at 998, just above the line and centred on the label: a box 40 high
  // gets its centre at 978.
  topic('M').box.setCenter(new Point(x, 998 - topic('M').box.size.height / 2));
  write(line, 'later');
  // It only changes sides here and does not slide, as `along` is still 0.
  expect(line.labelSpot).toEqual({ along: 0, isOnOtherSide: true });
  expect(Rect.around(...line.label.area()).getCenter().y).toBeGreaterThan(1000);
  expect(covered(line)).toEqual([]);
});

test('a label gives way to a text that comes where it was, and goes back', () => {
  const { map, topic } = openTestMap('C\nA\nB\nD');
  for (const [i, name] of ['A', 'B'].entries()) topic(name).box.setCenter(new Point(900 * i, 1000));
  topic('D').box.setCenter(new Point(450, 2000));
  const line = defined(createRelationship(map, topic('A'), topic('B')));
  // A line of another shape would be led around the text, and take its label along.
  line.relationshipShape.setValue(RelationshipShape.straightLineShape);
  write(line, 'then');
  // Null stands for the usual place, with nothing in the way.
  expect(line.labelSpot).toBeNull();
  const [first = new Point()] = line.label.area();
  // D now has its centre on a corner of the label. The edit that follows is of another topic, so
  // the line must react without being edited itself.
  topic('D').box.setCenter(first);
  changeText(topic('C'), 'any other edit');
  expect(line.labelSpot).not.toBeNull();
  expect(covered(line)).toEqual([]);
  topic('D').box.setCenter(new Point(450, 2000));
  changeText(topic('C'), 'one more');
  // The label does not cling to its new spot once the old one is free.
  expect(line.labelSpot).toBeNull();
});

test('labels keep clear of each other, and take the room of one that is gone', () => {
  const { map, topic } = openTestMap('M\n  A\n    a\n    b\n    c\n    d');
  const relate = (from: string, to: string, text: string) => {
    // Lines make room for each other in the order of their identifiers.
    const id = Guid.after(Guid.empty, 1 + map.relationships.length);
    // Uses the constructor and not the command, since the identifier has to be chosen here.
    const line = new Relationship(map, topic(from), topic(to), id);
    write(line, text);
    return line;
  };
  const first = relate('b', 'c', 'go together');
  // Both lines join the same two topics in opposite directions and pass b and c, where the first
  // label is.
  const others = [relate('a', 'd', 'buys them'), relate('d', 'a', 'gets them')];
  // Shrinking one box by 2 allows a slight overlap at the borders.
  const touches = (one: Relationship, other: Relationship) =>
    one.labelBoxes.some((box) => other.labelBoxes.some((its) => its.shrunkBy(2).isIntersecting(box)));
  for (const other of others) {
    expect(touches(first, other)).toBe(false);
    expect(passesThrough(other.getPolyLine(), first.labelBoxes[0] ?? Rect.empty)).toBe(false);
  }
  const [one, two] = others as [Relationship, Relationship];
  expect(touches(one, two)).toBe(false);

  // Kept as text, to compare the whole course of the line before and after the other one is
  // deleted.
  const place = String(one.getPolyLine());
  selectOnly(map, first);
  deleteSelected(map);
  expect(String(one.getPolyLine())).not.toBe(place);
});
