import { detachSelectedTopics } from '../../model/live/commands/reparent.ts';
import type { PTopic } from '../../model/live/items/topic.ts';
import { selectOnly } from '../../model/live/selection.ts';
import type { GestureArgs } from '../machine/events.ts';
import { AState } from '../machine/state.ts';

/** The dot on a tie is pressed: released without a drag, it takes the topic off its parent. */
export class TieMenuInteractionState extends AState {
  #isArmed = true;

  constructor(private readonly topic: PTopic | null) {
    super();
  }

  override onEntry(): void {
    if (this.topic) selectOnly(this.map, this.topic);
    else this.goIdle();
  }

  override onExit(): void {
    this.mapVC.setTieMenuPos(null);
  }

  drag(): void {
    this.#isArmed = false;
  }

  override release(args: GestureArgs): void {
    super.release(args);
    if (this.#isArmed) detachSelectedTopics(this.map);
    this.goIdle();
  }
}
