/**
 * Divides the keys between the page's controls and the map: a control that has the focus gets the keys that it uses, all others
 * go on to the map. The map acts on a released key only when it saw it pressed, so Enter on a button never makes a topic.
 */
import { isComposing } from '../../foundation/browser/composing.ts';
import { MAP_INPUTS } from '../../foundation/browser/mapInputs.ts';
import { keyName, keyOf } from '../../interaction/input/keyNames.ts';
import { type PageCommand, pageCommandOf, shortcutOf } from '../../interaction/keyTable.ts';
import { find } from '../dom.ts';
import { openedLayer } from '../overlays/modalLayer.ts';
import { isArrow, isForBrowser } from './arrows.ts';
import { keepUndoInField } from './fieldUndo.ts';
import { enter, followArrow, isSeen, stayInPanel, TEXT } from './focus.ts';
import { keepFocusOfWindow, recoverLostFocus } from './lostFocus.ts';

/** Keys that every control uses, and keys that only buttons use. */
const MOVING = new Set(['Tab', 'Escape', 'Home', 'End', 'PageUp', 'PageDown']);
const PRESSING = new Set(['Enter', ' ']);

function isOwn({ key, target }: KeyboardEvent): boolean {
  if (!(target instanceof Element)) return false;
  if (target.closest(`${TEXT}, select, dialog`)) return true;
  return isArrow(key) || MOVING.has(key) || (PRESSING.has(key) && target.matches('button, [tabindex="0"]'));
}

let isMapAlone = false;

/** During the guided tour, all keys go to the map, except for those typed in the text box. */
export function keepKeysFromPage(isKept: boolean): void {
  const focused = document.activeElement;
  if (isKept && !isMapAlone && focused instanceof HTMLElement && !focused.matches(MAP_INPUTS)) focused.blur();
  isMapAlone = isKept;
}

interface KeyboardSettings {
  readonly controls: HTMLElement;
  /** The panel that was opened last and is still open. */
  openPanel(): HTMLElement | null;
  closePanel(): void;
  returnFocusToMap(): void;
  /** Closes all panels, so that the map takes a letter. */
  leaveAndWrite(): void;
  /** Goes one step out of a presentation; returns whether there was one. */
  stepOut(): boolean;
  /** Saves the map, together with what is being written. */
  save(): void;
}

export function routeKeys({
  controls,
  openPanel,
  closePanel,
  returnFocusToMap,
  leaveAndWrite,
  stepOut,
  save,
}: KeyboardSettings): void {
  const isHere = ({ target }: Event): boolean =>
    target instanceof Element && controls.contains(target) && !target.matches(MAP_INPUTS);

  answerPageKeys({ save });
  keepUndoInField();

  controls.addEventListener('keydown', (event) => {
    if (!isHere(event) || !isOwn(event)) return;
    event.stopPropagation();
    // Keys that an input method uses, such as Escape to cancel a word, must not close the panel.
    if (event.defaultPrevented || isComposing(event)) return;
    if (isArrow(event.key)) followArrow(event);
    if (keyOf(event) === 'Tab') stayInPanel(event);
    // Dialogs handle Escape themselves, and the panel below them stays open.
    if (event.key !== 'Escape' || (event.target as Element).closest('dialog')) return;
    // Closing the panel may show a message, which the browser would close with the same press.
    event.preventDefault();
    if (openPanel()) closePanel();
    else returnFocusToMap();
  });

  // While the map has the keyboard and a panel is open, these keys lead into the panel, or close it.
  window.addEventListener(
    'keydown',
    (event) => {
      const panel = isMapAlone ? null : openPanel();
      const key = keyOf(event);
      const isForPanel = isArrow(key) ? !isForBrowser(event) : key === 'Tab' || key === 'Escape';
      if (!panel || isHere(event) || !isForPanel) return;
      // While the speech panel is open, arrow keys still select what to read on the map.
      if (isArrow(key) && panel.id === 'speech_panel') return;
      event.preventDefault();
      event.stopImmediatePropagation();
      if (key === 'Escape') closePanel();
      else enter(panel);
    },
    true,
  );

  // Escape also leaves a presentation, whatever has the focus.
  window.addEventListener(
    'keydown',
    (event) => {
      if (event.key !== 'Escape' || isMapAlone || openedLayer() || openPanel() || !stepOut()) return;
      event.preventDefault();
      event.stopImmediatePropagation();
    },
    true,
  );

  answerBesidePanels(openPanel, isHere, leaveAndWrite);
  recoverLostFocus(controls, returnFocusToMap);
  keepFocusOfWindow();
  goRound(controls, openPanel, returnFocusToMap);
  stayOnMap(isHere);
}

