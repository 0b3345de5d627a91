import { clamp } from '../../foundation/geometry/numbers.ts';
import { Rect } from '../../foundation/geometry/rect.ts';

export interface TextPlace {
  readonly x: number;
  readonly y: number;
  /** From the middle to the edge that stays in place while the text grows; negative for the left one. By default, both move. */
  readonly edge?: number;
}

/** Between the box and the edges of what is seen of the page, in page pixels. */
const GAP = 8;

/**
 * Places a box over a point of the page, but within the part that the window and an on-screen keyboard leave visible. Where it
 * would cover `inSight`, it goes above or below that.
 */
export function placeOver({ x, y, edge = 0 }: TextPlace, box: HTMLElement, inSight?: Rect): void {
  const { offsetLeft = 0, offsetTop = 0, width = innerWidth, height = innerHeight } = visualViewport ?? {};
  // Measured at the left edge, since near the right one the box would be narrower and its lines would wrap.
  box.style.left = '0';
  const { offsetWidth, offsetHeight } = box;
  const middle = x + edge - (Math.sign(edge) * offsetWidth) / 2;
  const left = clamp(middle - offsetWidth / 2, offsetLeft + GAP, offsetLeft + width - offsetWidth - GAP);
  const [first, last] = [offsetTop + GAP, offsetTop + height - offsetHeight - GAP];
  const top = clamp(y - offsetHeight / 2, first, last);
  const place = new Rect(left, top, offsetWidth, offsetHeight);
  box.style.left = `${left}px`;
  box.style.top = `${inSight ? topBeside(place, inSight, first, last) : top}px`;
  // Suggestions open on the side that has more room.
  box.classList.toggle('low', y > offsetTop + height / 2);
}

/** Returns the nearest top between `first` and `last` where the box doesn't cover `inSight`; the present one if there is none. */
export function topBeside(box: Rect, inSight: Rect, first: number, last: number): number {
  if (!inSight.isIntersecting(box)) return box.top;
  const [nearest = box.top] = [inSight.top - GAP - box.height, inSight.bottom + GAP]
    .filter((top) => top >= first && top <= last)
    .sort((a, b) => Math.abs(a - box.top) - Math.abs(b - box.top));
  return nearest;
}

/** Fits the height of a text area to its text in browsers that can't do it by CSS. */
export function growWithText(area: HTMLTextAreaElement): void {
  if (CSS.supports('field-sizing', 'content')) return;
  area.style.height = 'auto';
  area.style.height = `${area.scrollHeight + area.offsetHeight - area.clientHeight}px`;
}

/** Whether the text takes several lines, wrapped ones included. The area may be higher than its text. */
export function hasSeveralLines(area: HTMLTextAreaElement): boolean {
  const { minHeight, height } = area.style;
  Object.assign(area.style, { minHeight: '0', height: '0' });
  const textHeight = area.scrollHeight - area.clientHeight;
  Object.assign(area.style, { minHeight, height });
  return textHeight > 2 * Number.parseFloat(getComputedStyle(area).fontSize);
}
