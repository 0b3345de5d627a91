/*
 * Checks both directions between stored texts and points: which of a topic's two stored places is
 * used, how damaged numbers are repaired, what is written back, and which of two texts gives a
 * curve handle.
 */
import { describe, expect, it } from 'vitest';
import { Point, PolarPoint } from '../../foundation/geometry/point.ts';
import { LayoutType } from '../properties/enums.ts';
import { loadPosition, storedHandle, storedPositions } from './positions.ts';
import { newRecord } from './schema.ts';
import { type TopicRecord, topicSchema } from './topicRecord.ts';

const topic = (values: Partial<TopicRecord>) => newRecord(topicSchema, values);
const { freeLayoutType, mapLayout } = LayoutType;

describe('positions', () => {
  // A coordinate that is absent or unreadable becomes 0 without spoiling the other one, and one
  // that is too large is cut to the limit of the map.
  it.each([
    ['10,20', [10, 20]],
    ['15', [15, 0]],
    ['x,7', [0, 7]],
    [undefined, [0, 0]],
    ['99999999999,-5', [2_000_000, -5]],
  ])('reads %s', (posReal, [x, y]) => {
    const into = { layout: mapLayout, balanceTheBalancedImproved: false, hangsOnLine: false };
    expect(loadPosition(topic({ posReal }), into)).toEqual(new Point(x, y));
  });

  it('prefers the wished place only in free layout, with the setting off, and never for callouts of lines', () => {
    // The two stored places differ in x, so the result 1 stands for `posReal` and 2 for
    // `posDesired`.
    const place = (layout: LayoutType, balanceTheBalancedImproved: boolean, hangsOnLine: boolean) =>
      loadPosition(topic({ posReal: '1,1', posDesired: '2,2' }), {
        layout,
        balanceTheBalancedImproved,
        hangsOnLine,
      }).x;
    expect(place(freeLayoutType, false, false)).toBe(2);
    expect([
      place(freeLayoutType, true, false),
      place(freeLayoutType, false, true),
      place(mapLayout, false, false),
    ]).toEqual([1, 1, 1]);
  });

  it('stores whole numbers, and a wish relative to the line that a callout hangs on', () => {
    // Fractions are cut towards zero: rounding down would give -1 for -0.5, and rounding to the
    // nearest would give 121 for 120.7.
    expect(storedPositions(new Point(-0.5, 120.7))).toEqual({
      posReal: '0,120',
      posDesired: '0,120',
      freeDesired: '0,120',
    });
    // The wish is the position minus the given centre: 250 - 200 = 50 and 60 - 100 = -40.
    expect(storedPositions(new Point(250, 60), new Point(200, 100)).posDesired).toBe('50,-40');
  });

  // A readable polar text wins over the offset, and its angle is stored in thousandths, so 1570 is
  // read as 1.57. An offset of zero counts as no handle.
  it.each([
    ['1570,250', '100,100', { polar: new PolarPoint(1.57, 250) }],
    ['', '100,-20', { fromCenter: new Point(100, -20) }],
    ['broken', '100', { fromCenter: new Point(100, 0) }],
    [undefined, '0,0', undefined],
    [undefined, undefined, undefined],
  ])('finds the curve handle in %s and %s', (polar, offset, expected) => {
    expect(storedHandle(polar, offset)).toEqual(expected);
  });
});
