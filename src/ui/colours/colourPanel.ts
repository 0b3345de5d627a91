import { isComposing } from '../../foundation/browser/composing.ts';
import { make } from '../dom.ts';
import { rovingTabIndex } from '../keys/rovingTabIndex.ts';
import type { colourArea } from './colourArea.ts';
import { PALETTE } from './colourPalette.ts';
import { readColour } from './colourText.ts';
import { colourWords } from './colourWords.ts';
import { recentColours } from './recent.ts';

/** In a window no wider than this (pixels) there is room for one row of the palette only: for its purest colours. */
const PALETTE_NEEDS = 704;
const PUREST = PALETTE.slice(1, 2);

const NO_AREA = 'More colours could not be loaded. One can still be typed.';

/** Creates the panel in which a colour is picked. A new one is made each time that it opens. */
export function colourPanel(
  colour: string,
  withOpacity: boolean,
  choose: (colour: string) => void,
): HTMLElement {
  const panel = make('div', 'colour-panel');
  panel.role = 'dialog';
  panel.ariaLabel = 'Color';

  // Without the opacity control a colour keeps the opacity that it had.
  const opacity = withOpacity ? 'ff' : colour.slice(6);
  const swatch = (digits: string): HTMLElement => {
    const button = make('button', 'colour-swatch');
    button.style.setProperty('--colour', `#${digits}`);
    // With the digits, since several colours have the same name.
    button.ariaLabel = `${colourWords(digits)}, #${digits.endsWith('ff') ? digits.slice(0, 6) : digits}`;
    button.ariaPressed = String(digits === colour);
    button.addEventListener('click', () => choose(withOpacity ? digits : digits.slice(0, 6) + opacity));
    return button;
  };

  const recent = recentColours();
  if (recent.length > 0)
    panel.append(make('h3', '', 'Recent'), make('div', 'colour-recent', ...recent.map(swatch)));
  const palette = make('div', 'colour-palette');
  for (const row of innerWidth > PALETTE_NEEDS ? PALETTE : PUREST) {
    const swatches = row.map((digits) => swatch(`${digits}ff`));
    swatches[0]?.classList.add('first');
    palette.append(...swatches);
  }
  const swatches = [...palette.querySelectorAll('button')];
  rovingTabIndex(palette)(swatches.find(({ ariaPressed }) => ariaPressed === 'true') ?? swatches[0]);
  panel.append(palette);
  panel.append(...freeChoice(colour, withOpacity, choose));
  return panel;
}

/** Elements to choose any colour, in an area or as text; the button or Enter confirms it. The area loads with the first panel. */
function freeChoice(colour: string, withOpacity: boolean, choose: (colour: string) => void): HTMLElement[] {
  let current = colour;
  const place = make('div', withOpacity ? 'colour-area with-opacity' : 'colour-area');
  let area: ReturnType<typeof colourArea> | undefined;
  const shown = (digits: string) => `#${withOpacity ? digits : digits.slice(0, 6)}`;
  const text = make('input', 'field');
  text.ariaLabel = 'Hex';
  text.spellcheck = false;
  const now = make('span', 'swatch checkered');
  const before = make('span', 'swatch checkered');
  before.style.setProperty('--colour', `#${colour}`);

  const take = (digits: string) => {
    current = withOpacity ? digits : digits.slice(0, 6) + colour.slice(6);
    now.style.setProperty('--colour', `#${current}`);
    text.ariaInvalid = 'false';
  };
  take(colour);
  text.value = shown(colour);
  const showArea = (loaded: ReturnType<typeof colourArea>) => {
    area = loaded;
    area.color = shown(current);
    area.addEventListener('color-changed', (event) => {
      take(readColour(event.detail.value) ?? current);
      text.value = shown(current);
    });
    place.append(area);
  };
  import('./colourArea.ts').then(
    (module) => showArea(module.colourArea(withOpacity)),
    () => place.append(make('p', 'problem', NO_AREA)),
  );
  text.addEventListener('input', () => {
    const typed = readColour(text.value);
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
  return [place, make('div', 'colour-entry', make('span', 'colour-pair', before, now), text, done)];
}
