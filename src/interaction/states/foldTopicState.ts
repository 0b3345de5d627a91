import { toggleFolded } from '../../model/live/commands/fold.ts';
import type { Topic } from '../../model/live/items/topic.ts';
import { selectOnly } from '../../model/live/selection.ts';
import type { GestureArgs } from '../machine/events.ts';
import { InteractionState } from '../machine/state.ts';

/** The fold sign of a topic is pressed. */
export class FoldTopicState extends InteractionState {
  constructor(private readonly topic: Topic) {
    super();
  }

  override onEntry(): void {
    if (!this.topic.isSelected) selectOnly(this.map, this.topic);
  }

  /** Does nothing, so that a drag that begins on the sign moves neither topic nor map. */
  drag(): void {}

  tap(): void {
    toggleFolded(this.topic);
  }

  override release(args: GestureArgs): void {
    super.release(args);
    this.goIdle();
  }
}
