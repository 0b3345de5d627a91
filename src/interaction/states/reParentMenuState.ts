import type { SurfacePoint } from '../../foundation/point.ts';
import { wayOffOthers } from '../../model/live/clearance/wayOffOthers.ts';
import { type DragTopicValues, move, movingWith } from '../../model/live/commands/moveBranch.ts';
import { canHangOn } from '../../model/live/commands/reparent.ts';
import { type IMapItem, isAlive } from '../../model/live/item.ts';
import type { PTopic } from '../../model/live/items/topic.ts';
import type { GestureArgs, HoverArgs, ShortcutArgs } from '../machine/events.ts';
import { TopicMoveState } from './topicMoveState.ts';

/** A topic lies on another one: a tap on the inner ring hangs it there, any other puts it beside. */
export class ReParentMenuState extends TopicMoveState {
  #moving: ReadonlySet<unknown> = new Set();

  constructor(
    protected readonly values: DragTopicValues,
    private readonly target: PTopic,
    private readonly place: SurfacePoint,
  ) {
    super();
  }

  protected override get map() {
    return this.target.map;
  }

  /** The drag has noted it. */
  protected begin(): void {}

  override onEntry(): void {
    this.move();
    this.mapVC.setReParentMenuPos(this.mapVC.inverseTransform(this.place));
    this.machina.parts.page.tellNextStep('hangOrLay');
    const { lastSelected, moveType } = this.values;
    const moving = new Set(movingWith(lastSelected, moveType));
    this.#moving = moving;
    this.map.overlays.inHand = moving;
    this.map.overlays.dropTarget = this.target;
  }

  override onExit(): void {
    super.onExit();
    this.machina.parts.page.tellNextStep(null);
    this.mapVC.setReParentMenuPos(null);
    this.mapVC.updateToolTipPosition(null);
  }

  /** Others go on while the question stands: only what it is about has to stay. */
  override holds(item?: IMapItem): boolean {
    return item === this.target || this.#moving.has(item);
  }

  /** Each ring says what it does. */
  hovermove({ center }: HoverArgs): void {
    this.mapVC.updateToolTipPosition(center);
  }

  /** The rings wait for a whole tap. */
  override onPressLost(): void {}

  tap({ center }: GestureArgs): void {
    const isWanted = this.mapVC.hitTestReParentMenu(center);
    // Somebody else may have hung the one on the other meanwhile.
    if (isWanted && canHangOn(this.values.lastSelected, this.target)) this.reParent(this.values, this.target);
    else this.finish();
  }

  /** Both topics have to be read, so the one goes to the nearest free place beside what it lies on. */
  protected override record(): void {
    const { lastSelected: topic, moveType, deltas } = this.values;
    if (isAlive(topic)) {
      const way = wayOffOthers(movingWith(topic, moveType));
      move(topic, topic.box.center.plus(way), moveType, deltas);
    }
    super.record();
  }

  /** Slow hands, and those on a busy machine, press for longer than a tap. */
  hold(args: GestureArgs): void {
    this.tap(args);
  }

  override quit(): void {
    this.finish();
  }

  /** Takes the drop back. */
  kb_esc_down(): void {
    const { lastSelected, oldPoint, moveType, deltas } = this.values;
    move(lastSelected, oldPoint, moveType, deltas);
    this.handMoveOver();
    this.goHome();
  }

  /** Other keys answer the question first, as if the topic had been left where it is. */
  shortcut(args: ShortcutArgs): void {
    this.giveUpFor(args);
  }

  kb_ctrl_down(): void {
    this.quit();
  }

  kb_super_down(): void {
    this.quit();
  }
}
