import { type PagePoint, Point, type Size } from '../../foundation/geometry/point.ts';
import { closeQuickMenu } from '../../model/live/overlays.ts';
import { selectOnly } from '../../model/live/selection.ts';
import type { Hole } from '../../view2d/tour/balloon.ts';
import {
  type ArgsOfEvent,
  GestureArgs,
  type HoverArgs,
  type KeyArgs,
  type RequestArgs,
  type ShortcutArgs,
} from '../machine/events.ts';
import { InteractionState } from '../machine/state.ts';
import type { Gate } from '../machine/stateMachine.ts';
import { areaOf } from '../screenPlaces.ts';
import { itemAt } from '../states/itemAt.ts';
import { hasOwnEvent, isKeyAmong, isKeyStep } from './keySteps.ts';
import { isTextStep, isTimer, TEXT_STEPS, type TourStep } from './step.ts';
import type { TourParts } from './tourParts.ts';
import { holeOf, isReached, isWanted, itemOf, lightButton } from './zones.ts';

const FONT_SIZE = 14;
/** Milliseconds before the next step begins, so that the map first handles the event that has completed this one. */
const NEXT_STEP_DELAY = 1;

/** The DOM events for steps on the page's controls, by the steps' names for them. */
const ELEMENT_EVENTS: Readonly<Record<string, string>> = { tap: 'click', doubletap: 'click' };
/** Commands that are completed by a tap, though they aren't named after it. */
const TAPS: Readonly<Record<string, string>> = { activate: 'tap', pickcolor: 'tap' };

const namesIn = (list = ''): string[] => list.split(',').filter((name) => name !== '');

/** The events to add handlers for. Most keys aren't among them: they arrive as `shortcut` events. */
const eventNames = (list?: string) => namesIn(list).filter((name) => !isKeyStep(name) || hasOwnEvent(name));

export interface TourControl extends TourParts {
  /** Goes on to the next step. */
  nextNow(): void;
  /** The target of the step is missing: goes back to a step that leads to it. */
  retrace(): void;
  stopNow(withQuestion: boolean): void;
}

type Placed = GestureArgs | HoverArgs;

/**
 * The gate for one step of the guided tour. It blocks every event except those that the step asks for; their handlers are
 * added to this object when the step begins.
 */
export class StepGate extends InteractionState implements Gate {
  readonly isStrict = true;
  #isDone = false;
  /** The press has rested for too long to be a tap, and has not moved since. */
  #isHeld = false;
  /** The Escape key that completed the previous step is still held. */
  #isEscapeHeld = false;
  /** The window size for which the step's target was last scrolled into view. */
  #window: Size | undefined;

  constructor(
    private readonly step: TourStep,
    private readonly guide: TourControl,
  ) {
    super();
  }

  override onEntry(): void {
    const { step, guide, map, viewport } = this;
    const { commandName, commandPass, commandSelector, description = null, direction = 'up' } = step;
    this.#isEscapeHeld = this.keys.isHeld('esc');
    guide.veil.setText(description, direction, FONT_SIZE);
    guide.ui.tell(description?.replaceAll(';', ' ') ?? '');
    // Open panels would cover what the step frames.
    if (!step.onMenu) guide.ui.closePanels();
    if (isTextStep(step)) guide.ui.userInputOnTop(true);
    if (isTimer(step)) {
      if (step.zoneSelector === 'reset') viewport.resetMatrix();
      closeQuickMenu(map);
      this.after(Number(commandSelector) || NEXT_STEP_DELAY, () => guide.nextNow());
    } else {
      for (const name of eventNames(commandPass)) this.#handle(name, (args) => this.#letThrough(args));
      for (const name of eventNames(commandName))
        this.#handle(TAPS[name] ?? name, (args) => this.#react(args));
    }
    lightButton(step, map);
    this.signal.addEventListener(
      'abort',
      guide.ui.onFrames(() => this.#follow()),
    );
    this.#follow();
  }

  override onExit(): void {
    if (isTextStep(this.step)) this.guide.ui.userInputOnTop(false);
  }

  /** Adds a handler: like states, gates have a method for each event, named after it. */
  #handle(name: string, handler: (args: ArgsOfEvent) => void): void {
    Object.assign(this, { [name]: handler });
  }

