import type { SurfacePoint } from '../../foundation/geometry/point.ts';
import { afterThisEvent, pageClock } from '../../foundation/timers.ts';
import { topicAt } from '../../model/live/hitTests.ts';
import type { MapItem } from '../../model/live/item.ts';
import type { Topic } from '../../model/live/items/topic.ts';
import { setPlaceMark } from '../../model/live/overlays.ts';
import { completeAddress } from '../../model/live/pictures/addresses.ts';
import { selectionAddOrRemove, selectionClear, selectOnly } from '../../model/live/selection.ts';
import { IndicatorType } from '../../model/properties/viewEnums.ts';
import { isAddress, LinkTarget, withoutEscapes } from '../../model/records/links.ts';
import { nearestTopicAt, topicWithFoldSignAt } from '../../view2d/menus/underPointer.ts';
import type { GestureArgs, HoverArgs, ShortcutArgs, WheelArgs } from '../machine/events.ts';
import { InteractionState } from '../machine/state.ts';

export interface Press {
  readonly start: SurfacePoint;
  /** On the page's clock. */
  readonly time: number;
  /** The press has lasted long enough for a hold. */
  isHeld: boolean;
  /** The press has been handled. Each tap is followed by a release, which must not act again. */
  isOver: boolean;
}

/** Only web pages and mail addresses open from here; links to files, other maps and topics do nothing. */
function addressIn({ url, mail }: LinkTarget): string[] {
  const [text] = (url ?? mail ?? '').split('\t', 1);
  const address = text && completeAddress(text);
  return address && isAddress(address) ? [withoutEscapes(address)] : [];
}

/** The base of the idle states, for editing and for reading. Every press begins here. */
export abstract class IdleBaseState extends InteractionState {
  /** The last press that began in this very state. */
  protected press: Press | undefined;
  #wasTapped = false;
  /**
   * The first tap has closed a panel, or a finger a text in which nothing was written. A second tap may be meant for that too, so it must
   * not create a topic.
   */
  protected hasClosed = false;

  /** Enters another state if the press is on something that has its own, such as a fold sign. */
  protected pressOn(args: GestureArgs): void {
    const topic = topicWithFoldSignAt(this.map, this.onMap(args.center));
    // The first tap on a topic may show its fold sign under the finger. The second one is still meant for the topic.
    const hasJustCome = args.isFinger() && args.gesture.isSecondTap && !topic?.isFolded;
    if (topic && !hasJustCome) this.go('FoldTopicState', topic);
  }

  protected abstract dragTopic(topic: Topic, press: Press, here: SurfacePoint): void;

  /** Handles a drag by a finger that was held still before it moved. */
  protected abstract dragHeld(topic: Topic | null, press: Press, here: SurfacePoint): void;

  /** Returns the item that a click selects, null for the empty map, or undefined if the click has already done something else. */
  protected abstract click(args: GestureArgs): MapItem | null | undefined;

  protected abstract doubleClick(place: SurfacePoint): void;

  /** Runs after a press has been handled. */
  protected afterClick(_args: GestureArgs): void {}

  protected hideMenus(_withQuickMenu: boolean): void {
    setPlaceMark(this.map, null);
    this.toolTip.hide();
  }

  /** The selected item itself was clicked again. */
  protected clickAgain(_args: GestureArgs): void {
    const { map } = this;
    const topic = map.lastSelectedTopic;
    selectionClear(map);
    map.userState.justDeselected = topic;
    map.userState.deselectedAt = pageClock.now();
  }

  override onExit(): void {
    this.hideMenus(true);
  }

  /** Stays in this state, ready for the next press. */
  override onPressCancel(): void {
    this.press = undefined;
  }

  override touch(args: GestureArgs): void {
    const wasFinger = this.settings.actionWasFinger;
    super.touch(args);
    if (!args.gesture.isSecondTap) this.hasClosed = args.hasClosedPanel;
    this.viewport.zoomMapRemember(this.onMap(args.center));
    this.press = { start: args.center, time: pageClock.now(), isHeld: false, isOver: false };
    this.pressOn(args);
    // After a touch, the quick menu stays until the finger is lifted: the finger may be on it.
    if (!this.signal.aborted) this.hideMenus(!(wasFinger && args.isFinger()));
  }

  hold(): void {
    if (this.press) this.press.isHeld = true;
  }

  drag(args: GestureArgs): void {
    const { map, press } = this;
    if (!press) return;
    // A selected topic is dragged even if the press has just missed it. A press beside any other topic pans the map.
    const start = this.onMap(press.start);
    const meant = nearestTopicAt(map, start);
    const topic = meant?.isSelected ? meant : topicAt(map, start);
    if (press.isHeld && args.isFinger()) this.dragHeld(topic, press, args.center);
    else if (topic) this.dragTopic(topic, press, args.center);
    else this.go('PrePanMapState', press.start, args.center);
  }

  tap(args: GestureArgs): void {
    this.#wasTapped = true;
    this.#endPress(args);
  }

  override release(args: GestureArgs): void {
    super.release(args);
    if (this.press) this.#endPress(args);
  }

  doubletap(args: GestureArgs): void {
    // Ignored unless this state had the first tap too: that one may only have ended another state.
    if (this.#wasTapped) this.doubleClick(args.center);
    else if (this.press) this.press.isOver = true;
  }

  #endPress(args: GestureArgs): void {
    if (this.press?.isOver) return;
    if (this.press) this.press.isOver = true;
    const item = this.click(args);
    if (item !== undefined) this.#select(item, args);
    this.afterClick(args);
  }

  /** A long press adds to the selection, or takes from it. */
  #select(item: MapItem | null, args: GestureArgs): void {
    if (!item) selectionClear(this.map);
    else if (this.press?.isHeld) selectionAddOrRemove(this.map, item);
    else if (item === this.map.lastSelectedTopic) this.clickAgain(args);
    else selectOnly(this.map, item);
  }

  /** Opens the link, note or properties whose indicator is at this place. Returns false if there is none. */
  protected openIndicator(topic: Topic, place: SurfacePoint): boolean {
    const part = topic.box.indicatorAt(this.onMap(place));
    const { ui } = this.machine.parts;
    if (part === IndicatorType.link) this.openLink(topic);
    else if (part === IndicatorType.note) {
      selectOnly(this.map, topic);
      afterThisEvent(() => ui.triggerStartNotes());
    } else if (part === IndicatorType.customProperty) this.showProperties(topic);
    else return false;
    return true;
  }

  protected showProperties(topic: Topic): void {
    selectOnly(this.map, topic);
    this.machine.parts.ui.onBackendEvent('doStartCustomProperties', topic.propertyList.forUi());
  }

  /** Opens the topic's first link to a web page or mail address, and returns how many such links it has. */
  protected openLink(topic: Topic): number {
    const addresses = LinkTarget.parseUrls(topic.link.getValue()).flatMap(addressIn);
    if (addresses[0]) this.machine.parts.host.openLink(addresses[0]);
    return addresses.length;
  }

  hovermove(args: HoverArgs): void {
    this.toolTip.update(args.center, this.map, this.onMap(args.center));
  }

  pinchin(args: GestureArgs): void {
    this.go('PinchToZoomState', args);
  }

  pinchout(args: GestureArgs): void {
    this.go('PinchToZoomState', args);
  }

  wheel(args: WheelArgs): void {
    this.zoomByWheel(args);
  }

  /** In read-only maps, only the shortcuts marked "always" work. */
  shortcut(args: ShortcutArgs): void {
    if (args.shortcut.when === 'always') this.runShortcut(args);
  }
}
