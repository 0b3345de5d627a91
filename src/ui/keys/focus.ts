import { MAP_INPUTS } from '../../foundation/browser/mapInputs.ts';
import { arrowTarget, isForBrowser } from './arrows.ts';

export const TEXT = 'input:not([type=file]), textarea, [contenteditable=true]';
const CONTROLS = 'button:not(:disabled), select, input:not([type=hidden]), textarea, [tabindex="0"]';

/** Elements within which arrow keys move the focus. */
export const FRAMES = '.panel, .color-panel, .jodit-popup, [role=toolbar], dialog';

/** Returns the focused text field if it belongs to the host's page, which may have its own text box for the map. */
export function fieldOfHost(): HTMLElement | null {
  const focused = document.activeElement;
  const isItsOwn = focused?.matches(TEXT) && !focused.matches(`${MAP_INPUTS}, .controls *`);
  return isItsOwn && focused instanceof HTMLElement ? focused : null;
}

export const isSeen = (element: Element): boolean =>
  element.getClientRects().length > 0 && getComputedStyle(element).visibility === 'visible';

/** Whether a visible control of the page has the focus, and not the map. */
export function isAtControl(): boolean {
  const focused = document.activeElement ?? document.body;
  return focused.matches('.controls *') && !focused.matches(MAP_INPUTS) && isSeen(focused);
}

function controlsIn(frame: Element): HTMLElement[] {
  return [...frame.querySelectorAll<HTMLElement>(CONTROLS)].filter(isSeen);
}

/** Gives the keyboard to a panel or toolbar: to its current tab or choice, or to where Tab enters it. */
export function enter(frame: Element): void {
  const controls = controlsIn(frame);
  const current = controls.find(({ ariaChecked, ariaSelected }) => (ariaChecked ?? ariaSelected) === 'true');
  (current ?? controls.find((control) => control.tabIndex === 0))?.focus();
}

/** Keeps Tab within an open panel. The map, which comes after it, may take no keys as long as the panel is open. */
export function stayInPanel(event: KeyboardEvent): void {
  const panel = (event.target as Element).closest('.panel, .color-panel, .jodit-popup');
  const stops = panel ? controlsIn(panel).filter((control) => control.tabIndex === 0) : [];
  const [last, next] = event.shiftKey ? [stops[0], stops.at(-1)] : [stops.at(-1), stops[0]];
  if (event.target !== last) return;
  event.preventDefault();
  next?.focus();
}

/** Moves the focus to the control that stands where the arrow points. */
export function followArrow(event: KeyboardEvent): void {
  const target = event.target as HTMLElement;
  // Fields use the arrows themselves.
  if (target.matches(`${TEXT}, select`) || isForBrowser(event)) return;
  const frame = target.closest(FRAMES);
  if (!frame) return;
  event.preventDefault();
  const controls = controlsIn(frame);
  const boxes = controls.map((control) => control.getBoundingClientRect());
  controls[arrowTarget(boxes, controls.indexOf(target), event.key)]?.focus();
}
