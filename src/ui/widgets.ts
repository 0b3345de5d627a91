/** Creates the page's panels, text box and toolbar, and connects them with each other. */

import { isForReading } from '../foundation/settings.ts';
import { setSpriteSources } from './appearance.ts';
import { backend } from './backend.ts';
import { ColorPickers } from './colors/pickers.ts';
import { byId, find } from './dom.ts';
import { saveAndStay } from './files/saving.ts';
import type { Ui } from './hooks.ts';
import { keyList } from './keys/hints.ts';
import { routeKeys } from './keys/keyboard.ts';
import { keepPressesFromMap } from './keys/pointer.ts';
import { bindSecondClicks } from './keys/secondClicks.ts';
import { showTips } from './keys/tip.ts';
import { letLayersKeepKeys } from './overlays/modalLayer.ts';
import type { PageActions } from './pageActions.ts';
import { PanelLoader } from './panels/panelLoader.ts';
import { Panels } from './panels/panels.ts';
import { drawIcons } from './pictures/pageIcons.ts';
import { stopSlides } from './presenting/slidesBar.ts';
import { stepOut } from './presenting/stepOut.ts';
import type { SelectionNotice } from './selectionRecords.ts';
import { TextBox } from './textBox/textBox.ts';
import { bindCollaborators } from './toolbar/collaborators.ts';
import { bindHostButtons } from './toolbar/hostButtons.ts';
import { bindToolbar, showForSelection } from './toolbar/toolbar.ts';

export interface Widgets {
  readonly panels: Panels;
  readonly panelLoader: PanelLoader;
  readonly colors: ColorPickers;
  readonly textBox: TextBox;
}

export function buildWidgets(page: PageActions, ui: Ui, returnFocusToMap: () => void): Widgets {
  letLayersKeepKeys();
  setSpriteSources();
  const panels = new Panels({ panelClosing: () => colors.close(), returnFocusToMap });
  const colors = new ColorPickers({
    closeLists: () => panels.closeList(),
    closePanels: () => panels.closeAll(),
    fontChanged: () => panels.refresh(),
    whenLoaded: (open) => void panelLoader.whenLoaded(open),
  });
  const panelLoader = new PanelLoader(page, panels, { colors, returnFocusToMap });
  panels.connect({ ...panelLoader.prepare, icon_submenu_topic: () => backend.hasSelectedTopic() });
  const textBox = new TextBox(panels, page, (text) => ui.ReSearch.onIdeaChanged(text));
  textBox.init();
  panels.whenOpened('transform_panel', stopSlides);
  byId('keys_panel').append(keyList());
  bindToolbar(page, panels, returnFocusToMap);
  bindHostButtons(page, panels);
  bindCollaborators();

  const controls = byId('controls');
  drawIcons(controls);
  keepPressesFromMap(controls, returnFocusToMap);
  bindSecondClicks(controls);
  showTips(controls);
  routeKeys({
    controls,
    openPanel: () => colors.openPanel ?? panels.innermost,
    closePanel: () => (colors.openPanel ? colors.close() : panels.back()),
    returnFocusToMap,
    leaveAndWrite() {
      // Readers can't write on the map, so their panel stays open.
      if (isForReading(page.settings)) return;
      colors.close();
      panels.closeAll();
    },
    // In the text box, Escape discards the text instead.
    stepOut: () => !panels.isOpen('userInputHolder') && stepOut(),
    save() {
      // A save to the service takes what is being typed, and the text box stays open.
      const { standsAlone, web } = page.settings;
      if (standsAlone || !web || backend.isAnonymousUser()) panels.submitOrClose();
      saveAndStay(page);
    },
  });

  // A host may have put a text box of its own there.
  ui.inputMenuWorker?.init();
  ui.inputMenuWorker ??= textBox;
  ui.ReSearch.init();
  document.body.classList.toggle('mobile', page.device.isMobile);
  for (const surface of ['myCanvas', 'myCanvasQT', 'myCanvas3D']) {
    find(surface)?.addEventListener('contextmenu', (event) => event.preventDefault());
  }
  return { panels, panelLoader, colors, textBox };
}

/** Fits the toolbar to the selection, and sets the colour pickers to its colours. */
export function showSelection({ colors }: Widgets, selection: SelectionNotice): void {
  const { hasTopics, hasBoundaries, hasItems, fill = '', color = '' } = selection;
  if (hasTopics || hasBoundaries) {
    colors.setColor('colorPickerTopicBoundaryFillColor', fill);
    colors.setColor(hasTopics ? 'colorPickerTopicFillColor' : 'colorPickerBoundaryFillColor', fill);
  } else if (!hasItems) colors.setColor('colorPickerBackgroundFillColor', color);
  showForSelection(selection);
}
