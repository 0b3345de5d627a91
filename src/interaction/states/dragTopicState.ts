import { backEaseOut } from '../../foundation/easing.ts';
import type { Point, SurfacePoint } from '../../foundation/geometry/point.ts';
import { canHangOn } from '../../model/live/commands/reparent.ts';
import { topicBeneath } from '../../model/live/hitTests.ts';
import type { Topic } from '../../model/live/items/topic.ts';
import { type BranchMove, movingWith, offsetsFromRoot } from '../../model/live/placement/moveBranch.ts';
import { rowBeneath } from '../../model/live/placement/rowBeneath.ts';
import { MoveType } from '../../model/properties/viewEnums.ts';
import type { GestureArgs, WheelArgs } from '../machine/events.ts';
import type { HeldKeys } from '../machine/stateMachineParts.ts';
import { TopicGroup } from './topicGroup.ts';
import { TopicMoveState } from './topicMoveState.ts';

/** After a longer press, in milliseconds, a topic moves without its branch. */
const LONG_PRESS = 1250;
/** How far a swipe throws the topic, in page pixels. It flies a tenth too far and swings back. */
const GLIDE_DISTANCE = 300;

/** The pressed topic follows the pointer, and may be dropped on another one. */
export class DragTopicState extends TopicMoveState {
  protected branchMove: BranchMove | undefined;
  #group: TopicGroup | undefined;
  /** The offset from the pointer to the topic's middle. */
  #grabOffset: Point | undefined;
  readonly #moveType: MoveType;
  /** A topic dropped on another one becomes its child at once; otherwise a menu asks first. */
  readonly #canReparent: boolean;

  /** The keys that are held now decide what moves, even if they are released during the drag. */
  constructor(
    private readonly topic: Topic,
    private readonly press: SurfacePoint,
    holdTime: number,
    { space, shift }: HeldKeys,
  ) {
    super();
    const isFree = space || holdTime > LONG_PRESS;
    const freeMove = shift ? MoveType.topicWithCallouts : MoveType.topicOnly;
    this.#moveType = isFree ? freeMove : MoveType.branchWithCallouts;
    this.#canReparent = shift && !isFree;
  }

  protected override get map() {
    return this.topic.map;
  }

  protected begin(): void {
    const { topic } = this;
    // Set only once: an undo during the drag makes `begin` run again, but the pointer holds the topic at the same point.
    this.#grabOffset ??= topic.box.center.minus(this.onMap(this.press));
    const moving = movingWith(topic, this.#moveType);
    this.#group = new TopicGroup(topic.box.center.minus(this.#grabOffset), moving);
    this.map.overlays.draggedTopics = new Set(moving);
    this.branchMove = {
      root: topic,
      oldCenter: topic.box.center,
      moveType: this.#moveType,
      offsets: offsetsFromRoot(topic),
    };
  }

  drag({ center }: GestureArgs): void {
    this.viewport.panNearEdge(center);
    this.#moveTo(center);
    this.map.overlays.dropTarget = this.#dropAt(center)?.target ?? null;
  }

  /** The topic under the pointer, or the parent of a row that the dragged one covers, if it can become a child there. */
  #dropAt(pointer: SurfacePoint): { target: Topic; row: Topic | null } | null {
    const point = this.onMap(pointer);
    const beneath = topicBeneath(this.topic, point);
    const row = beneath ? null : rowBeneath(this.topic);
    const target = beneath ?? row?.parentTopic ?? row;
    return target && canHangOn(this.topic, target) ? { target, row } : null;
  }

  swipe(args: GestureArgs): void {
    this.glide(args, GLIDE_DISTANCE, backEaseOut, (point) => {
      this.#group?.moveTo(point);
      // A quick finger easily throws a topic out of view. On a phone, it would seem to be deleted.
      if (args.isFinger())
        this.#group?.moveTo(point.plus(this.viewport.offsetIntoSight(this.topic.box.rect)));
    });
  }

  dragend({ center }: GestureArgs): void {
    this.#moveTo(center);
    const drop = this.#dropAt(center);
    if (!this.branchMove || !drop) this.finish();
    else if (this.#canReparent) this.reParent(this.branchMove, drop.target, drop.row);
    else {
      this.forgetMove();
      this.go('ReParentMenuState', this.branchMove, drop.target, center, drop.row);
    }
  }

  wheel(args: WheelArgs): void {
    this.zoomByWheel(args);
  }

  #moveTo(pointer: SurfacePoint): void {
    this.beforeMove();
    this.#group?.moveTo(this.onMap(pointer));
  }
}
