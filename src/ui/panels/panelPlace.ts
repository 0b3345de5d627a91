import { clamp } from '../../foundation/geometry/numbers.ts';
import { Point } from '../../foundation/geometry/point.ts';
import { Rect } from '../../foundation/geometry/rect.ts';
import { backend } from '../backend.ts';

export interface Box {
  readonly left: number;
  readonly top: number;
  readonly width: number;
  readonly height: number;
}

export interface Extent {
  readonly width: number;
  readonly height: number;
}

const GAP = 8;

const clearOf = ({ top, height }: Box, panel: Extent) => [top + height + GAP, top - panel.height - GAP];

/**
 * Where a panel goes (page pixels): right of the frame that holds its opener, level with the opener, or moved up until both
 * bottoms line up. Without room at the right it goes below or above the opener, and if it can, also clear of a menu that
 * the opener is a row of. Nothing ever leaves the window.
 */
export function placeBeside(
  frame: Box,
  opener: Box,
  panel: Extent,
  view: Extent,
  menu?: Box,
): { left: number; top: number } {
  const lastLeft = view.width - panel.width - GAP;
  const lastTop = view.height - panel.height - GAP;
  const left = frame.left + frame.width + GAP;
  const bottom = opener.top + opener.height;
  const tops =
    left <= lastLeft
      ? [opener.top, bottom - panel.height]
      : [menu, opener].flatMap((box) => (box ? clearOf(box, panel) : [])).concat(opener.top);
  const top = tops.find((place) => place >= GAP && place <= lastTop) ?? lastTop;
  return { left: clamp(left, GAP, lastLeft), top: Math.max(GAP, top) };
}

/** Where the selected item stands on the page. */
export function selectedBox(): Box {
  const item = backend.function('getSelectedItemGeometry', '');
  return item.ok === 1
    ? { left: item.x, top: item.y, width: item.w, height: item.h }
    : { left: 0, top: 0, width: 0, height: 0 };
}

/** The height that an on-screen keyboard leaves of the window, however far the page is zoomed. */
function heightAboveKeyboard(): number {
  const { clientHeight } = document.documentElement;
  return visualViewport ? Math.min(clientHeight, visualViewport.height * visualViewport.scale) : clientHeight;
}

/** Places a panel beside the control that opens it, or beside the selected item while that control is hidden. */
export function moveBeside(panel: HTMLElement, opener: HTMLElement): void {
  const height = heightAboveKeyboard();
  panel.style.setProperty('--above-keyboard', `${height}px`);
  const frame = opener.closest<HTMLElement>('.rail, .group, .panel') ?? opener;
  const item = opener.getClientRects().length === 0 ? selectedBox() : undefined;
  // Where the frame will stand: it may still be sliding in.
  const frameBox = {
    left: frame.offsetLeft,
    top: frame.offsetTop,
    width: frame.offsetWidth,
    height: frame.offsetHeight,
  };
  const { left, top } = placeBeside(
    item ?? frameBox,
    item ?? opener.getBoundingClientRect(),
    { width: panel.offsetWidth, height: panel.offsetHeight },
    { width: document.documentElement.clientWidth, height },
    item || !frame.matches('.panel') ? undefined : frameBox,
  );
  panel.style.left = `${left}px`;
  panel.style.top = `${top}px`;
}

/** Moves the map where these panels would cover the selected item, which they change. */
export function showItemBeside(...panels: readonly HTMLElement[]): void {
  const corners = panels.flatMap(({ offsetLeft, offsetTop, offsetWidth, offsetHeight }) => [
    new Point(offsetLeft, offsetTop),
    new Point(offsetLeft + offsetWidth, offsetTop + offsetHeight),
  ]);
  const { left, top, width, height } = Rect.around(...corners);
  backend.function('showSelectedItemBeside', [left, top, width, height].join());
}

/** Undoes the move by `showItemBeside` once the panel has closed. */
export function moveMapBack(): void {
  backend.function('moveMapBack', '');
}
