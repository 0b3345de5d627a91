import { Point, type SurfacePoint } from '../../foundation/geometry/point.ts';
import { pageClock } from '../../foundation/timers.ts';
import { isAlive, isMapItem, type MapItem, type TopicHost } from '../../model/live/item.ts';
import { Relationship } from '../../model/live/items/relationship.ts';
import { Topic } from '../../model/live/items/topic.ts';
import { selectionAdd, selectOnly } from '../../model/live/selection.ts';
import { IndicatorType, LookupMenuAction, QuickMenuAction } from '../../model/properties/viewEnums.ts';
import type { GestureArgs, HoverArgs, KeyArgs, ShortcutArgs } from '../machine/events.ts';
import { IdleBaseState, type Press } from './idleBaseState.ts';

/** Milliseconds that people need to notice the quick menu and press one of its buttons. */
const MENU_NOTICE_TIME = 250;

/** The idle state of maps that may be edited. */
export class IdleState extends IdleBaseState {
  /** The item whose quick menu is shown. */
  #menuItem: TopicHost | null = null;
  /** Where that item was when a touch opened the menu. */
  #menuCenter = new Point();
  /** When hovering opened the menu. */
  #menuTime = 0;
  /** The topic whose tie shows a dot. A click on the dot detaches the topic. */
  #tieTopic: Topic | null = null;
  /** The button or the dot that is pressed: its menu stays open for the state that handles the press. */
  #quickAction = QuickMenuAction.none;
  #isTiePressed = false;

  /** `item` is for a command that may follow, such as `needsToEditTextOnTopic`. */
  constructor(private readonly item?: MapItem | null) {
    super();
  }

