import { reparentDragged } from '../../model/live/commands/reparent.ts';
import { edit } from '../../model/live/edit.ts';
import { isAlive } from '../../model/live/item.ts';
import type { Topic } from '../../model/live/items/topic.ts';
import {
  type BranchMove,
  centersBefore,
  mirrorAfterMove,
  movingWith,
  recordMove,
} from '../../model/live/placement/moveBranch.ts';
import { settleMoved } from '../../model/live/placement/settleMoved.ts';
import { EditKind } from '../../model/properties/edits.ts';
import { MovingState } from './movingState.ts';

/** Moves one topic, with everything that moves along, to a new place or to a new parent. */
export abstract class TopicMoveState extends MovingState {
  /** Undefined before the first move. */
  protected abstract readonly branchMove: BranchMove | undefined;

  protected record(): void {
    const { branchMove } = this;
    if (!branchMove) return;
    const { root: topic, oldCenter, moveType, offsets } = branchMove;
    if (!isAlive(topic)) return;
    edit(this.map, EditKind.method_Switch_Topic_Position, (step) => {
      recordMove(step, topic, oldCenter, moveType);
      mirrorAfterMove(step, branchMove);
      // Children left behind would claim all the space up to the topic, and be moved too.
      const isWhole = movingWith(topic, moveType).length === offsets.size;
      settleMoved(step, this.map, [topic], centersBefore(branchMove), isWhole ? [topic] : []);
    });
  }

  /** Makes `target` the parent. The undo step for this includes the move. With `row`, the topic stays beside that subtopic. */
  protected reParent(branchMove: BranchMove, target: Topic, row: Topic | null): void {
    this.forgetMove();
    reparentDragged(branchMove, target, row);
    // The new parent gives it another place than the one where it was dropped.
    this.viewport.bringTopicIntoSight(branchMove.root);
    this.finish();
  }
}
