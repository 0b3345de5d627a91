/** What the states reach beyond themselves. */
import type { Settings } from '../../foundation/settings.ts';
import type { IMindMapViewCommands } from '../../view2d/commands.ts';
import type { AState } from './state.ts';

/** Which of these keys are held now. */
export interface HeldKeys {
  readonly shift: boolean;
  readonly ctrl: boolean;
  readonly super: boolean;
  readonly space: boolean;
}

export interface MachinaParts {
  mapVC: IMindMapViewCommands;
  keys: HeldKeys;
  /** The machine keeps `actionDown` and `actionWasFinger` in it. */
  settings: Settings;
  page: {
    /** A press on the map: the page closes its panels. */
    touchDown(wasFinger: boolean): void;
    /** Enter, for the page's own field that waits for it. */
    kbEnter(): void;
    /** Opens the notes of what is selected. */
    triggerStartNotes(): void;
    /** Where new topics are named at once, opens text input on the one that is selected now. */
    maybeOpenKeyboardWhenUserCreatedTopic(): void;
  };
  /** Searches the web for the selected topic. */
  webCloud: {
    /** 1 to 3: how much to bring. */
    explore(detail: number): void;
    lookup(): void;
  };
  /** Makes the state that every interaction returns to, for editing or for reading; it may act on `item`. */
  idle(item?: unknown): AState;
  /** While the guided tour runs, only what its gate lets through reaches the current state. */
  isTourOn(): boolean;
}
