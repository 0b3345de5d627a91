import { clamp } from '../../../foundation/geometry/numbers.ts';
import { Rect } from '../../../foundation/geometry/rect.ts';
import { topBeside } from '../../textBox/textBoxPlace.ts';

/** A list or form that Jodit opens over the page. */
export interface Popup {
  readonly container: HTMLElement;
  updatePosition(): unknown;
}

/** Between a popup and the edges of the visible part of the page, in pixels. */
const GAP = 8;

/** Popups that are set up already: Jodit opens some of them again and again. */
const kept = new WeakSet<Popup>();

/** Only the tools of a cell have this button. */
const CELL_TOOL = '.jodit-toolbar-button_addrow';

/**
 * Keeps a popup in the visible part of the page: Jodit ignores the keyboard on the screen, which would cover it. The tools of a
 * cell are put beside the table, where they don't cover other cells.
 */
export function keepPopupInSight(popup: Popup, markedTable: () => Rect | undefined): void {
  const { container, updatePosition } = popup;
  if (kept.has(popup)) return;
  kept.add(popup);
  const moveIntoSight = () => {
    updatePosition();
    const { offsetLeft = 0, offsetTop = 0, width = innerWidth, height = innerHeight } = visualViewport ?? {};
    container.style.setProperty('--room', `${height - 2 * GAP}px`);
    const box = container.getBoundingClientRect();
    const left = clamp(box.left, offsetLeft + GAP, offsetLeft + width - box.width - GAP);
    const [first, last] = [offsetTop + GAP, offsetTop + height - box.height - GAP];
    const inSight = new Rect(left, clamp(box.top, first, last), box.width, box.height);
    const table = container.querySelector(CELL_TOOL) ? markedTable() : undefined;
    const top = table ? topBeside(inSight, table, first, last) : inSight.top;
    container.style.left = `${container.offsetLeft + left - box.left}px`;
    container.style.top = `${container.offsetTop + top - box.top}px`;
    return popup;
  };
  popup.updatePosition = moveIntoSight;
  moveIntoSight();
}