  /** Scrolls the page, or moves the map, until the target of the step is in view. */
  #show(): void {
    const { step, guide } = this;
    if (step.onMenu) {
      if (step.zoneSelector) guide.ui.bringIntoSight(step.zoneSelector);
      return;
    }
    const item = itemOf(step, this.map);
    const area = item && areaOf(item);
    if (area) this.viewport.bringIntoSight(area);
  }

  /** Runs in every frame: the hole in the veil follows its target, which may move or disappear. */
  #follow(): void {
    if (this.#isDone) return;
    const { windowSize } = this.map.viewport;
    if (!this.#window?.equals(windowSize)) this.#show();
    this.#window = windowSize;
    const hole = holeOf(this.step, this.guide);
    if (hole) this.#draw(hole);
    else this.guide.retrace();
  }

  #draw({ rect, center, radius }: Hole): void {
    const { veil } = this.guide;
    veil.setHole(rect, center, radius);
    veil.redraw();
  }

  override touch(args: GestureArgs): void {
    // `super.touch` would make the page close the panel that the step is about.
    if (this.step.onMenu) this.settings.actionWasFinger = args.isFinger();
    else super.touch(args);
  }

  tap(args: GestureArgs): void {
    this.#leaveAtExit(args);
  }

  hold(): void {
    this.#isHeld = true;
  }

  dragstart(): void {
    this.#isHeld = false;
  }

  /** The release of the press that has completed the step also reaches the map. Here a long press counts as a tap. */
  override release(args: GestureArgs): void {
    super.release(args);
    if (this.#isHeld) this.tap(args);
    this.#isHeld = false;
    if (this.#isDone) args.isBlocked = this.step.onMenu === true;
  }

  shortcut(args: ShortcutArgs): void {
    const { commandName, commandPass } = this.step;
    if (isKeyAmong(namesIn(commandPass), args.original)) this.#letThrough(args);
    if (isKeyAmong(namesIn(commandName), args.original)) this.#react(args);
  }

  /** Leaves the tour, unless the step asks for just that key. */
  kb_esc({ original }: KeyArgs): void {
    const { commandName, commandPass } = this.step;
    const isAsked = isKeyAmong(namesIn(`${commandName},${commandPass}`), original);
    if (!isAsked && !this.#isEscapeHeld) this.guide.stopNow(true);
    this.#isEscapeHeld = false;
  }

  /** The release of Ctrl and the command key always reaches the map, which would otherwise act as if they were still held. */
  kb_ctrl(args: KeyArgs): void {
    args.isBlocked = false;
  }

  kb_super(args: KeyArgs): void {
    args.isBlocked = false;
  }

  /** Escape in the text box cancels the text. */
  override quit(args?: RequestArgs): void {
    if (args && isTextStep(this.step)) args.isBlocked = false;
  }

  doChangeTopicText(args: RequestArgs): void {
    if (!isTextStep(this.step)) return;
    args.isBlocked = false;
    this.#finish();
  }

  #leaveAtExit(args: ArgsOfEvent): boolean {
    const isExit =
      args instanceof GestureArgs &&
      (args.gesture.name === 'tap' || this.#isHeld) &&
      this.guide.veil.isOnExit(this.#onPage(args));
    if (isExit) this.guide.stopNow(true);
    return isExit;
  }

  #onPage({ center }: Placed): PagePoint {
    return center.dividedBy(this.viewport.ratio);
  }

  /** Whether the event is one that the step asks for. */
  #isExpected(args: ArgsOfEvent): boolean {
    const { step, map, guide } = this;
    if (!('center' in args) || step.commandHitAnywhere) return true;
    const placed = args as Placed;
    const isInHole = guide.veil.isInHole(this.#onPage(placed));
    if (step.onMenu || step.commandSelector !== 'only') return isInHole;
    return isWanted(step, itemAt(map, this.onMap(placed.center))) || (isInHole && itemOf(step, map) !== null);
  }

  /** Lets an event reach the map without completing the step. */
  #letThrough(args: ArgsOfEvent): void {
    if (this.#isExpected(args)) args.isBlocked = this.step.onMenu === true;
  }

  #react(args: ArgsOfEvent): void {
    const { step } = this;
    if (this.#isDone) args.isBlocked = step.onMenu === true;
    else if (this.#leaveAtExit(args) || !this.#isExpected(args)) return;
    else if (step.onMenu) this.#press(args);
    else {
      const item = step.commandSelector === 'only' ? itemOf(step, this.map) : null;
      // Selected here, since the map would often miss a thin line and select what is beside it.
      if (item) {
        this.machine.cancelPress();
        selectOnly(this.map, item);
      } else args.isBlocked = false;
      if (step.commandSelector === TEXT_STEPS.k_CmdGoUserInput) this.#openText();
      else this.#finish();
    }
  }

  #press(args: ArgsOfEvent): void {
    const { step, guide } = this;
    const { commandName, commandSelector = '' } = step;
    if (isTextStep(step)) {
      // The text box submits its text when it closes, which completes the step.
      guide.ui.closePanels();
      return;
    }
    // A key event has no position: the middle of the frame is used.
    const framed = holeOf(step, guide)?.rect?.getCenter() ?? new Point();
    const at = 'center' in args ? this.#onPage(args as Placed) : framed;
    const event = commandName === 'pickcolor' ? 'click' : (ELEMENT_EVENTS[commandName] ?? commandName);
    if (guide.ui.dispatchEvent(commandSelector, event, at)) this.#finish();
  }

  #openText(): void {
    const topic = this.map.lastSelectedTopic;
    this.#isDone = true;
    this.after(NEXT_STEP_DELAY, () => {
      if (topic) {
        selectOnly(this.map, topic);
        this.machine.go('TypingState', topic);
      }
      this.guide.nextNow();
    });
  }

  #finish(): void {
    this.#isDone = true;
    this.after(NEXT_STEP_DELAY, () => {
      this.#isDone = isReached(this.step, this.guide);
      if (this.#isDone) this.guide.nextNow();
    });
  }
}
