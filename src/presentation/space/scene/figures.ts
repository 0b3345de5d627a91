/** From what the map view draws to parts of the scene. */
import type { BBPath } from '../../../foundation/outlinePath.ts';
import { inkOf } from '../../../view2d/ink.ts';
import { type FigureTarget, opacityOf } from '../../../view2d/pen.ts';
import { cornersOf } from './corners.ts';
import type { Corner, Paint } from './description.ts';

/** A colour text of the map. */
export function paintOf(color: string): Paint {
  const { web, alpha } = inkOf(color);
  return { color: web, alpha: opacityOf(null, alpha) };
}

/** What a figure without a fill leaves: its line. */
export const ringAround = ([first, ...others]: readonly Corner[]): Corner[] =>
  first ? [first, ...others, first] : [];

interface Takers {
  figure?(corners: readonly Corner[]): void;
  line?(corners: readonly Corner[], width: number): void;
}

/** Gives what is drawn on it to others. The colours in which it is drawn don't matter. */
export const figureTaker = ({ figure, line }: Takers): FigureTarget => ({
  fillPath(path: BBPath, _color, dx, dy) {
    // Three corners at least make a figure.
    for (const corners of cornersOf(path, dx, dy)) if (corners.length > 2) figure?.(corners);
  },
  strokePath(path: BBPath, _color, width, dx, dy) {
    // The line around a figure that is filled too is the figure's own edge in space.
    if (path.close) return;
    for (const corners of cornersOf(path, dx, dy)) if (corners.length > 1) line?.(corners, width);
  },
});
