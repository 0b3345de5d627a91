import type { SurfacePoint } from '../../foundation/point.ts';
import { pageClock, TimeStuff } from '../../foundation/timers.ts';
import type { MapItem } from '../../model/live/item.ts';
import type { PTopic } from '../../model/live/items/topic.ts';
import { fixUrlPrefix } from '../../model/live/pictures/addresses.ts';
import { selectionAddOrRemove, selectionClear, selectOnly } from '../../model/live/selection.ts';
import { PIndicatorTypeEnum } from '../../model/properties/viewEnums.ts';
import { isAddress, YUrl } from '../../model/records/links.ts';
import type { GestureArgs, HoverArgs, ShortcutArgs, WheelArgs } from '../machine/events.ts';
import { AState } from '../machine/state.ts';

export interface Press {
  readonly start: SurfacePoint;
  /** On the page's clock. */
  readonly time: number;
  /** It has rested for a while. */
  isHeld: boolean;
  /** It has acted: of a tap and its release only the first one does. */
  isOver: boolean;
}

/** Only web pages and mail addresses open from here; links to files, other maps and topics do nothing. */
function addressIn({ url, mail }: YUrl): string[] {
  const [text] = (url ?? mail ?? '').split('\t', 1);
  const address = text && fixUrlPrefix(text);
  return address && isAddress(address) ? [address] : [];
}

/** The map rests. Every press begins here, whether the map may be edited or only be read. */
export abstract class IdleBaseState extends AState {
  /** The last press that began in this very state. */
  protected press: Press | undefined;
  #wasTapped = false;
  /** The first of two taps has closed a text or a panel, which may be all that both were meant for. */
  protected hasClosed = false;

  /** Moves on when something is pressed that has a state of its own. */
  protected pressOn(args: GestureArgs): void {
    const folded = this.mapVC.getCollapseTopic(args.center);
    // The sign for folding comes up beside a topic with the first of two taps, which mean the topic.
    const hasJustCome = args.isFinger() && args.gesture.isSecondTap && !folded?.isFolded;
    if (folded && !hasJustCome) this.go('CollapseTopicInteractionState', folded);
  }

  protected abstract dragTopic(topic: PTopic, press: Press, here: SurfacePoint): void;

  /** A finger has rested before it moved. */
  protected abstract dragHeld(topic: PTopic | null, press: Press, here: SurfacePoint): void;

  /** Gives what a click selects, null for the empty map, and nothing where it has done something else already. */
  protected abstract click(args: GestureArgs): MapItem | null | undefined;

  protected abstract doubleClick(place: SurfacePoint): void;

  /** Runs when a press has acted. */
  protected afterClick(_args: GestureArgs): void {}

  protected hideMenus(_withQuickMenu: boolean): void {
    this.mapVC.setPlaceHolder(null);
    this.mapVC.updateToolTipPosition(null);
  }

  /** The selected item itself was clicked again. */
  protected clickAgain(_args: GestureArgs): void {
    const { map } = this;
    const topic = map.lastSelectedTopic;
    selectionClear(map);
    map.letGo = topic;
  }

  override onExit(): void {
    this.hideMenus(true);
  }

  /** The next press begins anew anyway. */
  override onPressLost(): void {
    this.press = undefined;
  }

  override touch(args: GestureArgs): void {
    const wasFinger = this.settings.actionWasFinger;
    super.touch(args);
    if (!args.gesture.isSecondTap) this.hasClosed = args.hasClosed;
    this.mapVC.zoomMapRemember(args.center);
    this.press = { start: args.center, time: pageClock.now(), isHeld: false, isOver: false };
    this.pressOn(args);
    // A finger may have come down on its menu, which therefore stays until the finger is lifted.
    if (!this.signal.aborted) this.hideMenus(!(wasFinger && args.isFinger()));
  }

  hold(): void {
    if (this.press) this.press.isHeld = true;
  }

  drag(args: GestureArgs): void {
    const { press, mapVC } = this;
    if (!press) return;
    // A finger that has chosen a topic takes it along also when it misses it by a little. Beside others it moves the map.
    const meant = mapVC.getMeantTopic(press.start);
    const topic = meant?.isSelected ? meant : mapVC.getTopic(press.start);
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
    // The first tap has ended another state, so this one stands alone.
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

  /** Opens what an indicator of the topic stands for; false where there is none. */
  protected openIndicator(topic: PTopic, place: SurfacePoint): boolean {
    const part = this.mapVC.tryTapInsideTopicE(topic, place);
    const { page } = this.machina.parts;
    if (part === PIndicatorTypeEnum.link) this.openLink(topic);
    else if (part === PIndicatorTypeEnum.note) {
      selectOnly(this.map, topic);
      TimeStuff.async(() => page.triggerStartNotes());
    } else if (part === PIndicatorTypeEnum.customProperty) this.showProperties(topic);
    else return false;
    return true;
  }

  protected showProperties(topic: PTopic): void {
    selectOnly(this.map, topic);
    this.machina.parts.page.triggerStartCustomProperties(topic.customizeProperties.simpleCustomProperties());
  }

  /** Opens the first link that it can, and answers how many there are. */
  protected openLink(topic: PTopic): number {
    const addresses = YUrl.parseUrls(topic.link.getValue()).flatMap(addressIn);
    if (addresses[0]) this.machina.parts.host.openLink(addresses[0]);
    return addresses.length;
  }

  hovermove(args: HoverArgs): void {
    this.mapVC.updateToolTipPosition(args.center);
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

  /** The table of keys says which of them readers have. */
  shortcut(args: ShortcutArgs): void {
    if (args.shortcut.when === 'always') this.obey(args);
  }
}
