/** What the states reach beyond themselves. */
import type { SurfacePoint } from '../../foundation/point.ts';
import type { Settings } from '../../foundation/settings.ts';
import type { AState } from './state.ts';

/** The commands of the map view; states change the map through nothing else. */
export interface IMindMapViewCommands {
  needsRender(): void;
  /** Positive steps enlarge; `at` stays in place. */
  zoomMap(steps: number, at: SurfacePoint): void;
}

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
  };
  /** Makes the state that every interaction returns to, for editing or for reading; it may act on `item`. */
  idle(item?: unknown): AState;
  /** While the guided tour runs, only what its gate lets through reaches the current state. */
  isTourOn(): boolean;
}
