import { backend } from '../backend.ts';
import { byId, make } from '../dom.ts';
import { rovingTabIndex } from '../keys/rovingTabIndex.ts';
import type { MapStyleEntry } from '../selectionRecords.ts';
import type { Panels, Prepare } from './panels.ts';

const ACTIVE = 'theme_img_holder_active';

/** The grid of map styles: built when it is first opened; the style of the open map is marked. */
export function buildThemePanel(panels: Panels): Prepare {
  const buttons = new Map<string, HTMLButtonElement>();
  const setTabStop = rovingTabIndex(byId('theme_panel_container'));

  const entry = ({ name, value, path }: MapStyleEntry, index: number): HTMLElement => {
    const picture = make('img', 'img_theme');
    picture.loading = 'lazy';
    picture.alt = name;
    picture.src = path;
    const label = make('span', 'theme_name', name);
    label.ariaHidden = 'true';
    const button = make('button', 'theme_img_holder', picture, label);
    button.role = 'radio';
    button.addEventListener('click', () => {
      if (backend.getMenuBG_States().mapStyleGuid === value) return;
      panels.back();
      // Last: whatever the page asked about the map after it would have to wait for the whole change.
      backend.changeMapStyle(String(index));
    });
    buttons.set(value, button);
    return button;
  };

  return () => {
    if (buttons.size === 0) byId('theme_panel_container').append(...backend.getMapStyles().map(entry));
    const { mapStyleGuid } = backend.getMenuBG_States();
    for (const [style, button] of buttons) {
      button.classList.toggle(ACTIVE, style === mapStyleGuid);
      button.ariaChecked = String(style === mapStyleGuid);
    }
    setTabStop(buttons.get(mapStyleGuid ?? '') ?? [...buttons.values()][0]);
    return true;
  };
}
