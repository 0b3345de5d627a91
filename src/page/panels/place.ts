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

/**
 * Where a panel goes (page pixels): right of the frame that holds its opener, level with the opener. A low window moves it
 * up until both bottoms line up, and nothing ever leaves the window.
 */
export function placeBeside(
  frame: Box,
  opener: Box,
  panel: Extent,
  view: Extent,
): { left: number; top: number } {
  const left = frame.left + frame.width + GAP;
  const fits = opener.top + panel.height <= view.height - GAP;
  const top = fits ? opener.top : opener.top + opener.height - panel.height;
  return {
    left: Math.max(GAP, Math.min(left, view.width - panel.width - GAP)),
    top: Math.max(GAP, Math.min(top, view.height - panel.height - GAP)),
  };
}

/** Puts a panel on the page beside the control that opens it. */
export function moveBeside(panel: HTMLElement, opener: HTMLElement): void {
  const frame = opener.closest<HTMLElement>('.rail, .group, .panel') ?? opener;
  const { clientWidth: width, clientHeight: height } = document.documentElement;
  const { left, top } = placeBeside(
    // Where the frame will stand: it may still be sliding in.
    { left: frame.offsetLeft, top: frame.offsetTop, width: frame.offsetWidth, height: frame.offsetHeight },
    opener.getBoundingClientRect(),
    { width: panel.offsetWidth, height: panel.offsetHeight },
    { width, height },
  );
  panel.style.left = `${left}px`;
  panel.style.top = `${top}px`;
}
