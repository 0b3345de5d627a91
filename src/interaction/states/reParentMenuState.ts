import { Point, type SurfacePoint } from '../../foundation/geometry/point.ts';
import { canHangOn } from '../../model/live/commands/reparent.ts';
import { isAlive, type MapObject } from '../../model/live/item.ts';
import type { Topic } from '../../model/live/items/topic.ts';
import {
  type BranchMove,
  moveWithOffsets,
  movingWith,
  offsetFromDrop,
} from '../../model/live/placement/moveBranch.ts';
import { isAtColumn } from '../../model/live/placement/settleMoved.ts';
import { sideOf } from '../../model/live/placement/siblingOrder.ts';
import { branchWithCallouts } from '../../model/live/walks.ts';
import { hitTestReParentMenu } from '../../view2d/menus/reParentMenu.ts';
import type { GestureArgs, HoverArgs, ShortcutArgs } from '../machine/events.ts';
import { TopicMoveState } from './topicMoveState.ts';

/**
 * A topic was dropped on another one, or covers subtopics of it. A tap on the menu's inner ring or in its middle makes it a child, any
 * other tap only moves it.
 */
export class ReParentMenuState extends TopicMoveState {
  #moving: ReadonlySet<unknown> = new Set();

  constructor(
    protected readonly branchMove: BranchMove,
    private readonly target: Topic,
    private readonly place: SurfacePoint,
    /** The subtopic of the target beside which it was dropped. Null if it was dropped on the target itself. */
    private readonly row: Topic | null,
  ) {
    super();
  }

  protected override get map() {
    return this.target.map;
  }

  /** `DragTopicState` has already saved the places. */
  protected begin(): void {}

  override onEntry(): void {
    this.beforeMove();
    this.map.overlays.reParentMenu = this.onMap(this.place);
    this.machine.parts.ui.onBackendEvent('onNextStep', 'hangOrLay');
    const { root, moveType } = this.branchMove;
    const moving = new Set(movingWith(root, moveType));
    this.#moving = moving;
    this.map.overlays.draggedTopics = moving;
    this.map.overlays.dropTarget = this.target;
  }

  override onExit(): void {
    super.onExit();
    this.machine.parts.ui.onBackendEvent('onNextStep', null);
    this.map.overlays.reParentMenu = null;
    this.toolTip.hide();
  }

  /** Other users can go on while the menu is open, except with the topics that it is about. */
  override isBusyWith(item?: MapObject): boolean {
    return item === this.target || this.#moving.has(item);
  }

  /** Shows the tip of the ring under the pointer. */
  hovermove({ center }: HoverArgs): void {
    this.toolTip.update(center, this.map, this.onMap(center));
  }

  /** The menu stays open until a complete tap. */
  override onPressCancel(): void {}

  tap({ center }: GestureArgs): void {
    const isWanted = hitTestReParentMenu(this.map, this.onMap(center));
    // Another user may have moved the target below the dropped topic meanwhile.
    if (isWanted && canHangOn(this.branchMove.root, this.target))
      this.reParent(this.branchMove, this.target, this.row);
    else this.finish();
  }

  protected override record(): void {
    const { root: topic, moveType, offsets } = this.branchMove;
    if (isAlive(topic))
      moveWithOffsets(topic, topic.box.center.plus(this.#offsetBeside()), moveType, offsets);
    super.record();
  }

  /**
   * A branch that was dropped on a sibling, on something below that, or at the end of their column takes its place there. All others
   * first move to the nearest free place, so that they don't cover the other topic.
   */
  #offsetBeside(): Point {
    const { root, moveType, offsets } = this.branchMove;
    const isWhole = movingWith(root, moveType).length === offsets.size;
    const side = isWhole ? sideOf(root) : [];
    const joinsColumn =
      side.some((sibling) => branchWithCallouts(sibling).includes(this.target)) ||
      isAtColumn(root, side) ||
      (isWhole && root.isFloating && this.target.isFloating);
    return joinsColumn ? new Point() : offsetFromDrop(this.branchMove);
  }

  /** A long press counts as a tap: hands may be slow, and so may the machine. */
  hold(args: GestureArgs): void {
    this.tap(args);
  }

  override quit(): void {
    this.finish();
  }

  /** Moves the topic back to where the drag began. */
  kb_esc_down(): void {
    const { root, oldCenter, moveType, offsets } = this.branchMove;
    moveWithOffsets(root, oldCenter, moveType, offsets);
    this.forgetMove();
    this.goBack();
  }

  /** Most other keys close the menu first, which puts the topic beside the other one. */
  shortcut(args: ShortcutArgs): void {
    this.leaveForShortcut(args);
  }

  kb_ctrl_down(): void {
    this.quit();
  }

  kb_super_down(): void {
    this.quit();
  }
}
