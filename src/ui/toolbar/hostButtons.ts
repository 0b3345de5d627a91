/*
 * Connects optional buttons of a host's page to the backend or to the online help, with open
 * panels dealt with before the action runs.
 */
import { backend } from '../backend.ts';
import { onClick } from '../dom.ts';
import type { PageActions } from '../pageActions.ts';
import type { Panels } from '../panels/panels.ts';

/** Buttons that the editor's own page lacks, but a host's page may have. */
const BUTTONS: Readonly<Record<string, (page: PageActions) => void>> = {
  icon_cut: () => backend.cutSelected(),
  icon_copy: () => backend.copySelected(),
  icon_paste: () => backend.pasteSelected(),
  icon_delete: () => backend.deleteSelected(),
  // With 'noopener', the new page gets no `window.opener` through which to reach the editor.
  help_online: ({ settings }) => void window.open(settings.onlineHelpUrl, '_blank', 'noopener'),
};

export function bindHostButtons(page: PageActions, panels: Panels): void {
  for (const [id, act] of Object.entries(BUTTONS)) {
    onClick(id, () => {
      panels.submitOrClose();
      act(page);
    });
  }
}
