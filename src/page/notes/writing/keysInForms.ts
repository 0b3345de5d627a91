/** Lists and forms that a key has opened get the keyboard, and all of their parts can be reached by it. */
import { isArrow } from '../../keys/arrows.ts';
import { followArrow } from '../../keys/focus.ts';

const FIELD = '.jodit-ui-form input, input[type="file"]';
const CHOICE = 'button, [data-color]';
/** Where the keyboard enters: a field, what is chosen, or the first choice. The squares for the size of a table have one entrance. */
const ENTRANCES = [FIELD, '[aria-pressed="true"]', '[role="gridcell"][tabindex="0"]', CHOICE];

/** What stands on a closed tab is not there. */
const seenIn = (popup: Element, parts: string) =>
  [...popup.querySelectorAll<HTMLElement>(parts)].find((part) => part.checkVisibility());

/** The borrowed editor has colours for the mouse alone. */
function chooseColour(event: KeyboardEvent): void {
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
  for (const colour of popup.querySelectorAll<HTMLElement>('[data-color]')) {
    colour.role = 'button';
    colour.ariaLabel = colour.title;
  }
  popup.addEventListener('keydown', chooseColour, true);
  const entrance = ENTRANCES.map((parts) => seenIn(popup, parts)).find((part) => part);
  entrance?.focus();
}
