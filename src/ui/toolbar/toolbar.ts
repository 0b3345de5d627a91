import { PageMode } from '../../foundation/pageMode.ts';
import { isForReading } from '../../foundation/settings.ts';
import { EXPORTED, type FileFormat, IMPORTED } from '../../importExport/formatTable.ts';
import { backend } from '../backend.ts';
import { byId, find, make, onClick, show } from '../dom.ts';
import { fileChooser } from '../files/localFiles.ts';
import { chooseImport, importFile, openFile } from '../files/opening.ts';
import { exportMap } from '../files/saving.ts';
import { keysFor } from '../keys/hints.ts';
import { removeBriefMessage } from '../overlays/messages.ts';
import type { PageActions } from '../pageActions.ts';
import type { Panels } from '../panels/panels.ts';
import type { SelectionNotice } from '../selectionRecords.ts';
import { absentControls } from './absent.ts';
import { CONTROLS, type Control } from './controls.ts';

const rows = Object.entries<Control>(CONTROLS);

/** Shows or hides the controls that depend on the selection; removed ones are skipped. */
export function showForSelection(selection: SelectionNotice): void {
  for (const [id, { shows }] of rows) if (shows) show(id, shows(selection) === true);
}

/** Gives a control its name and icon, and tells of the keys that do the same. */
function setNameAndIcon(id: string, { name, icon, does, keysOf, key }: Control): void {
  const element = find(id);
  const button = element?.matches('button') ? element : element?.querySelector('button');
  if (!button) return;
  button.dataset.icon = icon ?? id;
  const command = keysOf ?? (typeof does === 'string' ? does : undefined);
  const keys = key ?? (command && keysFor(command));
  if (keys) button.dataset.keys = `(${keys})`;
  if (button.matches('.tool')) button.ariaLabel = name;
  else button.append(name, ...(keys ? [make('kbd', '', `(${keys})`)] : []));
}

function exportAs(type: string, page: PageActions): void {
  // It may tell what an earlier copy lacks.
  removeBriefMessage();
  if (type === 'map') void exportMap(page);
  else if (type === 'image') backend.webExport(type, '3840', '2160');
  else backend.webExport(type);
}

/** Fills the menus "Import" and "Export To". */
function listFormats(page: PageActions, panels: Panels): void {
  const addRow = (way: 'import' | 'export', { name, ending, id, icon }: FileFormat, act: () => void) => {
    const row = make('button', 'row', `${name} (${ending})`);
    row.type = 'button';
    row.id = way + id;
    row.dataset.icon = icon ?? 'exportFree';
    byId(`hamb_${way}s_panel`).append(row);
    onClick(row.id, () => {
      panels.closeAll();
      act();
    });
  };
  for (const format of IMPORTED) addRow('import', format, () => chooseImport(format.type, page));
  for (const format of EXPORTED) addRow('export', format, () => exportAs(format.type, page));
}

export function bindToolbar(page: PageActions, panels: Panels, returnFocusToMap: () => void): void {
  listFormats(page, panels);
  for (const [id, control] of rows) {
    setNameAndIcon(id, control);
    const { does, quits, closes, steers } = control;
    // A panel handles the others.
    if (!does) continue;
    onClick(id, () => {
      if (closes) panels.closeAll();
      else panels.submitOrClose();
      if (quits) backend.machinaQuit();
      if (typeof does === 'string') backend[does]();
      else does(page);
      if (steers && find(id)?.ariaPressed !== 'false') returnFocusToMap();
    });
  }
  bindFiles(page);
}

function bindFiles(page: PageActions): void {
  fileChooser('emOpenFile', (file) => void openFile(page, file));
  fileChooser('emImportFile', (file) => void importFile(page, file));
}

/** Takes away what this page never offers, and shows what does not depend on the selection. */
export function fitToolbar({ settings, device }: PageActions, hasNotes: boolean): void {
  const isDemoUser = backend.isDemoUser();
  for (const id of absentControls({ settings, device, isDemoUser, hasNotes })) find(id)?.remove();
  for (const id of ['icon_hamburger', 'icon_presentation', 'dots']) show(id, true);
  // A map that is opened for reading has a small toolbar of its own in this place.
  if (isForReading(settings)) {
    show('menu', false);
    byId('zoom_menu').classList.add('spare');
  }
  // Some pages of hosts have both these tools and the small toolbar on the map, which stands at the window's edge.
  if (settings.pageMode === PageMode.minimal) byId('controls').style.setProperty('--inset-left', '2.5rem');
}
