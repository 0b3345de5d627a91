import { randomPointLeftFirst } from '../../foundation/geometry/numbers.ts';
import type { SurfacePoint } from '../../foundation/geometry/point.ts';
import { afterThisEvent } from '../../foundation/timers.ts';
import { createRelationship } from '../../model/live/commands/createLines.ts';
import { createFloatingNear } from '../../model/live/commands/createTopics.ts';
import { group } from '../../model/live/edit.ts';
import { topicAt } from '../../model/live/hitTests.ts';
import { isMapItem, isTopic, type MapItem, type TopicParent } from '../../model/live/item.ts';
import { closeQuickMenu } from '../../model/live/overlays.ts';
import { selectOnly } from '../../model/live/selection.ts';
import { QuickMenuAction } from '../../model/properties/viewEnums.ts';
import { isNearQuickMenu, noteClickedMenu, reopenClickedMenu } from '../../view2d/menus/quickMenu.ts';
import type { GestureArgs } from '../machine/events.ts';
import { InteractionState } from '../machine/state.ts';

/**
 * How far from the press a topic is created as the other end of a new relationship. In surface pixels: on a phone these are
 * smaller, like its window.
 */
const NEW_TOPIC_DISTANCE = 400;

/** A button of an item's quick menu is pressed. It acts at the release; a drag creates something where it ends. */
export class QuickMenuState extends InteractionState {
  /** The item that was selected before: a new relationship starts there. */
  #previous: MapItem | null = null;
  /** Shift was held at the press. Quick hands press it before the release, for the first letter of the new text. */
  #hasShift = false;

  constructor(
    private readonly action: QuickMenuAction,
    private readonly item: TopicParent | null,
    private readonly press: SurfacePoint,
  ) {
    super();
  }

  override onEntry(): void {
    if (this.action === QuickMenuAction.none || !this.item) {
      this.goIdle();
      return;
    }
    this.#previous = this.map.lastSelectedItem;
    this.#hasShift = this.keys.shift;
    selectOnly(this.map, this.item);
    if (isMapItem(this.item)) this.whenDeleted(this.item, () => this.onPressCancel());
  }

  /** Hides the menu, which would otherwise stay with buttons that do nothing. */
  override onPressCancel(): void {
    closeQuickMenu(this.map);
    this.goIdle();
  }

  drag({ center }: GestureArgs): void {
    const { action, item, press } = this;
    // A shaky hand may slip, and still means a click.
    if (!isMapItem(item) || isNearQuickMenu(this.map, this.onMap(center))) return;
    if (action === QuickMenuAction.createTopicByDrag) this.go('PreDragCreateTopicState', press, center, item);
    else if (action === QuickMenuAction.createRelationshipByDrag) {
      this.go('PreDragCreateRelationshipState', press, center, item);
    } else if (isTopic(item) && topicAt(this.map, this.onMap(press)) === item) {
      // The options button covers much of a short topic. Nobody drags the button.
      closeQuickMenu(this.map);
      this.go('PreDragTopicState', press, center, 0, item);
    } else this.go('PreDragMenuOptionsState', press, center);
  }

  override release(args: GestureArgs): void {
    super.release(args);
    const { action, item, map } = this;
    const { clickedMenu: before } = map.overlays;
    // Whoever has selected another item since then wants to connect that one.
    const isSameAgain = before?.action === action && before.selected === this.#previous;
    // The options button lies on its topic, which the next click is meant for.
    if (args.isFinger() || action === QuickMenuAction.menuOptions) map.overlays.clickedMenu = null;
    else noteClickedMenu(map, action, this.onMap(args.center));
    closeQuickMenu(map);
    if (!isMapItem(item)) this.goIdle();
    else if (action === QuickMenuAction.menuOptions) this.#showOptions(item, args);
    else {
      const { commands } = this.machine;
      this.goIdle();
      if (action === QuickMenuAction.createTopicByDrag) {
        if (this.#hasShift) commands.addCallout(map);
        else commands.addTopic(map);
      } else if (isSameAgain && args.gesture.isSecondTap) selectOnly(map, this.#previous);
      else this.#createRelationship(item, isSameAgain ? item : this.#previous);
      const { clickedMenu } = map.overlays;
      if (clickedMenu) clickedMenu.selected = map.lastSelectedItem;
      if (this.machine.isIdle) reopenClickedMenu(map, this.onMap(args.center));
    }
  }

  /** Connects the item selected before with this one. If there is no other, connects it with a new floating topic. */
  #createRelationship(item: MapItem, previous: MapItem | null): void {
    const { map } = this;
    const start = previous ?? item;
    if (!isTopic(start) && !isTopic(item)) return;
    if (start === item) {
      const place = this.onMap(randomPointLeftFirst(this.press, NEW_TOPIC_DISTANCE));
      const createEnd = () => {
        const end = createFloatingNear(map, place);
        createRelationship(map, item, end);
        return end;
      };
      this.machine.addForUser(() => group(map, createEnd));
      return;
    }
    const relationship = createRelationship(map, start, item);
    if (this.#hasShift) createRelationship(map, item, start);
    selectOnly(map, relationship ?? item);
  }

  /** In a native app, the options button edits the topic's text; in a page, it opens the notes. */
  #showOptions(item: MapItem, args: GestureArgs): void {
    const { ui } = this.machine.parts;
    if (!this.settings.isInWebView) {
      this.goIdle();
      afterThisEvent(() => ui.triggerStartNotes());
    } else if (isTopic(item)) {
      this.goIdle(item);
      this.machine.process('needsToEditTextOnTopic', args);
    } else this.goIdle();
  }
}
