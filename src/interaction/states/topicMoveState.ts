import { bringCallouts } from '../../model/live/commands/bringCallouts.ts';
import { followHeights } from '../../model/live/commands/followHeights.ts';
import { joinColumn } from '../../model/live/commands/joinColumn.ts';
import {
  centersBefore,
  type DragTopicValues,
  movingWith,
  turnWithHand,
} from '../../model/live/commands/moveBranch.ts';
import { switch_Topic_Parent } from '../../model/live/commands/reparent.ts';
import { edit } from '../../model/live/edit.ts';
import { isAlive } from '../../model/live/item.ts';
import type { PTopic } from '../../model/live/items/topic.ts';
import { TRMainNameEnum } from '../../model/properties/edits.ts';
import { MovingState } from './movingState.ts';

/** One topic is on its way, with what moves along: it ends where it is dropped, or under another topic. */
export abstract class TopicMoveState extends MovingState {
  /** Known from the first move on. */
  protected abstract readonly values: DragTopicValues | undefined;

  protected record(): void {
    const { values } = this;
    if (!values) return;
    const { lastSelected: topic, oldPoint, moveType, deltas } = values;
    if (!isAlive(topic)) return;
    edit(this.map, TRMainNameEnum.method_Switch_Topic_Position, (step) => {
      step.addMethod(topic, [oldPoint, String(moveType), topic.box.center]);
      turnWithHand(step, values);
      const before = centersBefore(values);
      bringCallouts(step, this.map, before);
      followHeights([topic]);
      // What has stayed behind would take up all the room between, and be moved with it.
      if (movingWith(topic, moveType).length === deltas.size) joinColumn(step, [topic], before);
    });
  }

  /** The step of the new parent tells of the move too. */
  protected reParent(values: DragTopicValues, target: PTopic): void {
    this.handMoveOver();
    switch_Topic_Parent(values, target);
    // Its new place is not the one that was pointed at.
    this.mapVC.bringIntoSight(values.lastSelected);
    this.finish();
  }
}
