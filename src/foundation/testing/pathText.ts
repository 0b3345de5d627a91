import type { OutlinePath, PathTarget } from '../../shapes/outlinePath.ts';

/** To four places, and never -0. */
const round = (n: number) => Math.round(n * 10000) / 10000 + 0;

/** A path in words, as in "M 0,0 L 10,0 Z". */
export function pathText(path: OutlinePath | null, dx = 0, dy = 0): string {
  const words: string[] = [];
  const write = (word: string, ...numbers: number[]) => {
    const text = numbers.map((n, i) => `${i % 2 ? ',' : ' '}${round(n)}`);
    words.push(word + text.join(''));
  };
  const recorder: PathTarget = {
    moveTo: (...numbers) => write('M', ...numbers),
    lineTo: (...numbers) => write('L', ...numbers),
    quadraticCurveTo: (...numbers) => write('Q', ...numbers),
    bezierCurveTo: (...numbers) => write('C', ...numbers),
    arc: (x, y, radius) => write('O', x, y, radius),
    closePath: () => write('Z'),
  };
  path?.draw(recorder, dx, dy);
  return words.join(' ');
}

/** Points in words, as in "0,0 10,5". */
export function pointsText(points: readonly { x: number; y: number }[]): string {
  return points.map(({ x, y }) => `${round(x)},${round(y)}`).join(' ');
}
