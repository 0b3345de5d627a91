import { type MapPoint, Point, type SurfacePoint } from '../../foundation/geometry/point.ts';
import { NEVER, pageClock } from '../../foundation/timers.ts';
import { createFloatingNear } from '../../model/live/commands/createTopics.ts';
import { boundaryAt, topicAt } from '../../model/live/hitTests.ts';
import { isAlive, isMapItem, type MapItem, type TopicParent } from '../../model/live/item.ts';
import { Relationship } from '../../model/live/items/relationship.ts';
import { Topic } from '../../model/live/items/topic.ts';
import { closeQuickMenu, closeTieMenu, markPlace } from '../../model/live/overlays.ts';
import { selectionAdd, selectOnly } from '../../model/live/selection.ts';
import { IndicatorType, QuickMenuAction } from '../../model/properties/viewEnums.ts';
import { closeLookupMenu, highlightLookupMenu, openLookupMenu } from '../../view2d/menus/lookupMenu.ts';
import {
  highlightQuickMenu,
  isNearQuickMenu,
  isOnItem,
  openQuickMenuNear,
  openQuickMenuOf,
  reopenClickedMenu,
} from '../../view2d/menus/quickMenu.ts';
import { hitTestTieMenu, openTieMenuAt } from '../../view2d/menus/tieMenu.ts';
import {
  handleAt,
  isOnLine,
  nearestTopicAt,
  relationshipAt,
  topicWithFoldSignAt,
} from '../../view2d/menus/underPointer.ts';
import type { GestureArgs, HoverArgs, KeyArgs, ShortcutArgs, WheelArgs } from '../machine/events.ts';
import { IdleBaseState, type Press } from './idleBaseState.ts';

/** Milliseconds that people need to notice the quick menu and press one of its buttons. */
const MENU_NOTICE_TIME = 250;
/** Milliseconds that they need to notice that somebody else has moved a topic, and to go elsewhere. */
const MOVE_NOTICE_TIME = 400;
/** Milliseconds without a move that are a rest of the pointer. */
const REST_TIME = 100;

/** The idle state of maps that may be edited. */
export class IdleState extends IdleBaseState {
  /** Where an item was when a touch opened its quick menu. */
  #menuCenter = new Point();
  /** When hovering opened the menu; while there is none, when the pointer last moved. */
  #menuTime = NEVER;
  /** Where the pointer was then. */
  #hoverPlace: MapPoint | undefined;
  /** The item from which the pointer has set off after a rest or a press. */
  #origin: TopicParent | null = null;
  /** When somebody else last moved a topic. */
  readonly #moveTimes = new WeakMap<TopicParent, number>();
  /** The button or the dot that is pressed: its menu stays open for the state that handles the press. */
  #quickAction = QuickMenuAction.none;
  #isTiePressed = false;

  /** `item` is for a command that may follow, such as `needsToEditTextOnTopic`. */
  constructor(private readonly item?: MapItem | null) {
    super();
  }

  override onEntry(): void {
    const { map } = this;
    openLookupMenu(map);
    const onSelection = () => {
      // The menus that a finger has opened go with the selection, unless it is on one of them now.
      if (map.selectedItems.length === 0 && !this.settings.actionDown) this.quit();
      openLookupMenu(map);
    };
    map.selectionListeners.add(onSelection);
    this.signal.addEventListener('abort', () => map.selectionListeners.delete(onSelection));
    this.whenChanged(({ cause, boxes }) => {
      if (cause === 'sync') for (const topic of boxes.keys()) this.#moveTimes.set(topic, pageClock.now());
      this.#followItems();
    });
  }

