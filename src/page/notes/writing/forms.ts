/** The lists and forms that the borrowed editor opens over the note. */

import { completeAddress } from '../noteText.ts';
import type { Editor } from './borrowedEditor.ts';
import { keepInSight, type Popup } from './formPlace.ts';
import { enterByKeys } from './keysInForms.ts';

const DIALOG = '.jodit-dialog_active_true';
const LIST = '.jodit-popup';

export const isFormOpen = (popups: HTMLElement): boolean =>
  popups.querySelector(`${DIALOG}, ${LIST} .jodit-ui-form`) !== null;

/**
 * The tools of a link, a picture or a cell stand beside it, over the text. Who writes on needs the text: these and open lists
 * would cover it, and take the letters for themselves.
 */
function showToolsByPointer({ e, o, editor: text }: Editor): void {
  text.addEventListener('pointerdown', () => Object.assign(o, { toolbarInline: true }), true);
  const writeOn = () => {
    Object.assign(o, { toolbarInline: false });
    e.fire('closeAllPopups');
  };
  // Before the borrowed editor gets the key.
  text.addEventListener('keydown', writeOn, true);
}

export function bindForms(editor: Editor, popups: HTMLElement, signal: AbortSignal): void {
  const { e, s, editor: text } = editor;
  showToolsByPointer(editor);
  /** A key has just pressed a tool. Who opens a list with the mouse or a finger can go on writing. */
  let isByKeys = false;
  for (const type of ['keydown', 'pointerdown']) {
    const note = ({ target }: Event) => {
      isByKeys = type === 'keydown' && !text.contains(target as Node);
    };
    popups.addEventListener(type, note, { capture: true, signal });
  }
  /** Where the cursor was in the text. */
  let place: Range | undefined;
  visualViewport?.addEventListener('resize', () => e.fire('resize'), { signal });
  e.on('afterOpenPopup', (popup: Popup) => {
    const { container } = popup;
    keepInSight(popup);
    place = s.range.cloneRange();
    const write = () => container.querySelector<HTMLElement>('.jodit-ui-form input')?.focus();
    if (isByKeys) enterByKeys(container);
    else write();
    // The tap that chooses a size or a colour closes the list, and would go on to the text below it.
    container.addEventListener('touchend', (event) => container.isConnected || event.preventDefault(), {
      passive: false,
    });
    // The address of a picture stands on a tab that is closed at first.
    container.addEventListener('click', ({ target }) => {
      if (target instanceof Element && target.closest('[role="tab"]')) write();
    });
  });

  /** Escape closes a list or form first, and the panel only when it is pressed again. */
  const leave = (event: KeyboardEvent) => {
    const dialog = popups.querySelector(DIALOG);
    if (event.key !== 'Escape' || !(dialog ?? popups.querySelector(LIST))) return;
    event.preventDefault();
    event.stopPropagation();
    if (dialog) dialog.dispatchEvent(new Event('close_dialog'));
    else e.fire('closeAllPopups');
    if (place) s.selectRange(place);
  };
  popups.addEventListener('keydown', leave, { capture: true, signal });

  e.on('applyLink', (_: unknown, link: HTMLAnchorElement) => {
    link.href = completeAddress(link.getAttribute('href') ?? '');
  });
}
