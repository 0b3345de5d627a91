import type { MapItem, MapObject } from '../../model/live/item.ts';
import type { Topic } from '../../model/live/items/topic.ts';
import type { MindMap } from '../../model/live/map.ts';
import { isActedOn, selectOnly } from '../../model/live/selection.ts';
import type { Viewport } from '../../view2d/viewport.ts';
import { type Commands, createCommands } from '../commands.ts';
import { IdleBaseState } from '../states/idleBaseState.ts';
import {
  type ArgsByEvent,
  type EventName,
  GestureArgs,
  type Handlers,
  KeyArgs,
  RequestArgs,
  type RequestName,
  type RightHandlers,
} from './events.ts';
import type { LaterStates } from './laterStates.ts';
import { LateTexts } from './lateTexts.ts';
import type { InteractionState } from './state.ts';
import type { StateMachineParts } from './stateMachineParts.ts';
import { STATES, type States } from './statesByName.ts';

/** A state whose methods take the arguments of the events that they are named after; the compiler refuses others. */
export type TypedState = InteractionState & Handlers & RightHandlers;

/** Gets each event before the current state, and can keep it from that state by setting its `isBlocked`. */
export type Gate = TypedState & {
  /** Every event is blocked unless one of the gate's methods sets its `isBlocked` back to false. */
  readonly isStrict?: boolean;
};

/**
 * The state machine of the map. Passes each event to the gate, if there is one, and then to the current state unless the
 * gate has blocked it. The page has one machine, whatever map is open.
 */
export class StateMachine {
  readonly parts: StateMachineParts;
  readonly commands: Commands;
  readonly lateTexts = new LateTexts();
  /** The state of the presentation that is running. A pan interrupts it, and returns to it. */
  presentation: 'AnimateCreationState' | 'FocusLensState' | 'OscillateState' | undefined;
  readonly #later: Partial<LaterStates> = {};
  #gate: Gate | undefined;
  #current: TypedState | undefined;
  #blockCount = 0;
  #blocking: object | undefined;
  #isSelectionInPanel = false;

  constructor(parts: StateMachineParts) {
    this.parts = parts;
    this.commands = createCommands(this);
    this.goIdle();
  }

  /** The map that is shown. */
  get map(): MindMap {
    const { map } = this.parts.view;
    if (!map) throw new Error('No map is open');
    return map;
  }

  get viewport(): Viewport {
    return this.parts.view.viewportOf(this.map);
  }

