import { expect, test } from 'vitest';
import { type MapPoint, Point, PolarPoint } from '../../../foundation/geometry/point.ts';
import { Guid } from '../../../foundation/guid.ts';
import { EditKind } from '../../properties/edits.ts';
import { RelationshipShape } from '../../properties/enums.ts';
import { FONT_FORMAT_NAMES } from '../../properties/fontFormats.ts';
import type { RelationshipRecord } from '../../records/lineRecords.ts';
import type { MapItem } from '../item.ts';
import { updateOutlines } from '../measures/boundaryOrder.ts';
import { updateRelationships } from '../relationships/relationshipGeometry.ts';
import { openTestMap } from '../testing/openTestMap.ts';
import { Boundary } from './boundary.ts';
import { canEditText, Relationship } from './relationship.ts';

const { bezierLineShape, straightLineShape, angledLineShape, normalAngledLineShape } = RelationshipShape;

/** Two topics side by side, and a third below. */
function threeTopics() {
  const test = openTestMap('A\nB\nC');
  const { map, topic } = test;
  const [A, B, C] = [topic('A'), topic('B'), topic('C')];
  A.box.setCenter(new Point(0, 0));
  B.box.setCenter(new Point(600, 0));
  C.box.setCenter(new Point(300, 500));
  const relate = (from: MapItem, to: MapItem, record: Partial<RelationshipRecord> = {}) =>
    new Relationship(map, from, to, { guid: Guid.create(), ...record });
  return { ...test, A, B, C, relate };
}

const expectNear = (point: MapPoint, x: number, y: number, distance = 1) =>
  expect(point.distanceTo(new Point(x, y)), `${point} near ${x},${y}`).toBeLessThan(distance);

test('control points come back from either stored form, and are stored in both', () => {
  const { A, B, relate } = threeTopics();
  const polar = relate(A, B, { control1polar: '1200,180', control1: '7,7' });
  expect(polar.toRecord()).toMatchObject({ control1polar: '1200,180', control1: expect.any(String) });

  // Only an offset from the middle of the item, as other editions store it.
  const offset = relate(A, B, { control2: '-100,-200' });
  expectNear(offset.bezier.controlPoint2, 500, -200, 8);
  const again = relate(A, B, { ...offset.toRecord(), guid: Guid.create() });
  expectNear(again.bezier.controlPoint2, 500, -200, 8);

  for (const record of [{}, { control1: '0,0', control2: '0,0' }]) {
    const automatic = relate(A, B, record).toRecord();
    expect([automatic.control1, automatic.control1polar, automatic.control2polar]).toEqual(
      Array(3).fill(undefined),
    );
  }
});

test('a record taken right after a move has the control points of the new place', () => {
  const { map, A, B, C, relate } = threeTopics();
  const control = { control1polar: '1200,180', control2polar: '700,90' };
  const line = relate(A, B, control);
  const boundary = new Boundary(map, [C]);
  const lines = [line, relate(line, boundary, control)];
  A.box.setCenter(new Point(-400, 300));
  C.box.setCenter(new Point(900, 900));
  const early = lines.map((each) => each.toRecord());
  updateOutlines(map);
  updateRelationships(map);
  expect(early).toEqual(lines.map((each) => each.toRecord()));
});

test('automatic control points follow the shape; those that the user moved stay', () => {
  const { stack, A, B, relate } = threeTopics();
  const texts = ({ control1polar, control2polar }: Relationship) =>
    `${control1polar.getValue()} ${control2polar.getValue()}`;
  expect(texts(relate(A, A))).toBe('2356,250 785,250');
  expect(texts(relate(A, A, { relationshipShape: straightLineShape }))).toBe('2356,250 785,250');

  const line = relate(A, B, { relationshipShape: straightLineShape, control2polar: '1000,90' });
  expect(texts(line)).toBe('0,75 1000,90');
  stack.begin(EditKind.method_Clear_Selected_Formats);
  line.clearFormats();
  expect(texts(line)).toBe('700,227 1000,90');
  expect(stack.last?.actions.length).toBe(7 + FONT_FORMAT_NAMES.length);
});

test.each([
  ['a curve between near topics', bezierLineShape, 80, 0, [0.7, 20]],
  ['a curve between far ones', bezierLineShape, 2000, 0, [0.7, 250]],
  ['an angled line', angledLineShape, 640, 0, [0.5, 0.3 * 600]],
  ['a level line', normalAngledLineShape, 640, 100, [0, 300]],
  ['an upright line', normalAngledLineShape, 50, 427, [-Math.PI / 2, 200]],
])(
  'the control points of %s follow from where its ends are',
  (_, relationshipShape, x, y, [angle = 0, distance = 0]) => {
    const { map, A, B, relate } = threeTopics();
    const line = relate(A, B, { relationshipShape });
    for (const topic of [A, B]) topic.text.setValue('wide');
    A.box.setCenter(new Point(0, 0));
    B.box.setCenter(new Point(x, y));
    updateRelationships(map);
    const [first, second] = [line.bezier.getOffset(1), line.bezier.getOffset(2)];
    expect(Math.cos(first.angle)).toBeCloseTo(Math.cos(angle));
    expect(Math.cos(second.angle)).toBeCloseTo(-Math.cos(angle));
    // The topics are about 40 wide and 27 high.
    expect(Math.abs(first.distance - distance)).toBeLessThan(10);
    expect(second.distance).toBe(first.distance);
  },
);

