import { expect, test } from 'vitest';
import { Point } from '../../../foundation/geometry/point.ts';
import { boundsOf } from '../../../foundation/geometry/polyline.ts';
import { Rect } from '../../../foundation/geometry/rect.ts';
import { BoundaryShape } from '../../properties/enums.ts';
import { boundaryAt } from '../hitTests.ts';
import { boundariesFromInside, updateOutlines } from '../measures/boundaryOrder.ts';
import { openTestMap } from '../testing/openTestMap.ts';
import { Boundary, canCreateBoundary, topicsToEnclose } from './boundary.ts';

const OUTLINE = `
C
  A
    A1
      A11
    A2
    (K)
      K1
  B
    B1
F`;

function enclosedMap() {
  const test = openTestMap(OUTLINE);
  const enclose = (...names: string[]) => {
    const boundary = new Boundary(test.map, names.map(test.topic));
    boundary.boundaryShape.setValue(BoundaryShape.rectangleBoundaryShape);
    return boundary;
  };
  /** The rectangle that a boundary draws. */
  const around = (boundary: Boundary) => boundsOf(boundary.outline.polygon) ?? new Rect();
  const encloses = (outer: Boundary, inner: Rect) => {
    const { left, top, right, bottom } = around(outer);
    return left < inner.left && top < inner.top && right > inner.right && bottom > inner.bottom;
  };
  return { ...test, enclose, around, encloses };
}

test('boundaries go around one topic or around siblings', () => {
  const { topic } = enclosedMap();
  const cases: [names: string, allowed: boolean][] = [
    ['', false],
    ['K', true],
    ['A B', true],
    ['A A1', false],
    ['A1 B1', false],
    ['C F', true],
  ];
  for (const [names, allowed] of cases) {
    const topics = names.split(' ').filter(Boolean).map(topic);
    expect(canCreateBoundary(topics), names).toBe(allowed);
    expect(topicsToEnclose(topics), names).toEqual(allowed ? topics : topics.slice(0, 1));
  }
});

test('an outline surrounds those inside it, whatever their topics and the order of creation', () => {
  const { map, topic, enclose, around, encloses } = enclosedMap();
  const [whole, siblings, onA] = [enclose('C'), enclose('A', 'B'), enclose('A')];
  const [onA1, onCallout] = [enclose('A1'), enclose('K')];
  updateOutlines(map);
  const nested = [
    [whole, siblings],
    [siblings, onA],
    [onA, onA1],
    [onA, onCallout],
  ] as const;
  for (const [outer, inner] of nested) expect(encloses(outer, around(inner))).toBe(true);
  expect(encloses(onA1, topic('A11').box.rect)).toBe(true);
  expect(encloses(onCallout, topic('K1').box.rect)).toBe(true);
  expect(encloses(siblings, topic('B1').box.rect)).toBe(true);

  // The innermost one is drawn last and hit first.
  expect(boundariesFromInside(map).at(-1)).toBe(whole);
  expect(boundaryAt(map, topic('A11').box.center)).toBe(onA1);
  expect(boundaryAt(map, topic('B1').box.center)).toBe(siblings);
  expect(boundaryAt(map, new Point(-9999, 0))).toBeNull();
});

test('boundaries that share only one topic both surround its branch', () => {
  const { map, topic, encloses } = enclosedMap();
  const { A1, A2, K } = { A1: topic('A1'), A2: topic('A2'), K: topic('K') };
  const both = [new Boundary(map, [A1, A2]), new Boundary(map, [A1, K])];
  updateOutlines(map);
  for (const boundary of both) expect(encloses(boundary, topic('A11').box.rect)).toBe(true);
});

test('hidden topics are left out, and a boundary of hidden topics is neither drawn nor hit', () => {
  const { map, topic, enclose, around, encloses } = enclosedMap();
  topic('A11').box.setCenter(new Point(5000, 0));
  const [onA1, onA] = [enclose('A1'), enclose('A')];
  expect(encloses(onA, around(onA1))).toBe(true);
  for (const name of ['A1', 'A11', 'A2']) topic(name).visible.setValue(false);
  updateOutlines(map);
  expect(boundariesFromInside(map)).toEqual([onA]);
  expect(encloses(onA, topic('A11').box.rect)).toBe(false);
  expect(encloses(onA, topic('K1').box.rect)).toBe(true);
});

test('automatic colours follow the first topic', () => {
  const { map, topic } = enclosedMap();
  const [A, B] = [topic('A'), topic('B')];
  for (const [item, color] of [
    [A, '0xff0000'],
    [B, '0x00ff0080'],
  ] as const) {
    item.fillColor.setValue(color);
    item.lineColor.setValue(color);
  }
  const boundary = new Boundary(map, [A, B]);
  const colors = () => [boundary.fillColor.getValue(), boundary.lineColor.getValue()];
  expect(colors()).toEqual(['0xff00004c', '0xff0000']);
  boundary.enclose([B]);
  expect(colors()).toEqual(['0x00ff0026', '0x00ff0080']);
  expect([A.boundaries, B.boundaries]).toEqual([[], [boundary]]);
  expect(boundary.toRecord()).toEqual({ guid: boundary.id, parents: [B.id], visible: true });
  boundary.delete();
  expect([B.boundaries, map.boundaries, map.boundariesById.size]).toEqual([[], [], 0]);
});
