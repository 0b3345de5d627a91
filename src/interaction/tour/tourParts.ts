/** What the guided tour uses of the rest of the program, above all the page. Places are in page pixels. */
import type { PagePoint } from '../../foundation/geometry/point.ts';
import type { Rect } from '../../foundation/geometry/rect.ts';
import type { TourVeil } from '../../view2d/tour/tourVeil.ts';
import type { StateMachine } from '../machine/stateMachine.ts';
import type { TourStep } from './step.ts';

export interface TourUi {
  getStates(): readonly TourStep[];
  /** The place of the first element that matches the selector; null while it isn't shown. */
  placeOf(selector: string): Rect | null;
  /** Scrolls the element into view. */
  bringIntoSight(selector: string): void;
  /** Sends an event to the matching elements. Returns false if there are none. */
  dispatchEvent(selector: string, type: string, at: PagePoint): boolean;
  closePanels(): void;
  /** Lifts the page's text box above the veil. */
  userInputOnTop(up: boolean): void;
  /** Tells screen readers what the balloon says; null when the tour is over. */
  tell(text: string | null): void;
  /** Asks whether the tour shall not be offered again. */
  askWhetherToEnd(): Promise<boolean>;
  /** Calls `work` in every frame until the returned function is called. */
  onFrames(work: () => void): () => void;
}

/** What is remembered in the browser from one map to the next. */
export interface TourMemory {
  asksForTour(): boolean;
  rememberEnd(): void;
}

export interface TourParts {
  readonly machine: StateMachine;
  readonly veil: TourVeil;
  readonly ui: TourUi;
  readonly memory: TourMemory;
  /** Hands the veil to the view, which keeps it as large as the window. */
  prepareQuickTour(): void;
}