/** Some systems report AltGr as Ctrl. */
export const heldIn = (event: KeyboardEvent) => ({
  ctrl: event.ctrlKey && !event.getModifierState('AltGraph'),
  shift: event.shiftKey,
  super: event.metaKey,
  space: false,
});

/** Handles the shortcuts of the page itself. The browser would answer them in its own way, and save the web page. */
function answerPageKeys(answers: Readonly<Record<PageCommand, () => void>>): void {
  window.addEventListener(
    'keydown',
    (event) => {
      const key = keyName(event);
      const command = key && pageCommandOf(key, heldIn(event));
      if (!command) return;
      event.preventDefault();
      event.stopImmediatePropagation();
      // After a save, an input method would write the word that it is composing a second time.
      if (!event.repeat && !event.isComposing && !openedLayer() && !isMapAlone) answers[command]();
    },
    true,
  );
}

/** Text fields of panels. `.note_text` is a note whose editor may still be loading. */
const PAPER = '.panel :is(input.field, [contenteditable=true], .note_text)';
/** Without those of the search in a note, which has an undo of its own. */
const FIELD = 'input.field:not([role=search] *)';

/**
 * Handles undo, redo and typed letters while a panel is open, since some panels keep all keys from the map. A letter goes to the
 * panel's text field; if there is none, the panel closes and the letter begins a text on the map.
 */
function answerBesidePanels(
  openPanel: () => HTMLElement | null,
  isHere: (event: Event) => boolean,
  leaveAndWrite: () => void,
): void {
  const findFieldForLetter = (panel: HTMLElement): void => {
    const paper = [...panel.querySelectorAll<HTMLElement>(PAPER)].filter(isSeen).at(-1);
    if (paper) paper.focus();
    else leaveAndWrite();
  };
  /** The field in which something was typed, until another control gets the focus. A look at another window changes nothing. */
  let typedIn: EventTarget | null = null;
  const follow = ({ type, target }: Event) => {
    if (type === 'input') typedIn = target;
    else if (target !== typedIn) typedIn = null;
  };
  for (const type of ['focusin', 'input']) window.addEventListener(type, follow, true);
  window.addEventListener(
    'keydown',
    (event) => {
      const panel = openPanel();
      if (isMapAlone || !panel || openedLayer()) return;
      const control = isHere(event) ? (event.target as Element) : null;
      const text = control?.closest(`:is(${TEXT}):not([type=range])`);
      // A text has an undo of its own, but a field only for what was typed since it got the focus.
      if (text && (text === typedIn || !text.matches(FIELD))) return;
      const key = keyName(event);
      const command = key && shortcutOf(key, heldIn(event))?.does;
      if (command === 'write' && !text && !control?.matches('select')) findFieldForLetter(panel);
      if (command !== 'undo' && command !== 'redo') return;
      event.preventDefault();
      event.stopImmediatePropagation();
      find(command)?.click();
    },
    true,
  );
  // Dictated words and chosen emoji come without a key.
  window.addEventListener(
    'beforeinput',
    (event) => {
      const panel = openPanel();
      if (panel && !isMapAlone && event.data?.trim() && !isHere(event)) findFieldForLetter(panel);
    },
    true,
  );
}

/** F6 goes round the map, the open panel and the toolbars. */
function goRound(
  controls: HTMLElement,
  openPanel: () => HTMLElement | null,
  returnFocusToMap: () => void,
): void {
  window.addEventListener('keydown', (event) => {
    if (isMapAlone || event.key !== 'F6' || event.ctrlKey || event.altKey || event.metaKey) return;
    event.preventDefault();
    const panel = openPanel();
    // Toolbars inside the panel are no stops of their own.
    const isStop = (bar: Element) => isSeen(bar) && !panel?.contains(bar);
    const bars = [...controls.querySelectorAll<HTMLElement>('[role=toolbar]')].filter(isStop);
    const stops = panel ? [panel, ...bars] : bars;
    const at = stops.findIndex((stop) => stop.contains(document.activeElement));
    const next = event.shiftKey && at < 0 ? stops.at(-1) : stops[at + (event.shiftKey ? -1 : 1)];
    if (next) enter(next);
    else returnFocusToMap();
  });
}

/** Tab adds a topic on the map, and must not move the focus away from it. */
function stayOnMap(isHere: (event: Event) => boolean): void {
  const stay = (event: Event) => event.preventDefault();
  document.addEventListener('keydown', (event) => {
    // Added only now, so that it runs after the map's own listener, which ignores keys that were prevented.
    if (keyOf(event) === 'Tab' && !isHere(event)) window.addEventListener('keydown', stay, { once: true });
  });
}
