/** What the guided tour reads from the page and does there. */
import { isTourWanted, noteTour, renewTourWish } from '../foundation/browser/tourWish.ts';
import { Rect } from '../foundation/geometry/rect.ts';
import type { Settings } from '../foundation/settings.ts';
import type { TourMemory, TourUi } from '../interaction/tour/tourParts.ts';
import type { UiHooks } from '../ui/hooks.ts';
import { orvella } from './hostPage.ts';

/** A z-index above the veil that the tour lays over the page. */
const ON_TOP = '7772998';

/** The first visible match. Elements inside a hidden parent may still have a size. */
const shown = (selector: string): Element | undefined =>
  [...document.querySelectorAll(selector)].find(
    (element) => !element.closest('[hidden]') && element.getClientRects().length > 0,
  );

export const tourUi = (ui: UiHooks, settings: Settings): TourUi => ({
  getStates: () => orvella().frontend?.quickTourLibrary?.states ?? [],
  placeOf(selector) {
    const element = shown(selector);
    if (!element) return null;
    const { x, y, width, height } = element.getBoundingClientRect();
    // Without the scroll bar, which some devices lay over the content.
    const bar =
      element instanceof HTMLElement && element.clientWidth > 0
        ? element.offsetWidth - element.clientWidth
        : 0;
    return new Rect(x, y, width - bar, height);
  },
  bringIntoSight: (selector) => shown(selector)?.scrollIntoView({ block: 'nearest' }),
  // Looked up at each call: a host may replace `simulate`, for instance when its page has other tabs.
  dispatchEvent: (selector, type, { x, y }) =>
    Boolean(orvella().core?.simulate.dispatchEvent(selector, type, Math.trunc(x), Math.trunc(y))),
  closePanels: () => ui.closeAllPanelsColorpickers(true),
  userInputOnTop(up) {
    const holder = document.getElementById('userInputHolder');
    // An empty value restores the z-index of the page's style sheet.
    if (holder) holder.style.zIndex = up ? ON_TOP : '';
  },
  tell: (text) => void ui.onBackendEvent('onTourStep', text),
  // Read only now: a host may have translated it when the user changed the language.
  askWhetherToEnd: () => ui.askYesOrNo(orvella().quickTourConfirm ?? settings.quickTourConfirm),
  onFrames(work) {
    let frame = requestAnimationFrame(function next() {
      frame = requestAnimationFrame(next);
      work();
    });
    return () => cancelAnimationFrame(frame);
  },
});

export const tourMemory: TourMemory = {
  asksForTour() {
    const isWanted = isTourWanted();
    if (isWanted) {
      noteTour('begun');
      addEventListener('pagehide', renewTourWish);
    }
    return isWanted;
  },
  rememberEnd: () => noteTour('ended'),
};
