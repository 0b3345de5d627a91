import type { PTopic } from '../../model/live/items/topic.ts';
import type { GestureArgs } from '../machine/events.ts';
import { AState } from '../machine/state.ts';

/** The collapse sign of a topic is pressed. */
export class CollapseTopicInteractionState extends AState {
  constructor(private readonly topic: PTopic) {
    super();
  }

  override onEntry(): void {
    if (!this.topic.isSelected) this.mapVC.setSelected(this.topic);
  }

  /** Answered, so that the map doesn't move. */
  drag(): void {}

  tap(): void {
    this.mapVC.changeCollapseTopic(this.topic);
  }

  override release(args: GestureArgs): void {
    super.release(args);
    this.goIdle();
  }
}
