import { expect, test } from 'vitest';
import { OutlinePath } from './outlinePath.ts';

test.each([1e4, 1e9, 1e300])(
  'a path that leads %d away is cut into a number of pieces that can be drawn',
  (far) => {
    const path = new OutlinePath()
      .moveTo(0, 0)
      .lineTo(far, -far)
      .bezierCurveTo(far, 0, 0, far, far, far)
      .arc(0, 0, far);
    let pieces = 0;
    const count = () => {
      pieces += 1;
    };
    const target = {
      moveTo: count,
      lineTo: count,
      quadraticCurveTo: count,
      bezierCurveTo: count,
      arc: count,
    };
    path.drawInPieces(8, { ...target, closePath: count });
    expect(pieces).toBeGreaterThan(1000);
    expect(pieces).toBeLessThan(200_000);
  },
);
