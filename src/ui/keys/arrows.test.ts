import { expect, test } from 'vitest';
import { arrowTarget } from './arrows.ts';

// Two rows of three pictures, and a wide row below them; elsewhere two tabs, and a button below the first one.
const boxes = [
  ...[0, 1, 2, 3, 4, 5].map((n) => ({
    left: (n % 3) * 50,
    top: Math.floor(n / 3) * 50,
    width: 50,
    height: 50,
  })),
  { left: 0, top: 100, width: 150, height: 40 },
  { left: -900, top: 500, width: 250, height: 40 },
  { left: -650, top: 500, width: 250, height: 40 },
  { left: -790, top: 550, width: 100, height: 40 },
];

test.each([
  [0, 'ArrowRight', 1],
  [1, 'ArrowDown', 4],
  [5, 'ArrowDown', 6],
  [6, 'ArrowUp', 4],
  [2, 'ArrowRight', -1],
  [0, 'ArrowUp', -1],
  [7, 'ArrowRight', 8],
])('from control %i, %s leads to %i', (from, key, to) => {
  expect(arrowTarget(boxes, from, key)).toBe(to);
});
