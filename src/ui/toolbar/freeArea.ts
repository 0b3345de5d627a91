import { byId } from '../dom.ts';
import type { Box } from '../panels/panelPlace.ts';

/** A phone, or half of a tablet: elsewhere the tools cover little of the map. */
const SMALL_WINDOW = '(max-width: 700px), (max-height: 480px)';

/** The part of a small window between the tools at its edges, in page pixels. */
export function freeArea(): Box | null {
  if (!matchMedia(SMALL_WINDOW).matches) return null;
  let [left, top, bottom] = [0, 0, innerHeight];
  for (const tools of byId('controls').querySelectorAll<HTMLElement>('.rail, .group')) {
    const { offsetLeft, offsetTop, offsetWidth, offsetHeight } = tools;
    if (offsetWidth === 0) continue;
    if (tools.matches('.rail')) left = Math.max(left, offsetLeft + offsetWidth);
    else if (tools.matches('.top')) top = Math.max(top, offsetTop + offsetHeight);
    else bottom = Math.min(bottom, offsetTop);
  }
  return { left, top, width: innerWidth - left, height: bottom - top };
}
