import { arrowTarget } from './arrows.ts';

export const TEXT = 'input:not([type=file]), textarea, [contenteditable=true]';
const CONTROLS = 'button:not(:disabled), select, input:not([type=hidden]), textarea, [tabindex="0"]';

export const isSeen = (element: Element): boolean =>
  element.getClientRects().length > 0 && getComputedStyle(element).visibility === 'visible';

function controlsIn(frame: Element): HTMLElement[] {
  return [...frame.querySelectorAll<HTMLElement>(CONTROLS)].filter(isSeen);
}

/** Gives the keyboard to a panel or toolbar: to its current choice, or to where Tab enters it. */
export function enter(frame: Element): void {
  const controls = controlsIn(frame);
  const current = controls.find((control) => control.ariaChecked === 'true');
  (current ?? controls.find((control) => control.tabIndex === 0))?.focus();
}

/** Moves the focus to the control that stands where the arrow points. */
export function followArrow(event: KeyboardEvent): void {
  const target = event.target as HTMLElement;
  // Fields use the arrows themselves.
  if (target.matches(`${TEXT}, select`)) return;
  const frame = target.closest('.panel, .colour-panel, [role=toolbar], dialog');
  if (!frame) return;
  event.preventDefault();
  const controls = controlsIn(frame);
  const boxes = controls.map((control) => control.getBoundingClientRect());
  controls[arrowTarget(boxes, controls.indexOf(target), event.key)]?.focus();
}
