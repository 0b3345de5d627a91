import { clamp } from '../../foundation/numbers.ts';

export interface Place {
  readonly x: number;
  readonly y: number;
  /** From the middle to the edge that stays where it is while the text grows, to the left or to the right; else both go. */
  readonly edge?: number;
}

/** Between the box and the edges of what is seen of the page, in page pixels. */
const GAP = 8;

/** Puts a box over a place of the page, as far as the window and the keyboard of the screen leave room. */
export function placeOver({ x, y, edge = 0 }: Place, box: HTMLElement): void {
  const { offsetLeft = 0, offsetTop = 0, width = innerWidth, height = innerHeight } = visualViewport ?? {};
  const { offsetWidth, offsetHeight } = box;
  const start = (middle: number, size: number, from: number, room: number) =>
    `${clamp(middle - size / 2, from + GAP, from + room - size - GAP)}px`;
  const middle = x + edge - (Math.sign(edge) * offsetWidth) / 2;
  box.style.left = start(middle, offsetWidth, offsetLeft, width);
  box.style.top = start(y, offsetHeight, offsetTop, height);
  // Suggestions open on the side that has more room.
  box.classList.toggle('low', y > offsetTop + height / 2);
}

/** For browsers that do not know how to do it themselves. */
export function growWithText(area: HTMLTextAreaElement): void {
  if (CSS.supports('field-sizing', 'content')) return;
  area.style.height = 'auto';
  area.style.height = `${area.scrollHeight + area.offsetHeight - area.clientHeight}px`;
}
