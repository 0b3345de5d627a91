import type { MapPoint } from '../../foundation/geometry/point.ts';
import { Rect } from '../../foundation/geometry/rect.ts';
import { later } from '../../foundation/timers.ts';
import { isSameText, textCellOf } from '../../model/live/commands/changeText.ts';
import { groupAfter } from '../../model/live/edit.ts';
import { isAlive, isTopic, type MapObject } from '../../model/live/item.ts';
import type { Relationship } from '../../model/live/items/relationship.ts';
import type { Topic } from '../../model/live/items/topic.ts';
import { selectOnly } from '../../model/live/selection.ts';
import { TWO_TAPS } from '../input/gesture.ts';
import type { GestureArgs, RequestArgs, ShortcutArgs } from '../machine/events.ts';
import { InteractionState } from '../machine/state.ts';

/** Set if the item was created by typing this text: one undo removes both, and cancelling the text removes the item. */
interface Made {
  readonly step: object | undefined;
  /** What was selected before the item was created. */
  readonly before: MapObject | null;
}

interface Typing {
  /** By default the old text is selected, so that the first letter replaces it. `atEnd` is for correcting it. */
  readonly caret?: 'atEnd';
  /** Typed letters that replace the old text. For a host's text box only: the browser types them into the page's own one. */
  readonly letters?: string | undefined;
  readonly made?: Made | undefined;
}

/** The text of an item is typed, in the page's text box or in that of a native host. */
export class TypingState extends InteractionState {
  #text: string | undefined;
  /** The press that ended the text is still under way. */
  #isPressed = false;

  #before: string;

  constructor(
    private readonly item: Topic | Relationship,
    private readonly typing: Typing = {},
  ) {
    super();
    this.#before = textCellOf(item).getValue();
  }

  override onEntry(): void {
    const { item, viewport, settings } = this;
    const { caret, letters } = this.typing;
    const { host, ui } = this.machine.parts;
    const center = item.getAnchor();
    const text = letters ?? textCellOf(item).getValue();
    const selectsAll = caret !== 'atEnd' && letters === undefined;
    this.machine.lateTexts.stopSoon();
    if (settings.isInWebView) {
      // When its app is paused, a host writes what was typed so far to the map, and the user may take that back later.
      this.whenChanged(() => {
        this.#before = textCellOf(item).getValue();
      });
      // The view glides there, and the host's text field waits for it.
      const corner = isTopic(item) ? item.box.position.plus(item.box.measures.text.topLeft) : center;
      const { x, y } = viewport.panToText(corner, center);
      host.doShowUserInputMenu(x, y, text, selectsAll);
    } else {
      const matrix = viewport.buildTransform(center);
      const { x, y } = viewport.makeRoomForText(center, settings.actionWasFinger);
      ui.triggerUserInputMenu(x, y, `matrix(${matrix.toCssString()})`, text, selectsAll);
      this.#stayWithItem(center);
    }
  }

  /** Moves the text box along when another user moves the item, and brings it the text that they have written. */
  #stayWithItem(start: MapPoint): void {
    const { item, viewport, settings } = this;
    let seen = start;
    this.whenChanged(() => {
      const text = textCellOf(item).getValue();
      if (text !== this.#before && this.machine.parts.ui.takeText(this.#before, text)) this.#before = text;
      const center = item.getAnchor();
      if (!isAlive(item) || center.equals(seen)) return;
      seen = center;
      const middle = viewport.makeRoomForText(center, settings.actionWasFinger);
      this.machine.parts.ui.onBackendEvent('onTextMoved', middle);
    });
  }

  override onExit(): void {
    if (this.#text === undefined) this.#dismiss();
    else this.#submit(this.#text);
    // The view must not move during a press, nor before a possible second tap, and not away from a newly selected item.
    const afterPress = () => {
      const { item, settings, machine } = this;
      const hasMovedOn = !isAlive(item) || (item.map.lastSelected ?? item) !== item;
      if (!hasMovedOn && !settings.actionDown && machine.isInState('IdleState')) this.#showWritten();
    };
    if (this.#isPressed) later(TWO_TAPS, afterPress);
    else this.#showWritten();
  }

  #submit(text: string): void {
    // Nothing was changed here, but another user may have changed the text meanwhile.
    if (isSameText(text, this.#before)) return;
    const change = () => this.machine.commands.changeText(this.item.map, text, this.item);
    const { made } = this.typing;
    if (made) groupAfter(this.item.map, made.step, change);
    else change();
  }

  /** Ends the input without a text. Native hosts still send theirs, and so does a host page's text box that lost the focus. */
  #dismiss(): void {
    const { lateTexts, parts } = this.machine;
    const isAwaited = this.settings.isInWebView || lateTexts.isBoxLeft;
    if (isAwaited) lateTexts.expect((text) => this.#takeLateText(text));
    else this.#giveUp();
    parts.host.onInputTextDismissed();
  }

  #takeLateText(text: string | undefined): void {
    // Another map may have been opened.
    if (this.item.map !== this.map) return;
    if (text === undefined) this.#giveUp();
    else this.#submit(text);
  }

  #giveUp(): void {
    const { map } = this.item;
    const { made } = this.typing;
    if (!made || map.stack.lastStep !== made.step) return;
    map.stack.cancel();
    selectOnly(map, made.before);
  }

  #showWritten(): void {
    const { item, viewport } = this;
    viewport.panMapBack(item.getAnchor());
    // With its new text, the item may have become larger.
    if (textCellOf(item).getValue() === this.#before) return;
    if (isTopic(item)) viewport.bringTopicIntoSight(item);
    else viewport.bringIntoSight(Rect.around(...item.label.area()));
  }

  override isBusyWith(item?: MapObject): boolean {
    return item === this.item;
  }

  override seenText(item: MapObject): string | undefined {
    return item === this.item ? this.#before : undefined;
  }

  /** Typing goes on when a press is cancelled or the window loses the focus. */
  override onPressCancel(): void {}

  doChangeTopicText({ text }: RequestArgs): void {
    this.#text = text;
    // An unchanged text may be the late answer to the previous input, while the user is still typing in this one.
    const { lateTexts } = this.machine;
    if (lateTexts.isHostBehind && isSameText(text, this.#before)) {
      lateTexts.expect((late) => this.#takeLateText(late));
    }
    this.goIdle();
  }

  /** A press on the map closes the page's text box, which submits its text. Then the next state gets the press too. */
  override touch(args: GestureArgs): void {
    this.#isPressed = true;
    super.touch(args);
    // People write one idea after the other by double clicks, of which the first click closes the last text. Fingers that have
    // written nothing only close it, to be rid of the keyboard: another topic would bring that back.
    const hasWritten = this.#text !== undefined && !isSameText(this.#text, this.#before);
    if (hasWritten || !args.isFinger()) args.hasClosedPanel = false;
    if (this.signal.aborted) this.machine.dispatch('touch', args);
  }

  /** The text may have been opened during the press: then it goes on. */
  tap(): void {
    if (this.#isPressed && !this.settings.isInWebView) this.goIdle();
  }

  /** The key has ended the double click that opened the text: only a letter belongs there, not a line break by Enter. */
  shortcut(args: ShortcutArgs): void {
    if (args.shortcut.does !== 'write') args.preventOriginal();
  }

  override quit(): void {
    this.goIdle();
  }
}