  /** Enters the idle state, or `BlockedState` while the map is blocked. */
  goIdle(item?: MapItem | null): void {
    if (this.#blockCount > 0) this.go('BlockedState');
    else this.setState(this.parts.idle(item));
  }

  /**
   * Enters the idle state. If Ctrl or the command key is held, that state gets the key's press again, so that the user can go
   * on selecting (in a read-only map it ignores the key). Only keys pressed on the map count: the release of one that was
   * pressed in a control is never reported.
   */
  goIdleWithHeldKeys(): void {
    this.goIdle();
    const { keys } = this.parts;
    if (keys.isHeld('ctrl') || keys.isHeld('super')) this.dispatch('kb_ctrl_down', new KeyArgs());
  }

  /** Registers the states of a later folder. */
  add(states: Partial<LaterStates>): void {
    Object.assign(this.#later, states);
  }

  /** Creates the state of this name and enters it. Returns false if no such state is registered. */
  go<N extends keyof States>(name: N, ...args: Parameters<States[N]>): boolean {
    const state = this.#make(name, args);
    if (state) this.setState(state);
    return state !== undefined;
  }

  // The casts are safe: `go` has checked the arguments against the name, but the compiler can't follow that to here.
  #make(name: keyof States, args: unknown[]): TypedState | undefined {
    if (name in STATES) return Reflect.construct(STATES[name as keyof typeof STATES], args);
    return (this.#later[name as keyof LaterStates] as ((...args: unknown[]) => TypedState) | undefined)?.(
      ...args,
    );
  }

  /** States may enter another one while they are entered or left. One entered by a state that is being left is left again. */
  setState(next: TypedState): void {
    for (let old = this.#current; old && !old.signal.aborted; old = this.#current) old.leave();
    this.#current = next;
    next.enter(this);
    this.parts.activitySignal.notifySoon();
  }

  /** Replaces the gate; without an argument, removes it. */
  setGate(gate?: Gate): void {
    this.#gate?.leave();
    this.#gate = gate;
    gate?.enter(this);
    this.parts.activitySignal.notifySoon();
  }

  /** Whether this very state is current; states derived from it do not count. */
  isInState(name: keyof typeof STATES): boolean {
    return this.#current?.constructor === STATES[name];
  }

  /** Nothing is pressed, written or presented. */
  get isIdle(): boolean {
    return this.#current instanceof IdleBaseState && !this.parts.settings.actionDown;
  }

  /** The gate decides what may happen on the map, as it does during the guided tour. */
  get isGuided(): boolean {
    return this.#gate?.isStrict ?? false;
  }

  /** Passes an event to the gate and the current state. Returns whether that state has handled it. */
  process<N extends EventName>(name: N, args: ArgsByEvent[N]): boolean {
    if (this.#gate) {
      if (this.#gate.isStrict) args.isBlocked = true;
      this.#callHandler(this.#gate, name, args);
    }
    // The gate may have changed the current state, so `dispatch` reads it only now.
    return !args.isBlocked && this.dispatch(name, args);
  }

  /** Passes an event to the current state, without asking the gate. */
  dispatch<N extends EventName>(name: N, args: ArgsByEvent[N]): boolean {
    return this.#current !== undefined && this.#callHandler(this.#current, name, args);
  }

  invoke(name: RequestName, text = ''): boolean {
    return this.process(name, new RequestArgs(text));
  }

  /**
   * Creates a topic for the user, and selects it. Moves the view to it, unless the user has pointed at its place. Opens its text
   * box where the settings want that for new topics.
   */
  addForUser(
    create: () => Topic | null,
    { isPointedAt = this.map.overlays.placeMark !== null, opensText = true } = {},
  ): Topic | null {
    const topic = create();
    if (!topic) return null;
    if (!isPointedAt) this.viewport.bringTopicIntoSight(topic);
    selectOnly(this.map, topic);
    const { openKeyboardOnNewTopic } = this.parts.settings;
    // The guided tour has a step of its own for that.
    if (opensText && openKeyboardOnNewTopic && !this.isGuided) this.go('TypingState', topic);
    return topic;
  }

  /** Runs `work`, then brings the first topic that it has created into view, and the selected one. */
  showingNew<T>(work: () => T): T {
    const before = new Set(this.map.topics);
    const result = work();
    const { topics, lastSelectedTopic } = this.map;
    for (const topic of [topics.find((topic) => !before.has(topic)), lastSelectedTopic])
      if (topic) this.viewport.bringTopicIntoSight(topic);
    return result;
  }

  /** Takes the text that was typed for an item; undefined when the host has cancelled the input. */
  submitText(text: string | undefined): void {
    if (text === undefined) {
      if (this.isInState('TypingState')) this.quit();
      this.lateTexts.giveUp();
    } else if (!this.lateTexts.take(text)) this.invoke('doChangeTopicText', text);
  }

  /** Asks the current state to end what the user is doing: a drag or a text is recorded, and what has only begun is given up. */
  quit(): void {
    this.invoke('quit');
  }

  /** Whether other users' changes to this item have to wait, as the user is working on it. Without an item: whether all have. */
  isBusyWith(item?: MapObject): boolean {
    return this.#current?.isBusyWith(item) || (this.#isSelectionInPanel && isActedOn(item));
  }

  /** Set while a panel is open that changes the selected items. The map itself isn't blocked meanwhile. */
  set isSelectionInPanel(isOpen: boolean) {
    this.#isSelectionInPanel = isOpen;
    if (!isOpen) this.parts.activitySignal.notifySoon();
  }

  /** The text that an item had when the user began to edit it: other users may have changed it since. */
  seenText(item: MapObject): string | undefined {
    return this.#current?.seenText(item);
  }

  /** The press that is under way was taken away: no release will come. */
  cancelPress(): void {
    this.parts.settings.actionDown = false;
    this.parts.activitySignal.notifySoon();
    this.#current?.onPressCancel();
  }

  /** Ignores all input on the map until `unblock` has been called as often as `block`. */
  block(): void {
    if (this.#blockCount === 0) {
      this.quit();
      // A pan returns to the presentation that it has interrupted, and `BlockedState` ends that one. Otherwise it would begin
      // again after the next drag.
      this.#current?.onPressCancel();
      this.go('BlockedState');
      this.#blocking = {};
    }
    this.#blockCount += 1;
  }

  /** A new object each time that the map is blocked, which tells one open panel from the next. */
  get blocking(): object | undefined {
    return this.#blockCount > 0 ? this.#blocking : undefined;
  }

  unblock(): void {
    if (this.#blockCount === 0) return;
    this.#blockCount -= 1;
    // Not just the idle state: a Ctrl+click that closes the panel also adds to the selection.
    if (this.#blockCount === 0) this.goIdleWithHeldKeys();
  }

  #callHandler<N extends EventName>(state: TypedState, name: N, args: ArgsByEvent[N]): boolean {
    const handlers: Handlers = state;
    if (!handlers[name]) return false;
    args.claim();
    if (args instanceof GestureArgs && args.gesture.isRight) {
      const right: RightHandlers = state;
      const rightName = `right${args.gesture.name}` as const;
      if (!right[rightName]) return false;
      right[rightName](args);
    } else {
      handlers[name]?.(args);
    }
    return true;
  }
}
