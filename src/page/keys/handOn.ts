import { MAP_INPUTS } from '../../foundation/mapInputs.ts';
import { enter, FRAMES, isSeen } from './focus.ts';

const isUsable = (control: Element) =>
  control.matches(MAP_INPUTS) || (isSeen(control) && !control.matches(':disabled'));

/**
 * A control may go with its own press, as "Remove" does. The keyboard then stays in its panel, where another press of the same
 * key does no harm; with a tool of the bars, which change with the selection, it goes to the map. Nobody types into nothing.
 */
export function handKeyboardOn(controls: HTMLElement, mapGetsKeys: () => void): void {
  let focused: Element | null = null;
  let frame: Element | null = null;
  controls.addEventListener('focusin', ({ target }) => {
    focused = target as Element;
    frame = focused.closest(FRAMES);
  });
  // A control that is taken out of the page loses the keyboard to nothing, and a moment before it goes.
  controls.addEventListener('focusout', ({ relatedTarget }) => {
    if (relatedTarget) focused = null;
  });
  const look = () => {
    const { activeElement } = document;
    if (!focused || isUsable(focused)) return;
    const isLost = activeElement === focused || activeElement === document.body;
    focused = null;
    if (isLost && frame?.matches('.panel') && isSeen(frame)) enter(frame);
    else if (isLost) mapGetsKeys();
  };
  new MutationObserver(look).observe(controls, {
    subtree: true,
    childList: true,
    attributeFilter: ['hidden', 'disabled'],
  });
}