  override onEntry(): void {
    const offerSearch = () => this.view.offerLookupMenu(LookupMenuAction.none);
    offerSearch();
    this.signal.addEventListener('abort', this.view.onSelectionChanged(offerSearch));
    this.whenChanged(() => this.#followItems());
  }

  /** Other users may delete or move the item whose menu is open. The menu must not seem to belong to another item. */
  #followItems(): void {
    // The overlay is checked too, because clearing the selection hides the menu without a call to this state.
    const item = this.map.overlays.quickMenu && this.#menuItem;
    const { actionWasFinger, actionDown } = this.settings;
    if (isMapItem(item) && !isAlive(item)) this.#hideQuickMenu();
    // Only after a touch: the mouse is already on the menu that it has opened.
    else if (item && actionWasFinger && !actionDown && !item.getAnchor().equals(this.#menuCenter))
      this.#showMenuOf(item);
    if (this.#tieTopic && !isAlive(this.#tieTopic)) this.#hideTieMenu();
  }

  protected override hideMenus(withQuickMenu: boolean): void {
    super.hideMenus(withQuickMenu);
    if (!this.#isTiePressed) this.#hideTieMenu();
    if (withQuickMenu && !this.#quickAction) this.#hideQuickMenu();
    this.view.hideLookupMenu();
  }

  #hideTieMenu(): void {
    this.view.setTieMenuPos(null);
    this.#tieTopic = null;
  }

  #hideQuickMenu(): void {
    this.view.setQuickMenuPos(null);
    this.#menuItem = null;
  }

  override quit(): void {
    if (!this.settings.actionWasFinger) return;
    this.#hideTieMenu();
    if (!this.#quickAction) this.#hideQuickMenu();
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
    const { view } = this;
    const { center: place, gesture } = args;
    const searchAction = view.hitTestLookupMenu(place);
    // A double tap on a topic: the first tap may have opened the menu under the finger.
    const isOnTopic = gesture.isSecondTap && args.isFinger() && view.getMeantTopic(place) === this.#menuItem;
    // A click on a line: hovering may just have opened a menu over it. Only the selected topic's menu is expected there.
    const isOnLine = this.#isMenuNew && this.#menuItem !== this.map.lastSelectedTopic && view.isOnLine(place);
    this.#quickAction = isOnTopic || isOnLine ? QuickMenuAction.none : view.highlightQuickMenuButton(place);
    // The first click of a double click may have shown the dot. Under a finger, the dot may also cover the topic that is meant.
    const meansTieMenu = !gesture.isSecondTap && !(args.isFinger() && view.getMeantTopic(place));
    this.#isTiePressed = !this.settings.hideTieMenu && meansTieMenu && view.hitTestTieMenu(place);
    const handle = view.getHandle(place);
    if (searchAction) this.go('LookupMenuState', searchAction);
    else if (this.#quickAction) this.go('QuickMenuState', this.#quickAction, this.#menuItem, place);
    else if (this.#isTiePressed) this.go('TieMenuState', this.#tieTopic);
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
    const { view } = this;
    const { center } = args;
    const topic = view.getMeantTopic(center);
    if (topic) {
      if (!this.openIndicator(topic, center)) return topic;
      this.#hideQuickMenu();
      return undefined;
    }
    return view.getRelationship(center) ?? this.#clickOnMap(args);
  }

  /** A click on a tie shows its dot; one on the empty map marks the place for a new topic. */
  #clickOnMap(args: GestureArgs): MapItem | null | undefined {
    const { view } = this;
    if (!this.settings.hideTieMenu) {
      this.#tieTopic = view.showTieMenuNear(args.center, args.isFinger());
      if (this.#tieTopic) {
        this.#hideQuickMenu();
        return undefined;
      }
    }
    const boundary = view.getBoundary(args.center);
    if (!boundary) {
      view.setPlaceMark(args.center);
      this.machine.parts.host.onTapOnMap();
    }
    return boundary;
  }

  /** A finger that taps the selected topic again first gets its menu; the next tap clears the selection. */
  protected override clickAgain(args: GestureArgs): void {
    if (!args.isFinger() || this.#menuItem) super.clickAgain(args);
  }

  /** Fingers cannot hover: the quick menu comes with the selection, and goes with it. */
  protected override afterClick(args: GestureArgs): void {
    if (this.#tieTopic || !args.isFinger()) return;
    this.#hideQuickMenu();
    if (!this.press?.isHeld) this.forceShowQuickMenu();
  }

  forceShowQuickMenu(): void {
    const topic = this.map.lastSelectedTopic;
    if (!topic) return;
    this.#showMenuOf(topic);
    this.#hideTieMenu();
  }

  #showMenuOf(item: TopicHost): void {
    this.#menuItem = this.view.showQuickMenuOf(item);
    this.#menuCenter = item.getAnchor();
  }

  protected doubleClick(place: SurfacePoint): void {
    const { view } = this;
    const topic = view.getMeantTopic(place);
    const relationship = topic ? null : view.getRelationship(place);
    const part = topic && view.tryTapInsideTopicE(topic, place);
    if (part === IndicatorType.none) this.go('AfterTouchReleaseState', 'needsToEditTextOnTopic', topic);
    else if (part === IndicatorType.image) {
      this.go('AfterTouchReleaseState', 'needsToGoToResizeImage', topic);
    } else if (topic) this.go('AfterTouchReleaseState');
    else if (relationship) this.go('AfterTouchReleaseState', 'needsToEditTextOnRelation', relationship);
    else this.go('AfterTouchReleaseState', this.hasClosed ? undefined : 'needsToCreateFloating');
  }

  needsToCreateFloating({ center }: GestureArgs): void {
    selectOnly(this.map, this.view.createFloatingNear(center));
    this.machine.parts.page.maybeOpenKeyboardWhenUserCreatedTopic();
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

  /** Shows and hides what appears only under the pointer: collapse signs, and the quick menu at a topic's corner. */
  override hovermove(args: HoverArgs): void {
    const { view } = this;
    view.hitTestLookupMenu(args.center);
    if (!this.#quickAction) {
      // The menu would cover the handle of a relationship, which could then never be dragged.
      if (view.getHandle(args.center)) this.#hideQuickMenu();
      else this.#hoverQuickMenu(args.center);
      if (this.#menuItem) this.#hideTieMenu();
    }
    const isOnMenu = this.#quickAction || this.#menuItem !== null;
    // Part of the collapse sign is beside its topic, and must not vanish under the pointer.
    const topic = view.getTopic(args.center) ?? view.getCollapseTopic(args.center);
    this.map.overlays.hoveredTopic = isOnMenu ? null : topic;
    super.hovermove(args);
  }

  #hoverQuickMenu(place: SurfacePoint): void {
    const before = this.#menuItem;
    this.#menuItem = this.view.showQuickMenuNear(place, before);
    if (!before) this.#menuTime = pageClock.now();
    if (this.#menuItem && this.#isMenuNew && this.#isCovering(place)) this.#hideQuickMenu();
  }

  get #isMenuNew(): boolean {
    return pageClock.now() - this.#menuTime < MENU_NOTICE_TIME;
  }

  /**
   * Whether a menu that has just opened covers a topic, a label or a collapse sign at this place. The pointer was probably on
   * its way there, so a click is meant for that.
   */
  #isCovering(place: SurfacePoint): boolean {
    const { view } = this;
    return view.getTopic(place) !== null || view.isOnLabel(place) || view.getCollapseTopic(place) !== null;
  }
}
