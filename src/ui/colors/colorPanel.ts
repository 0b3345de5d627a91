import { isComposing } from '../../foundation/browser/composing.ts';
import { make } from '../dom.ts';
import { rovingTabIndex } from '../keys/rovingTabIndex.ts';
import type { colorArea } from './colorArea.ts';
import { PALETTE } from './colorPalette.ts';
import { readColor } from './colorText.ts';
import { colorWords } from './colorWords.ts';
import { recentColors } from './recent.ts';

/** In a window no wider than this (pixels) there is room for one row of the palette only: for its purest colours. */
const PALETTE_NEEDS = 704;
const PUREST = PALETTE.slice(1, 2);

const NO_AREA = 'More colors could not be loaded. One can still be typed.';

/** Creates the panel in which a colour is picked. A new one is made each time that it opens. */
export function colorPanel(
  color: string,
  withOpacity: boolean,
  choose: (color: string) => void,
): HTMLElement {
  const panel = make('div', 'color-panel');
  panel.role = 'dialog';
  panel.ariaLabel = 'Color';

  // Without the opacity control a colour keeps the opacity that it had.
  const opacity = withOpacity ? 'ff' : color.slice(6);
  const swatch = (digits: string): HTMLElement => {
    const button = make('button', 'color-swatch');
    button.style.setProperty('--color', `#${digits}`);
    // With the digits, since several colours have the same name.
    button.ariaLabel = `${colorWords(digits)}, #${digits.endsWith('ff') ? digits.slice(0, 6) : digits}`;
    button.ariaPressed = String(digits === color);
    button.addEventListener('click', () => choose(withOpacity ? digits : digits.slice(0, 6) + opacity));
    return button;
  };

  const recent = recentColors();
  if (recent.length > 0)
    panel.append(make('h3', '', 'Recent'), make('div', 'color-recent', ...recent.map(swatch)));
  const palette = make('div', 'color-palette');
  for (const row of innerWidth > PALETTE_NEEDS ? PALETTE : PUREST) {
    const swatches = row.map((digits) => swatch(`${digits}ff`));
    swatches[0]?.classList.add('first');
    palette.append(...swatches);
  }
  const swatches = [...palette.querySelectorAll('button')];
  rovingTabIndex(palette)(swatches.find(({ ariaPressed }) => ariaPressed === 'true') ?? swatches[0]);
  panel.append(palette);
  panel.append(...freeChoice(color, withOpacity, choose));
  return panel;
}

/** Elements to choose any colour, in an area or as text; the button or Enter confirms it. The area loads with the first panel. */
function freeChoice(color: string, withOpacity: boolean, choose: (color: string) => void): HTMLElement[] {
  let current = color;
  const place = make('div', withOpacity ? 'color-area with-opacity' : 'color-area');
  let area: ReturnType<typeof colorArea> | undefined;
  const shown = (digits: string) => `#${withOpacity ? digits : digits.slice(0, 6)}`;
  const text = make('input', 'field');
  text.ariaLabel = 'Hex';
  text.spellcheck = false;
  const now = make('span', 'swatch checkered');
  const before = make('span', 'swatch checkered');
  before.style.setProperty('--color', `#${color}`);

  const take = (digits: string) => {
    current = withOpacity ? digits : digits.slice(0, 6) + color.slice(6);
    now.style.setProperty('--color', `#${current}`);
    text.ariaInvalid = 'false';
  };
  take(color);
  text.value = shown(color);
  const showArea = (loaded: ReturnType<typeof colorArea>) => {
    area = loaded;
    area.color = shown(current);
    area.addEventListener('color-changed', (event) => {
      take(readColor(event.detail.value) ?? current);
      text.value = shown(current);
    });
    place.append(area);
  };
  import('./colorArea.ts').then(
    (module) => showArea(module.colorArea(withOpacity)),
    () => place.append(make('p', 'problem', NO_AREA)),
  );
  text.addEventListener('input', () => {
    const typed = readColor(text.value);
    if (typed) {
      take(typed);
      if (area) area.color = shown(current);
    }
    text.ariaInvalid = String(!typed);
  });

  const choice = () => {
    if (text.ariaInvalid !== 'true') choose(current);
  };
  text.addEventListener('keydown', (event) => {
    if (event.key === 'Enter' && !isComposing(event)) choice();
  });
  const done = make('button', 'button main', 'Choose');
  done.addEventListener('click', choice);
  return [place, make('div', 'color-entry', make('span', 'color-pair', before, now), text, done)];
}