test('a dragged control point stays where it is put, measured from the outline', () => {
  const { A, B, relate } = threeTopics();
  const line = relate(A, B);
  const ends = [line.bezier.getEnd(1), line.bezier.getEnd(2)];
  expect(line.setControlPoint(3, new Point(1, 1))).toBe(false);
  expect([line.bezier.getEnd(1), line.bezier.getEnd(2)]).toEqual(ends);
  expect(line.setControlPoint(1, new Point(0, -300))).toBe(true);
  line.recalculate();
  expectNear(line.bezier.controlPoint1, 0, -300, 8);
  expect(line.bezier.controlOffset1.distance).toBeCloseTo(300 + A.box.getClosestPoint(-Math.PI / 2).y, 0);

  const before = [line.toRecord(), line.bezier.getControlPoint(1)];
  const way = line.getControlPointPath(1, new PolarPoint(Math.PI / 2, 100), new PolarPoint(Math.PI / 2, 250));
  expect(way.p1.y - way.p2.y).toBeCloseTo(150, 0);
  expect([line.toRecord(), line.bezier.getControlPoint(1)]).toEqual(before);
});

test('lines that begin and end on lines follow them in the same frame', () => {
  const { map, A, B, C, relate } = threeTopics();
  const base = relate(A, B, { relationshipShape: straightLineShape });
  const first = relate(base, C, { relationshipShape: straightLineShape });
  const second = relate(C, first, { relationshipShape: straightLineShape });
  base.isSelected = true;
  for (const item of [A, B]) item.box.setCenter(item.box.center.plus(new Point(0, -200)));
  updateRelationships(map);
  expectNear(first.bezier.startPoint, base.getPoint25().x, -200);
  const end = first.getPoint75();
  expectNear(second.bezier.endPoint, end.x, end.y);
});

test('a visible line is hit within 5 units, and on its label', () => {
  const { A, B, ui, relate } = threeTopics();
  const shapes = [bezierLineShape, straightLineShape, angledLineShape, normalAngledLineShape];
  for (const relationshipShape of shapes) {
    const line = relate(A, B, { relationshipShape, control1polar: '0,75', control2polar: '3141,75' });
    const isHit = (y: number) => line.isHit(new Point(300, y));
    expect([isHit(4.9), isHit(-4.9), isHit(5.5)], `shape ${relationshipShape}`).toEqual([true, true, false]);
    expect(isHit(-9)).toBe(false);
    line.textNode.text.setValue('A label 👍🏽');
    expect(ui.selectionNotices).toBeGreaterThan(0);
    expect(isHit(-9)).toBe(true);
    line.visible.setValue(false);
    expect(isHit(0)).toBe(false);
  }
});

test('a label on a curve runs from left to right and keeps its characters whole', () => {
  const { A, B, relate } = threeTopics();
  const line = relate(B, A, { textNode: { text: 'to 👍🏽' } });
  expect(line.label.measure().characters).toEqual(['t', 'o', ' ', '👍🏽']);
  const { points } = line.label.curve();
  expect(points.map(({ x }) => x)).toEqual(points.map(({ x }) => x).sort((a, b) => a - b));
  expect(line.label.lineAt()).toMatchObject({ align: 'center', baseline: 'top' });
  expect([line, relate(A, B, { textNode: { text: 'שלום' } })].map(({ label }) => label.isCurved)).toEqual([
    true,
    false,
  ]);
  expect(line.toRecord().textNode).toMatchObject({ text: 'to 👍🏽' });
  expect(canEditText([line])).toBe(true);
  expect(canEditText([line, relate(A, B)])).toBe(false);
  expect(canEditText([])).toBe(false);
});

test('a Hindi label bends along its curve only between words, whose letters are joined', () => {
  const { A, B, relate } = threeTopics();
  const { label } = relate(A, B, { textNode: { text: 'हिन्दी में' } });
  expect([label.isCurved, label.measure().characters]).toEqual([true, ['हिन्दी ', 'में']]);
});

test('a label is stored only if its text or its look was set', () => {
  const { A, B, relate } = threeTopics();
  const isStored = (textNode: RelationshipRecord['textNode']) =>
    relate(A, B, { textNode }).toRecord().textNode !== undefined;
  expect(isStored({ guid: Guid.create(), html: '<b>', font: { guid: Guid.create() } })).toBe(false);
  expect(isStored({ font: { underline: false } })).toBe(true);
  expect(isStored({ text: '' })).toBe(true);
});

test('a deleted loop leaves all lists, also when undo has brought back its successor', () => {
  const { map, A, relate } = threeTopics();
  const loop = relate(A, A);
  expect(A.relationships).toEqual([loop, loop]);
  expect(() => relate(A, A, { guid: loop.id })).toThrow();
  loop.delete();
  const successor = relate(A, A, loop.toRecord());
  loop.delete();
  expect(A.relationships).toEqual([successor, successor]);
  expect([map.relationships, map.getRelationship(loop.id)]).toEqual([[successor], successor]);
});