  /** Other users may delete or move the item whose menu is open. The menu must not seem to belong to another item. */
  #followItems(): void {
    const { map } = this;
    const { quickMenuItem: item, tieMenuTopic } = map.overlays;
    const { actionWasFinger, actionDown } = this.settings;
    if (isMapItem(item) && !isAlive(item)) closeQuickMenu(map);
    // Only after a touch: the mouse is already on the menu that it has opened.
    else if (item && actionWasFinger && !actionDown && !item.getAnchor().equals(this.#menuCenter))
      this.#showMenuOf(item);
    if (tieMenuTopic && !isAlive(tieMenuTopic)) closeTieMenu(map);
  }

  protected override hideMenus(withQuickMenu: boolean): void {
    super.hideMenus(withQuickMenu);
    if (!this.#isTiePressed) closeTieMenu(this.map);
    if (withQuickMenu && !this.#quickAction) closeQuickMenu(this.map);
    closeLookupMenu(this.map);
  }

  override quit(): void {
    if (!this.settings.actionWasFinger) return;
    closeTieMenu(this.map);
    if (!this.#quickAction) closeQuickMenu(this.map);
  }

  kb_ctrl_down(): void {
    this.go('MultiSelectionState');
  }

  kb_super_down(args: KeyArgs): void {
    args.preventOriginal();
    this.go('MultiSelectionState');
  }

  /** Ctrl may have been pressed before this state was entered. */
  override shortcut(args: ShortcutArgs): void {
    if (this.keys.ctrl || this.keys.super) {
      this.go('MultiSelectionState');
      this.machine.dispatch('shortcut', args);
    } else this.runShortcut(args);
  }

  protected override pressOn(args: GestureArgs): void {
    const { map } = this;
    const { isSecondTap } = args.gesture;
    const place = this.onMap(args.center);
    const underFinger = args.isFinger() ? nearestTopicAt(map, place) : undefined;
    if (!args.isFinger()) reopenClickedMenu(map, place);
    const { quickMenuItem, tieMenuTopic } = map.overlays;
    const searchAction = highlightLookupMenu(map, place);
    // A double tap on a topic: the first tap may have opened the menu under the finger.
    const isOnTopic = isSecondTap && underFinger === quickMenuItem;
    const isForMenu = !isOnTopic && !this.#isMenuInTheWay(place, isSecondTap);
    this.#quickAction = isForMenu ? highlightQuickMenu(map, place) : QuickMenuAction.none;
    // The next move counts as the first one after a rest.
    this.#menuTime = NEVER;
    // The first click of a double click may have shown the dot. Under a finger, the dot may also cover the topic that is meant.
    const meansTieMenu = !this.settings.hideTieMenu && !isSecondTap && !underFinger;
    this.#isTiePressed = meansTieMenu && hitTestTieMenu(map, place);
    const handle = handleAt(map, place);
    if (searchAction) this.go('LookupMenuState', searchAction);
    else if (this.#quickAction) this.go('QuickMenuState', this.#quickAction, quickMenuItem, args.center);
    else if (this.#isTiePressed) this.go('TieMenuState', tieMenuTopic);
    else if (handle) this.go('DragControlPointState', handle);
    else super.pressOn(args);
  }

  protected dragTopic(topic: Topic, { start, time }: Press, here: SurfacePoint): void {
    this.go('PreDragTopicState', start, here, pageClock.now() - time, topic);
  }

  protected dragHeld(topic: Topic | null, press: Press, here: SurfacePoint): void {
    if (!topic) {
      this.go('SelectionRectangleState', press.start);
      return;
    }
    if (!topic.isSelected) selectionAdd(this.map, topic);
    if (this.map.selectedTopics.length === 1) this.dragTopic(topic, press, here);
    else this.go('PreDragSelectionState', press.start, here, topic);
  }

  protected click(args: GestureArgs): MapItem | null | undefined {
    const { center } = args;
    const topic = nearestTopicAt(this.map, this.onMap(center));
    if (topic) {
      if (!this.openIndicator(topic, center)) return topic;
      closeQuickMenu(this.map);
      return undefined;
    }
    return relationshipAt(this.map, this.onMap(center)) ?? this.#clickOnMap(args);
  }

  /** A click on a tie shows its dot; one on the empty map marks the place for a new topic. */
  #clickOnMap(args: GestureArgs): MapItem | null | undefined {
    const { map } = this;
    const place = this.onMap(args.center);
    // A tie that has just come under a resting mouse isn't meant.
    if (!this.settings.hideTieMenu && (args.isFinger() || !args.gesture.isResting)) {
      openTieMenuAt(map, place, args.isFinger());
      const { tieMenuTopic } = map.overlays;
      if (tieMenuTopic && this.#hasJustMoved(tieMenuTopic)) closeTieMenu(map);
      else if (tieMenuTopic) {
        closeQuickMenu(this.map);
        return undefined;
      }
    }
    const boundary = boundaryAt(map, place);
    if (!boundary) {
      markPlace(map, place);
      this.machine.parts.host.onTapOnMap();
    }
    return boundary;
  }

  /** A finger that taps the selected topic again first gets its menu; the next tap clears the selection. */
  protected override clickAgain(args: GestureArgs): void {
    if (!args.isFinger() || this.map.overlays.quickMenuItem) super.clickAgain(args);
  }

  /** Fingers cannot hover: the quick menu comes with the selection, and goes with it. */
  protected override afterClick(args: GestureArgs): void {
    if (this.map.overlays.tieMenuTopic || !args.isFinger()) return;
    closeQuickMenu(this.map);
    if (!this.press?.isHeld) this.forceShowQuickMenu();
  }

  forceShowQuickMenu(): void {
    const topic = this.map.lastSelectedTopic;
    if (!topic) return;
    this.#showMenuOf(topic);
    closeTieMenu(this.map);
  }

  #showMenuOf(item: TopicParent): void {
    openQuickMenuOf(this.map, item);
    this.#menuCenter = item.getAnchor();
  }

  protected doubleClick(center: SurfacePoint): void {
    const place = this.onMap(center);
    const topic = nearestTopicAt(this.map, place);
    const relationship = topic ? null : relationshipAt(this.map, place);
    const part = topic?.box.indicatorAt(place);
    if (part === IndicatorType.none) this.go('AfterTouchReleaseState', 'needsToEditTextOnTopic', topic);
    else if (part === IndicatorType.image) {
      this.go('AfterTouchReleaseState', 'needsToGoToResizeImage', topic);
    } else if (topic) this.go('AfterTouchReleaseState');
    else if (relationship) this.go('AfterTouchReleaseState', 'needsToEditTextOnRelation', relationship);
    else this.go('AfterTouchReleaseState', this.hasClosed ? undefined : 'needsToCreateFloating');
  }

  needsToCreateFloating({ center }: GestureArgs): void {
    this.machine.addForUser(() => createFloatingNear(this.map, this.onMap(center)), { isPointedAt: true });
  }

  needsToEditTextOnTopic(): void {
    this.#editText();
  }

  needsToEditTextOnRelation(): void {
    this.#editText();
  }

  #editText(): void {
    const { item } = this;
    if (!(item instanceof Topic) && !(item instanceof Relationship)) return;
    selectOnly(this.map, item);
    this.go('TypingState', item);
  }

  needsToGoToResizeImage(): void {
    if (!(this.item instanceof Topic)) return;
    selectOnly(this.map, this.item);
    this.go('ResizeImageState', this.item);
  }

  /** Shows and hides what appears only under the pointer: fold signs, and the quick menu at a topic's corner. */
  override hovermove(args: HoverArgs): void {
    const { map } = this;
    const place = this.onMap(args.center);
    highlightLookupMenu(map, place);
    if (!this.#quickAction) {
      // The menu would cover the handle of a relationship, which could then never be dragged.
      if (handleAt(map, place)) closeQuickMenu(map);
      else this.#hoverQuickMenu(place);
      if (map.overlays.quickMenuItem) closeTieMenu(map);
    }
    const isOnMenu = this.#quickAction || map.overlays.quickMenuItem !== null;
    // Part of the fold sign is beside its topic, and must not vanish under the pointer.
    const topic = topicAt(map, place) ?? topicWithFoldSignAt(map, place);
    map.overlays.hoveredTopic = isOnMenu ? null : topic;
    super.hovermove(args);
  }

  /** The menu goes with its topic, away from a resting mouse. */
  override wheel(args: WheelArgs): void {
    super.wheel(args);
    if (this.map.overlays.quickMenu) this.hovermove(args);
  }

  #hoverQuickMenu(place: MapPoint): void {
    const { map } = this;
    const clicked = map.overlays.clickedMenu?.item;
    reopenClickedMenu(map, place);
    if (!map.overlays.quickMenu) {
      openQuickMenuNear(map, place);
      this.#noteHover(place, clicked);
    } else if (isNearQuickMenu(map, place)) highlightQuickMenu(map, place);
    else closeQuickMenu(map);
    // The pointer was probably on its way to what the menu has just covered, so a click is meant for that.
    if (map.overlays.quickMenuItem && this.#isMenuNew && isOnItem(map, place)) closeQuickMenu(map);
  }

  /** `clicked` is the item whose menu the pointer has just left after a click there. */
  #noteHover(place: MapPoint, clicked: TopicParent | undefined): void {
    const { map } = this;
    if (this.#menuAge > REST_TIME) {
      // Each press closes the menu, and the next move opens it again: whoever then presses once more means its buttons.
      const pressed = clicked ?? (this.#menuTime === NEVER ? map.overlays.quickMenuItem : null);
      this.#origin = topicAt(map, this.#hoverPlace ?? place) ?? pressed;
    }
    this.#hoverPlace = place;
    this.#menuTime = pageClock.now();
  }

  /** Whether somebody else has moved the item, and people here can't have noticed it yet. */
  #hasJustMoved(item: TopicParent): boolean {
    return pageClock.now() - (this.#moveTimes.get(item) ?? NEVER) < MOVE_NOTICE_TIME;
  }

  get #menuAge(): number {
    return pageClock.now() - this.#menuTime;
  }

  get #isMenuNew(): boolean {
    return this.#menuAge < MENU_NOTICE_TIME;
  }

  /**
   * Whether hovering has just opened the menu over what a press is meant for. Before people can have seen a menu, they only press
   * that of the selected topic, or of the item from which they come, and they don't expect it where somebody else moves it. The
   * second click of a double click means what the first one did.
   */
  #isMenuInTheWay(place: MapPoint, isDoubleClick: boolean): boolean {
    const { map } = this;
    const item = map.overlays.quickMenuItem;
    if (!item) return false;
    if (this.#hasJustMoved(item)) return this.#menuAge < MOVE_NOTICE_TIME;
    const isFromItem = item === this.#origin && !isDoubleClick && !isOnLine(map, place);
    return this.#isMenuNew && item !== map.lastSelectedTopic && !isFromItem;
  }
}
