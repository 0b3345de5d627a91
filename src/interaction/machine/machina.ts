import type { IMapItem } from '../../model/live/item.ts';
import { isActedOn } from '../../model/live/selection.ts';
import { IdleBaseState } from '../states/idleBaseState.ts';
import {
  type ArgsByEvent,
  CommandArgs,
  type CommandName,
  type EventName,
  GestureArgs,
  type Handlers,
  KeyArgs,
  type RightHandlers,
} from './events.ts';
import { createKeyCommands, type KeyCommands } from './keyCommands.ts';
import type { LaterStates } from './laterStates.ts';
import { LateTexts } from './lateTexts.ts';
import type { MachinaParts } from './parts.ts';
import type { AState } from './state.ts';
import { STATES, type States } from './statesByName.ts';

/** A state whose methods take the arguments of the events that they are named after; the compiler refuses others. */
export type SoundState = AState & Handlers & RightHandlers;

/** Sees each event before the current state, and keeps it by setting `block`. */
export type Gate = SoundState & {
  /** Keeps every event, but for those whose `block` its methods take back. */
  readonly isStrict?: boolean;
};

/**
 * Gives every event on the map to the gate first, which may keep it, then to the current state. There is one
 * machine for the page, whatever map is open.
 */
export class Machina {
  readonly parts: MachinaParts;
  readonly keyCommands: KeyCommands;
  readonly lateTexts = new LateTexts();
  readonly #later: Partial<LaterStates> = {};
  #gate: Gate | undefined;
  #current: SoundState | undefined;
  #blocks = 0;
  #blocking: object | undefined;
  #isSelectionInPanel = false;

  constructor(parts: MachinaParts) {
    this.parts = parts;
    this.keyCommands = createKeyCommands(this);
    this.setStateIdle();
  }

  /** While the map is blocked, this is how it rests. */
  setStateIdle(item?: unknown): void {
    if (this.#blocks > 0) this.go('BlockedState');
    else this.setState(this.parts.idle(item));
  }

  /**
   * To where presses begin. Whoever holds Ctrl or the command key all the while goes on selecting, where the resting
   * state allows it: maps that are only read know no such commands. A key that a control has got tells nobody of its
   * release, so it does not count.
   */
  goHome(): void {
    this.setStateIdle();
    const { keys } = this.parts;
    if (keys.isHeld('ctrl') || keys.isHeld('super')) this.handOn('kb_ctrl_down', new KeyArgs());
  }

  /** A later folder hands in its states. */
  add(states: Partial<LaterStates>): void {
    Object.assign(this.#later, states);
  }

  /** Enters the state of this name, made with these arguments. False where nobody has handed in such a state. */
  go<N extends keyof States>(name: N, ...args: Parameters<States[N]>): boolean {
    const state = this.#make(name, args);
    if (state) this.setState(state);
    return state !== undefined;
  }

  // The tables pair each name with its arguments, which a lookup by a general name cannot show the compiler.
  #make(name: keyof States, args: unknown[]): SoundState | undefined {
    if (name in STATES) return Reflect.construct(STATES[name as keyof typeof STATES], args);
    return (this.#later[name as keyof LaterStates] as ((...args: unknown[]) => SoundState) | undefined)?.(
      ...args,
    );
  }

  /** A state may move on while it is being entered or left; whoever asked last has its way. */
  setState(next: SoundState): void {
    for (let old = this.#current; old && !old.signal.aborted; old = this.#current) old.leave();
    this.#current = next;
    next.enter(this);
    this.parts.handNotice.tellSoon();
  }

  /** Without a gate, every event reaches the current state. */
  setGate(gate?: Gate): void {
    this.#gate?.leave();
    this.#gate = gate;
    gate?.enter(this);
    this.parts.handNotice.tellSoon();
  }

  /** Whether this very state is current; states derived from it do not count. */
  isIt(name: keyof typeof STATES): boolean {
    return this.#current?.constructor === STATES[name];
  }

  /** Nothing is pressed, written or presented. */
  get isResting(): boolean {
    return this.#current instanceof IdleBaseState && !this.parts.settings.actionDown;
  }

  /** The gate decides what may happen on the map, as it does during the guided tour. */
  get isGuided(): boolean {
    return this.#gate?.isStrict ?? false;
  }

  /** True when the current state has answered. */
  process<N extends EventName>(name: N, args: ArgsByEvent[N]): boolean {
    if (this.#gate) {
      if (this.#gate.isStrict) args.block = true;
      this.#offer(this.#gate, name, args);
    }
    // Read only now: the gate may have moved the machine on.
    return !args.block && this.handOn(name, args);
  }

  /** Gives an event that the gate has let through to the state that is current now. */
  handOn<N extends EventName>(name: N, args: ArgsByEvent[N]): boolean {
    return this.#current !== undefined && this.#offer(this.#current, name, args);
  }

  invoke(name: CommandName, text = ''): boolean {
    return this.process(name, new CommandArgs(text));
  }

  /** What was typed for an item. A host that sends no text has given up the input. */
  submitText(text: string | undefined): void {
    if (text === undefined) {
      if (this.isIt('UserInputMenuState')) this.quit();
      this.lateTexts.giveUp();
    } else if (!this.lateTexts.take(text)) this.invoke('doChangeTopicText', text);
  }

  /** Asks the current state to give up what it is doing. */
  quit(): boolean {
    return this.invoke('quit', 'quit');
  }

  /** Whether the user works on an item, or moves anything, so that others have to wait. */
  holds(item?: IMapItem): boolean {
    return this.#current?.holds(item) || (this.#isSelectionInPanel && isActedOn(item));
  }

  /** A panel that changes what is selected has opened or closed. The map goes on answering meanwhile. */
  set isSelectionInPanel(isOpen: boolean) {
    this.#isSelectionInPanel = isOpen;
    if (!isOpen) this.parts.handNotice.tellSoon();
  }

  /** With which text somebody has begun to write on an item, and may have missed what others wrote since. */
  seenText(item: IMapItem): string | undefined {
    return this.#current?.seenText(item);
  }

  /** The press that is under way was taken away: no release will come. */
  losePress(): void {
    this.parts.settings.actionDown = false;
    this.parts.handNotice.tellSoon();
    this.#current?.onPressLost();
  }

  /** Answers nothing until `unblock` was called as often. */
  block(): void {
    if (this.#blocks === 0) {
      this.quit();
      // Else a presentation that is being panned would go on, and the next drag would lead back to it.
      this.#current?.onPressLost();
      this.go('BlockedState');
      this.#blocking = {};
    }
    this.#blocks += 1;
  }

  /** A new object each time that the map is blocked: by it, one open panel is told from the next. */
  get blocking(): object | undefined {
    return this.#blocks > 0 ? this.#blocking : undefined;
  }

  unblock(): void {
    if (this.#blocks === 0) return;
    this.#blocks -= 1;
    // A click with Ctrl closes the panel for which the map was blocked, and adds to the selection all the same.
    if (this.#blocks === 0) this.goHome();
  }

  #offer<N extends EventName>(state: SoundState, name: N, args: ArgsByEvent[N]): boolean {
    const handlers: Handlers = state;
    if (!handlers[name]) return false;
    args.preventDefault_StopPropagation();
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
