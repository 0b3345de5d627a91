import type { Device } from '../foundation/browser/device.ts';
import { outerWindow } from '../foundation/browser/outerWindow.ts';
import type { Settings } from '../foundation/settings.ts';
import { backend } from './backend.ts';
import type { ImportSettings, Ui } from './hooks.ts';
import type { CursorPlace } from './notes/writing/rangeAt.ts';
import { showAlert } from './overlays/alert.ts';
import { Progress } from './overlays/progress.ts';

/** What the page's parts share: settings, progress and warnings, saving, and leaving the page. */
export class PageActions {
  readonly progress = new Progress();
  /**
   * Replaced by the whole page object once that exists; hosts may override these members there. Progress that the page begins
   * may be ended by the core, so both use the same hooks.
   */
  ui: Pick<Ui, keyof ImportSettings | 'appnavigator' | 'onProgressStarting' | 'onProgressFinishing'>;
  /** Where to put the cursor in the note that opens next, if the user was writing in it before the page was reloaded. */
  cursorInNote: CursorPlace | undefined;
  /** Stops reading aloud; set by the speech panel. */
  stopReading = (): void => {};

  #mayLeave = false;
  #savingEnded: ((wasSaved: boolean) => void) | undefined;

  constructor(
    readonly settings: Settings,
    readonly device: Device,
  ) {
    const location = {
      landing: '/Account/CleanRedirectToLogin',
      userspace: '/UserSpace/Index',
      anon: settings.anonymousSite,
    };
    this.ui = {
      importFileType: 'opml',
      importFileReadAsText: true,
      appnavigator: { location },
      onProgressStarting: (kind) => this.progress.begin(kind),
      onProgressFinishing: () => this.progress.close(),
    };
    // Must be added before the core's own listener, which asks about unsaved changes.
    const skipLeaveWarning = (event: Event) => this.#mayLeave && event.stopImmediatePropagation();
    window.addEventListener('beforeunload', skipLeaveWarning, { capture: true });
    window.addEventListener('pageshow', () => {
      this.#mayLeave = false;
    });
  }

  warn(paragraphs: readonly string[]): void {
    showAlert('warning', paragraphs);
  }

  /** Tells why something that the user asked for is not done. */
  refuse(paragraphs: readonly string[]): void {
    showAlert('danger', paragraphs, true);
  }

  /** From now on the question that guards unsaved work is not asked. */
  allowLeaving(): void {
    this.#mayLeave = true;
  }

  /** Goes to one of the places in `appnavigator`, or to an address. */
  leave(target: string): void {
    this.allowLeaving();
    const places: Readonly<Record<string, string>> = this.ui.appnavigator.location;
    outerWindow().location.assign(places[target] ?? target);
  }

  /** Saves the map and stays on the page; resolves to whether it worked. */
  saveMap(): Promise<boolean> {
    return new Promise((resolve) => {
      this.#savingEnded = resolve;
      backend.webSaveMap('false');
    });
  }

  endSaving(wasSaved: boolean): void {
    this.#savingEnded?.(wasSaved);
    this.#savingEnded = undefined;
  }

  hasUnsavedChanges(): boolean {
    return !backend.stackIsOnZero();
  }
}
