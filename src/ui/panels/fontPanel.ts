import { FONT_FORMAT_NAMES, FONT_FORMATS, type FontFormatName } from '../../model/properties/fontFormats.ts';
import { backend } from '../backend.ts';
import { FONT_NAMES, FONT_SIZES } from '../choices/panelChoices.ts';
import { areSeveralSelected } from '../choices/severalSelected.ts';
import type { ColorPickers } from '../colors/pickers.ts';
import { byId, make, onClick } from '../dom.ts';
import type { FontState } from '../selectionRecords.ts';
import type { Panels, Prepare } from './panels.ts';

const press = (button: HTMLElement, state: string) => {
  button.ariaPressed = String(state === 'true');
};

/** Enables "Clear formatting" only while some text is formatted. The core knows each change as soon as it was sent. */
function refreshClearing(): void {
  const { clearTextFormatingEnabled: isFormatted } = backend.getMenuFont_States();
  byId('font_overlay_clear_formating').hidden = isFormatted;
  (byId('font_clear_formatting') as HTMLButtonElement).disabled = !isFormatted;
}

function fillList(
  id: string,
  entries: readonly (string | number)[],
  send: (value: string) => void,
): HTMLSelectElement {
  const list = byId(id) as HTMLSelectElement;
  list.append(
    ...entries.map((entry) => {
      const option = make('option', '', String(entry));
      if (typeof entry === 'string') option.style.fontFamily = `"${entry}"`;
      return option;
    }),
  );
  list.addEventListener('change', () => {
    send(list.value);
    refreshClearing();
  });
  // With several items selected, the shown value may be chosen for all of them. Browsers fire no `change` for an option that is
  // already selected, so a hidden copy of it is selected instead.
  list.addEventListener('pointerdown', () => {
    if (areSeveralSelected()) showValue(list, list.selectedOptions[0]?.text ?? '', false);
  });
  return list;
}

/** Keys that work in a closed list. */
const CHOOSING = /^(Arrow.+|Page.+|Home|End|Tab|Enter|Escape| )$/;

/**
 * Returns the keyboard to the map after a list was opened by mouse: Ctrl+Z then undoes the choice, and letters choose no other
 * entry. Browsers fire no event when a list closes without a choice, but an open list lets no key through: the first one that
 * arrives here shows that it has closed.
 */
function returnKeys(list: HTMLSelectElement, returnFocusToMap: () => void): void {
  let isByMouse = false;
  const giveBack = () => {
    isByMouse = false;
    list.blur();
    returnFocusToMap();
  };
  list.addEventListener('pointerdown', () => {
    isByMouse = true;
  });
  list.addEventListener('keydown', (event) => {
    if (CHOOSING.test(event.key)) isByMouse = false;
    if (!isByMouse) return;
    giveBack();
    // Sends the key on to the map, which may open its text box; the browser then types the letter there.
    document.activeElement?.dispatchEvent(new KeyboardEvent(event.type, event));
  });
  list.addEventListener('change', () => {
    if (isByMouse) giveBack();
  });
}

function toggle(id: string, send: (value: string) => void): HTMLElement {
  const button = byId(id);
  button.addEventListener('click', () => {
    press(button, String(button.ariaPressed !== 'true'));
    send(String(button.ariaPressed));
    refreshClearing();
  });
  return button;
}

/**
 * Shows a value that the list lacks as a hidden option, which can't be chosen; with `isChoice` false, any value. The option is
 * disabled, too, since WebKit lists hidden ones.
 */
const showValue = (list: HTMLSelectElement, value: string, isChoice = true) => {
  list.querySelector('option[hidden]')?.remove();
  list.value = value;
  const [known] = list.selectedOptions;
  if (known && isChoice) return;
  const other = make('option', '', value);
  Object.assign(other, { value: '', hidden: true, disabled: true, selected: true });
  // Arrow keys go on from there: a size stands before the next larger one, a font name before all others.
  const next = [...list.options].find((option) => !(Number(option.value) <= Number(value)));
  list.insertBefore(other, known ?? next ?? null);
};

/** Formats with a list of values. All others are on or off. */
const CHOICES: { readonly [F in FontFormatName]?: readonly (string | number)[] } = {
  name: FONT_NAMES,
  size: FONT_SIZES,
};

export function buildFontPanel(panels: Panels, colors: ColorPickers, returnFocusToMap: () => void): Prepare {
  const shows = FONT_FORMAT_NAMES.map((format): ((font: FontState) => void) => {
    const { control, entryPoint } = FONT_FORMATS[format];
    const send = (value: string) => backend[entryPoint](value);
    const choices = CHOICES[format];
    if (!choices) {
      const button = toggle(control, send);
      return (font) => press(button, font[format]);
    }
    const list = fillList(control, choices, send);
    returnKeys(list, returnFocusToMap);
    return (font) => showValue(list, font[format]);
  });
  onClick('font_clear_formatting', () => {
    backend.clearTextFormating();
    panels.back();
  });

  return () => {
    if (!backend.hasSelectedTopic() && !backend.hasSelectedRelationship()) return false;
    const font = backend.getMenuFont_States();
    colors.setColor('colorPickerFontColor', font.color);
    for (const show of shows) show(font);
    refreshClearing();
    return true;
  };
}
