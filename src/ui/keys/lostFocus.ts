import { MAP_INPUTS } from '../../foundation/browser/mapInputs.ts';
import { enter, FRAMES, isSeen } from './focus.ts';

const isUsable = (control: Element) =>
  control.matches(MAP_INPUTS) || (isSeen(control) && !control.matches(':disabled'));

/**
 * Moves the focus on when the focused control disappears or is disabled, as "Remove" may be by its own press; otherwise keys
 * would go nowhere. From a panel's control it goes to another one of that panel, from a toolbar's to the map.
 */
export function recoverLostFocus(controls: HTMLElement, returnFocusToMap: () => void): void {
  let focused: Element | null = null;
  let frame: Element | null = null;
  controls.addEventListener('focusin', ({ target }) => {
    focused = target as Element;
    frame = focused.closest(FRAMES);
  });
  // A control that is removed from the page loses the focus just before, to no other element.
  controls.addEventListener('focusout', ({ relatedTarget }) => {
    if (relatedTarget) focused = null;
  });
  const look = () => {
    const { activeElement } = document;
    if (!focused || isUsable(focused)) return;
    const isLost = activeElement === focused || activeElement === document.body;
    focused = null;
    if (isLost && frame?.matches('.panel') && isSeen(frame)) enter(frame);
    else if (isLost) returnFocusToMap();
  };
  new MutationObserver(look).observe(controls, {
    subtree: true,
    childList: true,
    attributeFilter: ['hidden', 'disabled'],
  });
}

/** Firefox gives the focus to no control when people come back from the address bar by F6: it returns to the one that had it. */
export function keepFocusOfWindow(): void {
  let focused: Element | null = null;
  window.addEventListener('blur', () => {
    focused = document.activeElement;
  });
  window.addEventListener('focus', () => {
    const isNowhere = document.activeElement === document.documentElement;
    if (isNowhere && focused instanceof HTMLElement) focused.focus();
  });
}
