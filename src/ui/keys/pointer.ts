import { fieldOfHost, TEXT } from './focus.ts';

/** Keeps presses and wheel events on the page's controls from the map, where they would close panels and zoom. */
export function keepPressesFromMap(controls: HTMLElement, returnFocusToMap: () => void): void {
  for (const type of ['pointerdown', 'wheel'] as const) {
    controls.addEventListener(type, (event) => event.stopPropagation(), { passive: true });
  }
  // A host's text box hands its text in when it loses the keyboard, and the tool that is pressed may need the text.
  controls.addEventListener('pointerdown', () => {
    const field = fieldOfHost();
    field?.blur();
    if (field) returnFocusToMap();
  });
  // A click on a button leaves the focus where it is, mostly on the map. A middle click would also paste there on Linux.
  for (const type of ['mousedown', 'mouseup'] as const) {
    controls.addEventListener(type, (event) => {
      if (event.target instanceof Element && !event.target.closest(`${TEXT}, select, option, .note_text`)) {
        event.preventDefault();
      }
    });
  }
}
