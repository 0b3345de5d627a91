import { fieldOfHost, TEXT } from './focus.ts';

/** Presses and turns of the wheel on the page's controls stay there: elsewhere they close panels and move the map. */
export function keepPresses(controls: HTMLElement, mapGetsKeys: () => void): void {
  for (const type of ['pointerdown', 'wheel'] as const) {
    controls.addEventListener(type, (event) => event.stopPropagation(), { passive: true });
  }
  // A host's text box hands its text in when it loses the keyboard, and the tool that is pressed may need the text.
  controls.addEventListener('pointerdown', () => {
    const field = fieldOfHost();
    field?.blur();
    if (field) mapGetsKeys();
  });
  // A click on a button leaves the keyboard where it is, mostly with the map. With the wheel, Linux would paste there.
  for (const type of ['mousedown', 'mouseup'] as const) {
    controls.addEventListener(type, (event) => {
      if (event.target instanceof Element && !event.target.closest(`${TEXT}, select, option, .note_text`)) {
        event.preventDefault();
      }
    });
  }
}
