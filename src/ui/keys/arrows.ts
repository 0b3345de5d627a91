import type { Box } from '../panels/panelPlace.ts';

/** One step of each arrow key, to the right and down. */
export const STEPS: Record<string, readonly [number, number]> = {
  ArrowLeft: [-1, 0],
  ArrowRight: [1, 0],
  ArrowUp: [0, -1],
  ArrowDown: [0, 1],
};

export const isArrow = (key: string): boolean => key in STEPS;

/** With Alt, these arrow keys take the browser to the previous or next page. */
export const isForBrowser = ({ altKey, key }: KeyboardEvent): boolean =>
  altKey && (key === 'ArrowLeft' || key === 'ArrowRight');

/** Added to the distance of boxes in other rows or columns, in pixels, so that those in the same one are always nearer. */
const ELSEWHERE = 100_000;

/**
 * Which box an arrow key leads to, by where the boxes stand on the page: the next one in the same row or column, or else one
 * further to the side; -1 when none lies that way.
 */
export function arrowTarget(boxes: readonly Box[], from: number, key: string): number {
  const start = boxes[from];
  const step = STEPS[key];
  if (!start || !step) return -1;
  const [right, down] = step;
  let best = -1;
  let shortest = Number.POSITIVE_INFINITY;
  boxes.forEach((box, index) => {
    const x = box.left + box.width / 2 - (start.left + start.width / 2);
    const y = box.top + box.height / 2 - (start.top + start.height / 2);
    const ahead = x * right + y * down;
    const aside = Math.abs(x * down + y * right);
    const isInLine = aside < (right ? box.height + start.height : box.width + start.width) / 2;
    const distance = ahead + 3 * aside + (isInLine ? 0 : ELSEWHERE);
    if (index === from || ahead <= 1 || distance >= shortest) return;
    best = index;
    shortest = distance;
  });
  return best;
}
