import { backend } from '../backend.ts';
import { byId, find, onClick, show } from '../dom.ts';
import { fileChooser } from '../files/localFiles.ts';
import { importFile, openFile } from '../files/opening.ts';
import { saveMap } from '../files/saving.ts';
import type { Page } from '../page.ts';
import type { Panels } from '../panels/panels.ts';
import type { SelectionNotice } from '../states.ts';
import { closeMap, saveAndClose } from './closing.ts';
import { COMMANDS } from './commands.ts';
import { isVisible, RULES } from './visibility.ts';

/** Formats of the menu's import and export lists, with the numbers that the core expects. */
const IMPORTS = { importTxt: 'txt', importOPML: 'opml', importFree: 'free', importMind: 'mind' };
const EXPORTS: Readonly<Record<string, readonly [type: string, width?: string, height?: string]>> = {
  exportHtml: ['html_minimal'],
  exportFree: ['free'],
  exportOPML: ['opml'],
  exportImage: ['image', '3840', '2160'],
  exportTxt: ['txt'],
};

export function showForSelection(selection: SelectionNotice): void {
  for (const id of Object.keys(RULES)) show(id, isVisible(id, selection));
}

export function bindToolbar(page: Page, panels: Panels): void {
  for (const [id, { run, quits, closes }] of Object.entries(COMMANDS)) {
    onClick(id, () => {
      if (closes === true || (closes && page.device.isMobile)) panels.closeAll();
      else panels.handIn();
      if (quits) backend.machinaQuit();
      run();
    });
  }
  for (const [id, format] of Object.entries(EXPORTS)) {
    onClick(id, () => {
      backend.webExport(...format);
      panels.closeList();
    });
  }
  onClick('close', () => {
    panels.closeAll();
    closeMap(page);
  });
  onClick('hamb_save_and_back', () => {
    panels.closeAll();
    saveAndClose(page);
  });
  onClick('filesave_button', () => {
    saveMap((byId('filesave_text') as HTMLInputElement).value);
    panels.closeAll();
  });
  bindFiles(page, panels);
}

function bindFiles(page: Page, panels: Panels): void {
  const opening = fileChooser('emOpenFile', (file) => void openFile(page, file));
  const importing = fileChooser('emImportFile', (file) => void importFile(page, file));
  onClick('hamb_open', () => {
    panels.closeAll();
    opening.click();
  });
  for (const [id, type] of Object.entries(IMPORTS)) {
    onClick(id, () => {
      panels.closeAll();
      page.importing = { type, asText: true };
      importing.click();
    });
  }
}

/** Takes away what this page never offers, and shows what does not depend on the selection. */
export function fitToolbar(absent: readonly string[]): void {
  for (const id of absent) find(id)?.remove();
  for (const id of ['icon_hamburger', 'icon_presentation', 'dots']) show(id, true);
}
