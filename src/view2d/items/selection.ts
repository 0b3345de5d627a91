import { roundedRectPath } from '../../foundation/outlinePath.ts';
import type { RectF } from '../../foundation/rect.ts';
import type { Alpha } from '../../presentation/liveliness/fades.ts';
import type { Pen } from '../pen.ts';

/** Boundaries that are selected have a line a little wider than their own. */
export const SELECTION = { color: '#6A76FF', extraWidth: 3 } as const;

/** Around a topic, with a gap that shows the mark also on a border of its colour; in map units. */
const FRAME = { width: 2.5, gap: 2.5, corner: 6 };
const TARGET = '#009444';

function frame(pen: Pen, rect: RectF, color: string): void {
  pen.strokePath(
    roundedRectPath(rect.grownBy(FRAME.gap + FRAME.width / 2), FRAME.corner),
    color,
    FRAME.width,
  );
}

export function markSelected(pen: Pen, rect: RectF, layer: Alpha | undefined): void {
  pen.fade(layer);
  frame(pen, rect, SELECTION.color);
}

/** Marks what a dragged topic would be dropped on. */
export function markTarget(pen: Pen, rect: RectF): void {
  pen.resetAlpha();
  frame(pen, rect, TARGET);
}
