import { later } from '../../foundation/timers.ts';
import { closeQuickMenu, setPlaceMark } from '../../model/live/overlays.ts';
import { selectionClear } from '../../model/live/selection.ts';
import { isTimer, type TourStep } from './step.ts';
import { StepGate, type TourControl } from './stepGate.ts';
import type { TourParts } from './tourParts.ts';
import { holeOf } from './zones.ts';

/** Milliseconds before the tour begins, and before the question that follows when the user leaves it. */
const DELAY = 100;

/** The guided tour: leads a new user step by step through a first map. Each step is a gate of the state machine. */
export class QuickTour {
  /** While the tour is on, the map only gets the events that the current step asks for. */
  isOn = false;
  #steps: readonly TourStep[] = [];
  #current = -1;
  /** Indices of the steps whose target was missing once; the next time, they are skipped. */
  readonly #retraced = new Set<number>();

  constructor(private readonly parts: TourParts) {}

  /** Called for a new map: starts the tour if the previous page has asked for it. */
  beginIfWanted(): void {
    if (this.parts.memory.asksForTour()) later(DELAY, () => this.toggle(true));
  }

  /** Remembers that the tour shall not be offered again. */
  onEndedByUser(): void {
    this.parts.memory.rememberEnd();
  }

  toggle(start: boolean): void {
    if (start === this.isOn) return;
    if (start) this.#start();
    else this.#stop();
  }

  #start(): void {
    const { machine, ui, veil } = this.parts;
    const { map, viewport } = machine;
    this.#steps = ui.getStates();
    if (this.#steps.length === 0) return;
    machine.quit();
    ui.closePanels();
    setPlaceMark(map, null);
    viewport.resetMatrix();
    map.ports.frames.animation.endUnlessForShow();
    this.parts.prepareQuickTour();
    selectionClear(map);
    veil.lift(true);
    this.isOn = true;
    this.#retraced.clear();
    ui.tell('Escape leaves the guided tour.');
    this.#goTo(0);
  }

  #stop(): void {
    const { machine, ui, veil } = this.parts;
    this.isOn = false;
    veil.lift(false);
    // Before the panels close: the gate would block the text that the text box submits then.
    machine.setGate();
    ui.closePanels();
    // A drag that was about to create something is cancelled.
    machine.cancelPress();
    ui.tell(null);
  }

  #stopNow(withQuestion: boolean): void {
    this.toggle(false);
    if (!withQuestion) return;
    later(DELAY, async () => {
      if (await this.parts.ui.askWhetherToEnd()) this.onEndedByUser();
    });
  }

  /** Enters the step at this index, or the next one that is meant for the pointer in use: mouse or finger. */
  #goTo(index: number): void {
    const next = this.#steps.findIndex((step, at) => at >= index && this.#isForPointer(step));
    const step = this.#steps[next];
    if (step) {
      this.#current = next;
      this.parts.machine.setGate(new StepGate(step, this.#controls()));
      // If the step's target were missing, the new gate would have called `retrace` already, and changed `#current`.
      if (this.#current === next) this.#retraced.delete(next);
      return;
    }
    if (this.#steps.length > 1) this.onEndedByUser();
    this.#stopNow(false);
  }

  #isForPointer({ mouseOnly, touchOnly }: TourStep): boolean {
    return !(this.parts.machine.parts.settings.actionWasFinger ? mouseOnly : touchOnly);
  }

  #controls(): TourControl {
    return {
      ...this.parts,
      nextNow: () => this.#goTo(this.#current + 1),
      retrace: () => this.#retrace(),
      stopNow: (withQuestion) => this.#stopNow(withQuestion),
    };
  }

  /**
   * Called when the target of the current step is missing: a panel, a menu or an item. Goes back to the last step whose target
   * is there, so that the user opens it again. If it is missing a second time, skips the step.
   */
  #retrace(): void {
    // The quick menu may have lost the item that it belonged to.
    closeQuickMenu(this.parts.machine.map);
    const at = this.#current;
    const isOpen = (step: TourStep) =>
      !isTimer(step) &&
      !step.commandHitAnywhere &&
      this.#isForPointer(step) &&
      holeOf(step, this.parts) !== null;
    const earlier = this.#retraced.has(at) ? -1 : this.#steps.slice(0, at).findLastIndex(isOpen);
    this.#retraced.add(at);
    this.#goTo(earlier < 0 ? at + 1 : earlier);
  }
}
