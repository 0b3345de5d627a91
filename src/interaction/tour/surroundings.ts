/** What the guided tour reaches beyond the map: the page that it leads through. Places are in page pixels. */
import type { PagePoint } from '../../foundation/point.ts';
import type { RectF } from '../../foundation/rect.ts';
import type { IMindMapViewCommands } from '../../view2d/commands.ts';
import type { TourVeil } from '../../view2d/tour/tourVeil.ts';
import type { Machina } from '../machine/machina.ts';
import type { QTOneStateModel } from './step.ts';

export interface TourPage {
  getStates(): readonly QTOneStateModel[];
  /** The first element that a selector picks; nothing while it is not shown. */
  placeOf(selector: string): RectF | null;
  /** Scrolls whatever holds it. */
  bringIntoSight(selector: string): void;
  /** Sends an event to elements of the page; false when there was none to send it to. */
  dispatchEvent(selector: string, type: string, at: PagePoint): boolean;
  closePanels(): void;
  /** Lifts the page's text box above the veil. */
  userInputOnTop(up: boolean): void;
  /** What the balloon says, for those who do not see it; null when the tour is over. */
  tell(text: string | null): void;
  /** Asks whether the tour shall not be offered again. */
  askWhetherToEnd(): Promise<boolean>;
  /** Calls back at every frame, until the result is called. */
  onFrames(work: () => void): () => void;
}

/** What is remembered in the browser from one map to the next. */
export interface TourMemory {
  asksForTour(): boolean;
  rememberEnd(): void;
}

export interface TourParts {
  readonly machina: Machina;
  readonly mapVC: IMindMapViewCommands;
  readonly veil: TourVeil;
  readonly page: TourPage;
  readonly memory: TourMemory;
  /** Makes the veil ready to be pressed. */
  prepareQuickTour(): void;
}
