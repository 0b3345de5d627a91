/** The lists and forms that Jodit opens over the note. */

import { isComposing } from '../../../foundation/browser/composing.ts';
import { ownLink } from '../../../foundation/browser/ownLink.ts';
import { Rect } from '../../../foundation/geometry/rect.ts';
import { make } from '../../dom.ts';
import { completeLink } from '../noteText.ts';
import { selectedCells } from '../writing/cells.ts';
import type { NoteEditor } from '../writing/joditEditor.ts';
import { enterByKeys } from './keysInForms.ts';
import { keepPopupInSight, type Popup } from './popupPlace.ts';

const DIALOG = '.jodit-dialog_active_true';
const LIST = '.jodit-popup';

export const isFormOpen = (popups: HTMLElement): boolean =>
  popups.querySelector(`${DIALOG}, ${LIST} .jodit-ui-form`) !== null;

/**
 * Jodit shows the tools of a link, a picture or a cell beside it, over the text. When people type on, these tools and open lists
 * close, since they would cover the text and take the letters. On a published copy, which most people only read, links open
 * instead, until somebody writes.
 */
function showToolsByPointer({ e, o, editor: text }: NoteEditor): void {
  let isReading = ownLink() !== '';
  /** What was selected before the press. Browsers only unselect it after the click. */
  let selectedBefore = '';
  text.addEventListener(
    'pointerdown',
    () => {
      Object.assign(o, { toolbarInline: !isReading });
      selectedBefore = String(getSelection());
    },
    true,
  );
  text.addEventListener('click', ({ target }) => {
    const link = (target as Element).closest<HTMLAnchorElement>('a[href]');
    const isSelecting = !['', selectedBefore].includes(String(getSelection()));
    if (!isReading || !link || isSelecting) return;
    // Browsers follow no link in a text that can be edited.
    Object.assign(make('a'), { href: link.href, target: '_blank', rel: 'noopener noreferrer' }).click();
  });
  // Not at each key: readers scroll and copy by keys, too.
  text.addEventListener('input', () => {
    isReading = false;
  });
  const writeOn = () => {
    Object.assign(o, { toolbarInline: false });
    e.fire('closeAllPopups');
  };
  // In the capture phase, so that it runs before Jodit gets the key.
  text.addEventListener('keydown', writeOn, true);
}

/** Milliseconds from the end of a touch until its click has come, if there is one. */
const CLICK_COMES = 400;

/** The tools of a cell open while it is being tapped, maybe under the finger. Until the tap is over, they ignore it. */
function letTapsThrough(text: HTMLElement, popups: HTMLElement): void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const end = () => popups.classList.remove('tapped');
  text.addEventListener('touchstart', () => {
    clearTimeout(timer);
    popups.classList.add('tapped');
  });
  for (const type of ['touchend', 'touchcancel']) {
    text.addEventListener(type, () => {
      timer = setTimeout(end, CLICK_COMES);
    });
  }
  text.addEventListener('click', end);
}

/** Jodit writes the name of a field above it, where screen readers don't find it. */
function nameFields(form: HTMLElement): void {
  for (const field of form.querySelectorAll('.jodit-ui-input')) {
    const name = field.querySelector('.jodit-ui-input__label')?.textContent;
    const input = field.querySelector('input');
    if (input && name) input.ariaLabel = name;
  }
}

export function bindForms(editor: NoteEditor, popups: HTMLElement, signal: AbortSignal): void {
  const { e, s, editor: text } = editor;
  showToolsByPointer(editor);
  letTapsThrough(text, popups);
  /** Whether a key has just pressed a tool. With the mouse or a finger, the text keeps the focus when a list opens. */
  let isByKeys = false;
  for (const type of ['keydown', 'pointerdown']) {
    const note = ({ target }: Event) => {
      isByKeys = type === 'keydown' && !text.contains(target as Node);
    };
    popups.addEventListener(type, note, { capture: true, signal });
  }
  /** Where the cursor was in the text. */
  let cursorBefore: Range | undefined;
  visualViewport?.addEventListener('resize', () => e.fire('resize'), { signal });
  e.on('afterOpenPopup', (popup: Popup) => {
    const { container } = popup;
    nameFields(container);
    keepPopupInSight(popup, () => {
      const table = selectedCells(editor)[0]?.closest('table')?.getBoundingClientRect();
      return table && new Rect(table.x, table.y, table.width, table.height);
    });
    cursorBefore = s.range.cloneRange();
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
    event.stopPropagation();
    // It only cancels the word of an input method.
    if (isComposing(event)) return;
    event.preventDefault();
    if (dialog) dialog.dispatchEvent(new Event('close_dialog'));
    else e.fire('closeAllPopups');
    if (cursorBefore) s.selectRange(cursorBefore);
  };
  popups.addEventListener('keydown', leave, { capture: true, signal });

  e.on('applyLink', (_: unknown, link: HTMLAnchorElement) => {
    link.href = completeLink(link.getAttribute('href') ?? '');
    // Jodit leaves the words selected, and the next letter would replace them.
    s.setCursorAfter(link);
  });
}
