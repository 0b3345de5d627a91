import type { MapPoint, SurfacePoint } from '../../foundation/geometry/point.ts';
import type { Settings } from '../../foundation/settings.ts';
import { isAlive, type MapItem, type MapObject } from '../../model/live/item.ts';
import type { MindMap } from '../../model/live/map.ts';
import type { MapChange } from '../../model/live/mapJournal.ts';
import type { ToolTip } from '../../view2d/tooltip.ts';
import type { Viewport } from '../../view2d/viewport.ts';
import type { KeyPress } from '../commands.ts';
import type { GestureArgs, KeyArgs, ShortcutArgs, WheelArgs } from './events.ts';
import type { StateMachine } from './stateMachine.ts';
import type { HeldKeys } from './stateMachineParts.ts';
import type { States } from './statesByName.ts';

/**
 * One way in which the map responds to input. A new object is created for each entry. It takes what it needs in its
 * constructor, and has a method for every event that it handles, named like the event (see `Handlers`):
 *
 *   export class FoldTopicState extends InteractionState {
 *     constructor(private readonly topic: Topic) { super(); }
 *     tap() { toggleFolded(this.topic); }
 *     release(args: GestureArgs) { super.release(args); this.goIdle(); }
 *   }
 *
 * Once it has been left, a state can't change the current state any more, and its timers are cancelled. Callbacks that run
 * later may still record their result; where they should not, they test `signal.aborted`.
 */
export abstract class InteractionState {
  #machine: StateMachine | undefined;
  readonly #lifetime = new AbortController();

  get machine(): StateMachine {
    if (!this.#machine) throw new Error('A state has its machine from its entry on');
    return this.#machine;
  }

  /** The map that is shown. */
  protected get map(): MindMap {
    return this.machine.map;
  }

  get viewport(): Viewport {
    return this.machine.viewport;
  }

  get toolTip(): ToolTip {
    return this.machine.parts.view.toolTip;
  }

  /** Where the place of an event is on the map now: a drag near the edge of the window moves the view. */
  protected onMap(place: SurfacePoint): MapPoint {
    return this.viewport.mapFromSurface(place);
  }

  get keys(): HeldKeys {
    return this.machine.parts.keys;
  }

  get settings(): Settings {
    return this.machine.parts.settings;
  }

  /** Aborted when the machine leaves this state. */
  get signal(): AbortSignal {
    return this.#lifetime.signal;
  }

  onEntry(): void {}

  /** Also runs when other code ends the state, so what a gesture has changed must be recorded here at the latest. */
  onExit(): void {}

  /** The press was cancelled (another window, a system gesture). States that outlast a press override this. */
  onPressCancel(): void {
    this.goIdle();
  }

  /** Enters another state; its constructor's arguments follow the name. */
  protected go<N extends keyof States>(name: N, ...args: Parameters<States[N]>): void {
    if (!this.signal.aborted) this.machine.go(name, ...args);
  }

  /** Enters the idle state, even while a presentation is running. */
  protected goIdle(item?: MapItem | null): void {
    if (!this.signal.aborted) this.machine.goIdle(item);
  }

  /** Returns to what was interrupted: a running presentation, or selecting with Ctrl held, or else the idle state. */
  protected goBack(): void {
    if (this.signal.aborted) return;
    const { machine } = this;
    if (machine.presentation) machine.go(machine.presentation);
    else machine.goIdleWithHeldKeys();
  }

  /** Runs `work` after a delay unless the state has been left by then. Returns a function that cancels it. */
  protected after(milliseconds: number, work: () => void): () => void {
    const timer = setTimeout(work, milliseconds);
    const cancel = () => clearTimeout(timer);
    this.signal.addEventListener('abort', cancel, { once: true });
    return cancel;
  }

  /** Calls back after every change on the map, also by other users, until the state has been left. */
  protected whenChanged(listener: (change: MapChange) => void): void {
    this.signal.addEventListener('abort', this.map.journal.onChange(listener), { once: true });
  }

  /** Calls back after the item has been deleted, also by other users. */
  protected whenDeleted(item: MapItem, listener: () => void): void {
    this.whenChanged(() => {
      if (!isAlive(item)) listener();
    });
  }

  /** Zooms about the pointer; sideways scrolling does nothing. */
  protected zoomByWheel(args: WheelArgs): void {
    if (Math.abs(args.deltaX) <= 0.001) this.viewport.zoomMap(args.deltaY, this.onMap(args.center));
  }

  /** Runs the command of a shortcut, for states in which `KEY_TABLE` applies. */
  protected runShortcut(args: ShortcutArgs): void {
    const { does, when } = args.shortcut;
    // Left to the browser, these keys cause its clipboard events, which do the work.
    if (when === 'ownClipboard' && this.settings.useSystemClipboard) return;
    // The browser types a letter, or what an input method composes, into the page's text box. Hosts get it as an argument.
    const isForBox =
      does === 'write' &&
      !this.settings.isInWebView &&
      (args.letters === undefined || this.machine.parts.ui.writesLetters());
    if (!isForBox) args.preventOriginal();
    const run: (map: MindMap, press: KeyPress) => void = this.machine.commands[does];
    run(this.map, { letters: isForBox ? undefined : args.letters, time: args.original?.timeStamp });
  }

  /**
   * Handles keys in states that wait for the user's next step. Keys for writing do nothing: letters would replace the text of
   * the selected item, and Backspace, meant for a letter, would delete it. Other keys end the state and do their usual work.
   */
  protected leaveForShortcut(args: ShortcutArgs): void {
    if (['write', 'fold', 'deleteBack', 'deleteSelected'].includes(args.shortcut.does))
      args.preventOriginal();
    else {
      this.goBack();
      this.machine.dispatch('shortcut', args);
    }
  }

  touch(args: GestureArgs): void {
    this.settings.actionDown = true;
    this.machine.parts.activitySignal.notifySoon();
    this.settings.actionWasFinger = args.isFinger();
    if (this.machine.parts.ui.touchDown(args.isFinger())) args.hasClosedPanel = true;
  }

  release(_args: GestureArgs): void {
    this.settings.actionDown = false;
    this.machine.parts.activitySignal.notifySoon();
  }

  /** Enter was released. */
  kb_enter(_args: KeyArgs): void {
    this.machine.parts.ui.kBEnter();
  }

  /** Other code is about to change the map, by an undo for example. */
  quit(): void {}

  /** Whether other users' changes to this item have to wait while this state lasts. Without an item: whether all have to. */
  isBusyWith(item?: MapObject): boolean {
    // During a press, they could bring something else under the pointer.
    return !item && this.settings.actionDown;
  }

  /** The text that an item had when the user began to edit it; undefined while it isn't being edited. */
  seenText(_item: MapObject): string | undefined {
    return undefined;
  }

  /** For the machine only. */
  enter(machine: StateMachine): void {
    this.#machine = machine;
    this.onEntry();
  }

  /** For the machine only. */
  leave(): void {
    this.#lifetime.abort();
    this.onExit();
  }
}
