/** Lists and forms that were opened by a key get the focus, and keys reach all of their parts. */
import { isArrow } from '../../keys/arrows.ts';
import { followArrow, isSeen } from '../../keys/focus.ts';

const FIELD = '.jodit-ui-form input, input[type="file"]';
const CHOICE = 'button, [data-color]';
/** Where the focus goes: to a field, the current choice, or the first one. The grid for a table's size has one such cell. */
const ENTRANCES = [FIELD, '[aria-pressed="true"]', '[role="gridcell"][tabindex="0"]', CHOICE];

/** The first one that is visible, since others may be on a closed tab. */
const seenIn = (popup: Element, parts: string) =>
  [...popup.querySelectorAll<HTMLElement>(parts)].find(isSeen);

/** Lets keys choose colours, which Jodit offers only to the mouse. */
function chooseColor(event: KeyboardEvent): void {
  const { key, target } = event;
  if (!(target instanceof Element) || !target.matches('[data-color]')) return;
  if (isArrow(key)) followArrow(event);
  else if (key === 'Enter' || key === ' ')
    target.dispatchEvent(new MouseEvent('mousedown', { bubbles: true }));
  else return;
  event.preventDefault();
  event.stopPropagation();
}

export function enterByKeys(popup: HTMLElement): void {
  for (const part of popup.querySelectorAll<HTMLElement>(`${FIELD}, ${CHOICE}`)) part.tabIndex = 0;
  for (const color of popup.querySelectorAll<HTMLElement>('[data-color]')) {
    color.role = 'button';
    color.ariaLabel = color.title;
  }
  popup.addEventListener('keydown', chooseColor, true);
  const entrance = ENTRANCES.map((parts) => seenIn(popup, parts)).find((part) => part);
  entrance?.focus();
}
