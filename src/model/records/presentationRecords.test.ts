/*
 * Sends matrices and camera frames through their stored texts and back. Numbers must return
 * without any loss, and a missing number must not turn into a stored one on the way.
 */
import { describe, expect, it } from 'vitest';
import { EulerF, Object3DFrame, QuaternionF, Vector3F } from '../../foundation/geometry/frame3d.ts';
import { Matrix } from '../../foundation/geometry/matrix.ts';
import { fromObject3DFrame, toObject3DFrame } from './cameraPoses.ts';
import { fromMatrix, toMatrix } from './presentationRecords.ts';

describe('recorded views', () => {
  it('come back exactly', () => {
    // These numbers would suffer from rounding or from a fixed count of decimals; large and tiny
    // ones are written with an exponent, which has to be readable again.
    const matrix = new Matrix(0.1 + 0.2, 1e21, 1e-7, -1 / 3, 1e20, 0);
    expect(fromMatrix(matrix)).toMatchObject({ m11: '0.30000000000000004', m12: '1e+21', m21: '1e-7' });
    expect(toMatrix(fromMatrix(matrix))).toEqual(matrix);
    // All numbers differ, so two exchanged fields would be noticed.
    const frame = new Object3DFrame(
      new Vector3F(1, 2, 3),
      new Vector3F(4, 5, 6),
      new EulerF(7, 8, 9, 'YXZ'),
      new QuaternionF(0.1, 0.2, 0.3, 0.4),
    );
    expect(toObject3DFrame(fromObject3DFrame(frame))).toEqual(frame);
  });

  it('read the number that a text begins with', () => {
    const { m11, m12, m21, offsetX } = toMatrix({ m11: ' 2.5', m12: '2.5e3x', m21: 'none' });
    // Parsing skips leading spaces and stops at the first character that doesn't fit, so `2.5e3x`
    // is 2500. The absent `offsetX` gives NaN just like an unreadable text.
    expect([m11, m12, m21, offsetX]).toEqual([2.5, 2500, Number.NaN, Number.NaN]);
  });

  it('store nothing for what was missing', () => {
    expect(JSON.stringify(fromMatrix(toMatrix({ m11: '1' })))).toBe('{"m11":"1"}');
    expect(JSON.stringify(fromObject3DFrame(toObject3DFrame({ upY: '1' })))).toBe('{"upY":"1"}');
  });
});
