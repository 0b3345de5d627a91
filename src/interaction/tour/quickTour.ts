import { TimeStuff } from '../../foundation/timers.ts';
import { selectionClear } from '../../model/live/selection.ts';
import { isTimer, type QTOneStateModel } from './step.ts';
import { type Guide, QTDynamicState } from './stepGate.ts';
import type { TourParts } from './surroundings.ts';
import { holeOf } from './zones.ts';

/** Before the tour begins, and before the question when it was left; in milliseconds. */
const PAUSE = 100;

/** Leads a new user through a first map, one step after the other, by a gate of the state machine. */
export class QuickTour {
  /** Every event is kept from the map, but for what the step asks for. */
  isON = false;
  #steps: readonly QTOneStateModel[] = [];
  #current = -1;
  /** Steps that had nothing to frame, and are being prepared once more. */
  readonly #retraced = new Set<number>();

  constructor(private readonly parts: TourParts) {}

  /** For a map that was made just now: the page before it may have asked for the tour. */
  maybeBeginQuickTour(): void {
    if (this.parts.memory.asksForTour()) TimeStuff.later(PAUSE, () => this.startOrStopQuickTour(true));
  }

  /** It is not offered again. */
  userEndedQuickTour(): void {
    this.parts.memory.rememberEnd();
  }

  startOrStopQuickTour(start: boolean): void {
    if (start === this.isON) return;
    if (start) this.#start();
    else this.#stop();
  }

  #start(): void {
    const { machina, mapVC, page, veil } = this.parts;
    this.#steps = page.getStates();
    if (this.#steps.length === 0) return;
    machina.quit();
    page.closePanels();
    mapVC.setPlaceHolder(null);
    mapVC.resetMatrix();
    mapVC.p.ports.frames.animation.maybeFlushOnGoingAnimation();
    this.parts.prepareQuickTour();
    selectionClear(mapVC.p);
    veil.lift(true);
    this.isON = true;
    this.#retraced.clear();
    page.tell('Escape leaves the guided tour.');
    this.#goTo(0);
  }

  #stop(): void {
    const { machina, page, veil } = this.parts;
    this.isON = false;
    veil.lift(false);
    // First, so that a text that was being typed reaches its topic.
    machina.setGate();
    page.closePanels();
    // Whoever leaves while drawing something out does not want it.
    machina.losePress();
    page.tell(null);
  }

  #stopNow(withQuestion: boolean): void {
    this.startOrStopQuickTour(false);
    if (!withQuestion) return;
    TimeStuff.later(PAUSE, async () => {
      if (await this.parts.page.askWhetherToEnd()) this.userEndedQuickTour();
    });
  }

  /** Enters a step, or the next one that is for the hand in use. */
  #goTo(index: number): void {
    const next = this.#steps.findIndex((step, at) => at >= index && this.#isForHand(step));
    const step = this.#steps[next];
    if (step) {
      this.#current = next;
      this.parts.machina.setGate(new QTDynamicState(step, this.#guide()));
      // It would have moved on already if there were nothing to frame.
      if (this.#current === next) this.#retraced.delete(next);
      return;
    }
    if (this.#steps.length > 1) this.userEndedQuickTour();
    this.#stopNow(false);
  }

  #isForHand({ mouseOnly, touchOnly }: QTOneStateModel): boolean {
    return !(this.parts.machina.parts.settings.actionWasFinger ? mouseOnly : touchOnly);
  }

  #guide(): Guide {
    return {
      ...this.parts,
      nextNow: () => this.#goTo(this.#current + 1),
      retrace: () => this.#retrace(),
      stopNow: (withQuestion) => this.#stopNow(withQuestion),
    };
  }

  /**
   * The panel, the menu or the item of this step is not there: the last step that can be done leads to it once more. When
   * that does not help, the step is left out.
   */
  #retrace(): void {
    // The quick menu may have lost the item that it belonged to.
    this.parts.mapVC.setQuickMenuPos(null);
    const at = this.#current;
    const isOpen = (step: QTOneStateModel) =>
      !isTimer(step) &&
      !step.commandHitAnywhere &&
      this.#isForHand(step) &&
      holeOf(step, this.parts) !== null;
    const earlier = this.#retraced.has(at) ? -1 : this.#steps.slice(0, at).findLastIndex(isOpen);
    this.#retraced.add(at);
    this.#goTo(earlier < 0 ? at + 1 : earlier);
  }
}
