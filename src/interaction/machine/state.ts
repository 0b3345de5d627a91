import type { Settings } from '../../foundation/settings.ts';
import { type IMapItem, isAlive, type MapItem } from '../../model/live/item.ts';
import type { PMapDocument } from '../../model/live/map.ts';
import type { IMindMapViewCommands } from '../../view2d/commands.ts';
import type { GestureArgs, KeyArgs, ShortcutArgs, WheelArgs } from './events.ts';
import type { Machina } from './machina.ts';
import type { HeldKeys } from './parts.ts';
import type { States } from './statesByName.ts';

/**
 * One way the map answers the hand. A state is made anew for each entry, takes what it needs in its constructor,
 * and has a method for every event that it answers, named like the event (see `Handlers`):
 *
 *   export class CollapseTopicInteractionState extends AState {
 *     constructor(private readonly topic: PTopic) { super(); }
 *     tap() { changeCollapseTopic(this.topic); }
 *     release(args: GestureArgs) { super.release(args); this.goIdle(); }
 *   }
 *
 * After it has been left, a state moves nobody on and its timers are gone. Late answers may still record what
 * they finished; where they should not, they test `signal.aborted`.
 */
export abstract class AState {
  #machina: Machina | undefined;
  readonly #life = new AbortController();

  get machina(): Machina {
    if (!this.#machina) throw new Error('A state has its machine from its entry on');
    return this.#machina;
  }

  /** What has to do with the view and with places on it; for the rest, states call the functions of the live map. */
  get mapVC(): IMindMapViewCommands {
    return this.machina.parts.mapVC;
  }

  /** The map that is shown. */
  protected get map(): PMapDocument {
    return this.mapVC.p;
  }

  get keys(): HeldKeys {
    return this.machina.parts.keys;
  }

  get settings(): Settings {
    return this.machina.parts.settings;
  }

  /** Aborted when the machine leaves this state. */
  get signal(): AbortSignal {
    return this.#life.signal;
  }

  onEntry(): void {}

  /** Also runs when others end the state, so what a gesture has changed is recorded here at the latest. */
  onExit(): void {}

  /** The press was taken away (another window, a system gesture): states that outlive a press stay. */
  onPressLost(): void {
    this.goIdle();
  }

  /** Moves on to another state; its constructor's arguments follow the name. */
  protected go<N extends keyof States>(name: N, ...args: Parameters<States[N]>): void {
    if (!this.signal.aborted) this.machina.go(name, ...args);
  }

  protected goIdle(item?: unknown): void {
    if (!this.signal.aborted) this.machina.setStateIdle(item);
  }

  /** To where presses begin: a presentation that goes on, or else the map at rest. */
  protected goHome(): void {
    if (!this.signal.aborted && !this.mapVC.resumeMode()) this.machina.goHome();
  }

  /** Runs the work after so many milliseconds unless the state has been left; the result calls it off. */
  protected later(milliseconds: number, work: () => void): () => void {
    const timer = setTimeout(work, milliseconds);
    const cancel = () => clearTimeout(timer);
    this.signal.addEventListener('abort', cancel, { once: true });
    return cancel;
  }

  /** Calls back after every change on the map, also by others, until the state has been left. */
  protected whenChanged(listener: () => void): void {
    this.signal.addEventListener('abort', this.map.journal.onChange(listener), { once: true });
  }

  /** Calls back after the item has been deleted, also by others. */
  protected whenGone(item: MapItem, listener: () => void): void {
    this.whenChanged(() => {
      if (!isAlive(item)) listener();
    });
  }

  /** Zooms about the pointer; sideways scrolling does nothing. */
  protected zoomByWheel(args: WheelArgs): void {
    if (Math.abs(args.deltaX) <= 0.001) this.mapVC.zoomMap(args.deltaY, args.center);
  }

  /** For states in which the table of keys holds. */
  protected obey(args: ShortcutArgs): void {
    const { does, when } = args.shortcut;
    // Not taken from the browser, it brings its clipboard events.
    if (when === 'ownClipboard' && this.settings.useSystemClipboard) return;
    // A letter goes on into the page's own text box, and so does what an input method begins. Hosts are handed it.
    const isForBox =
      does === 'write' &&
      !this.settings.isInWebView &&
      (args.letters === undefined || this.machina.parts.page.writesLetters());
    if (!isForBox) args.original_PreventAndStop();
    this.machina.keyCommands[does](this.map, isForBox ? undefined : args.letters, args.original?.timeStamp);
  }

  /**
   * For states that the user is to go on with: letters would write over what is selected, also after the space between two
   * words. Other keys end them and do their work.
   */
  protected giveUpFor(args: ShortcutArgs): void {
    if (['write', 'fold'].includes(args.shortcut.does)) args.original_PreventAndStop();
    else {
      this.goHome();
      this.machina.handOn('shortcut', args);
    }
  }

  touch(args: GestureArgs): void {
    this.settings.actionDown = true;
    this.machina.parts.handNotice.tellSoon();
    this.settings.actionWasFinger = args.isFinger();
    if (this.machina.parts.page.touchDown(args.isFinger())) args.hasClosed = true;
  }

  release(_args: GestureArgs): void {
    this.settings.actionDown = false;
    this.machina.parts.handNotice.tellSoon();
  }

  kb_enter(_args: KeyArgs): void {
    this.machina.parts.page.kbEnter();
  }

  quit(): void {}

  /**
   * Whether an item must stay as it is while this state lasts, or any item at all: what others do to the map then waits.
   */
  holds(_item?: IMapItem): boolean {
    return false;
  }

  /** The text of an item as it was when somebody began to write it anew; nothing when nobody does. */
  seenText(_item: IMapItem): string | undefined {
    return undefined;
  }

  /** For the machine only. */
  enter(machina: Machina): void {
    this.#machina = machina;
    this.onEntry();
  }

  /** For the machine only. */
  leave(): void {
    this.#life.abort();
    this.onExit();
  }
}
