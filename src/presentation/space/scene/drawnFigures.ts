/** Turns what the map view draws into parts of the scene. */
import type { OutlinePath } from '../../../shapes/outlinePath.ts';
import { inkOf } from '../../../view2d/canvas/ink.ts';
import { type FigureTarget, opacityOf } from '../../../view2d/canvas/pen.ts';
import { cornersOf } from './corners.ts';
import type { Corner, Paint } from './description.ts';

/** Converts a colour as the map stores it. */
export function paintOf(color: string): Paint {
  const { web, alpha } = inkOf(color);
  return { color: web, alpha: opacityOf(null, alpha) };
}

/** The line around a figure, for figures without a fill. */
export const ringAround = ([first, ...others]: readonly Corner[]): Corner[] =>
  first ? [first, ...others, first] : [];

interface Takers {
  figure?(corners: readonly Corner[]): void;
  line?(corners: readonly Corner[], width: number): void;
}

/** A drawing target that passes on the corners of what is drawn on it. Colours are ignored. */
export const figureTaker = ({ figure, line }: Takers): FigureTarget => ({
  fillPath(path: OutlinePath, _color, dx, dy) {
    // Three corners at least make a figure.
    for (const corners of cornersOf(path, dx, dy)) if (corners.length > 2) figure?.(corners);
  },
  strokePath(path: OutlinePath, _color, width, dx, dy) {
    // A closed path is also filled, and in space the edge of that figure stands for its line.
    if (path.isClosed) return;
    for (const corners of cornersOf(path, dx, dy)) if (corners.length > 1) line?.(corners, width);
  },
});
