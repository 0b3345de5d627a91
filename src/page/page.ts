import type { Device } from '../foundation/device.ts';
import type { Settings } from '../foundation/settings.ts';
import { wholeWindow } from '../foundation/wholeWindow.ts';
import { backend } from './backend.ts';
import type { FrontEnd, ImportSettings } from './hooks.ts';
import type { CursorPlace } from './notes/writing/rangeAt.ts';
import { showAlert } from './overlays/alert.ts';
import { Progress } from './overlays/progress.ts';

/** What the flows of the page share. */
export class Page {
  readonly progress = new Progress();
  /**
   * Later the page object itself, where hosts may put their own of these. What the page begins the core may end, so both go by
   * the same hooks.
   */
  frontEnd: Pick<
    FrontEnd,
    keyof ImportSettings | 'appnavigator' | 'onProgressStarting' | 'onProgressFinishing'
  >;
  /** Somebody was writing there in the note that opens next. */
  cursorInNote: CursorPlace | undefined;
  /** Whatever is being read aloud. */
  stopReading = (): void => {};

  private mayLeave = false;
  private savingEnded: ((wasSaved: boolean) => void) | undefined;

  constructor(
    readonly settings: Settings,
    readonly device: Device,
  ) {
    const location = {
      landing: '/Account/CleanRedirectToLogin',
      userspace: '/UserSpace/Index',
      anon: settings.anonymousSite,
    };
    this.frontEnd = {
      importFileType: 'opml',
      importFileReadAsText: true,
      appnavigator: { location },
      onProgressStarting: (kind) => this.progress.begin(kind),
      onProgressFinishing: () => this.progress.close(),
    };
    // The core guards unsaved work by a listener that comes later than this one.
    const letGo = (event: Event) => this.mayLeave && event.stopImmediatePropagation();
    window.addEventListener('beforeunload', letGo, { capture: true });
    window.addEventListener('pageshow', () => {
      this.mayLeave = false;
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
  letGo(): void {
    this.mayLeave = true;
  }

  /** Leaves for one of the known places, or an address. */
  leave(target: string): void {
    this.letGo();
    const places: Readonly<Record<string, string>> = this.frontEnd.appnavigator.location;
    wholeWindow().location.assign(places[target] ?? target);
  }

  /** Saves the map and stays; answers whether it worked. */
  saveMap(): Promise<boolean> {
    return new Promise((resolve) => {
      this.savingEnded = resolve;
      backend.webSaveMap('false');
    });
  }

  endSaving(wasSaved: boolean): void {
    this.savingEnded?.(wasSaved);
    this.savingEnded = undefined;
  }

  hasUnsavedChanges(): boolean {
    return !backend.stackIsOnZero();
  }
}
