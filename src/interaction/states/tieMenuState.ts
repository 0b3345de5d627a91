import { detachSelectedTopics } from '../../model/live/commands/reparent.ts';
import type { Topic } from '../../model/live/items/topic.ts';
import { closeTieMenu } from '../../model/live/overlays.ts';
import { selectOnly } from '../../model/live/selection.ts';
import type { GestureArgs } from '../machine/events.ts';
import { InteractionState } from '../machine/state.ts';

/** The dot on a tie is pressed: released without a drag, it takes the topic off its parent. */
export class TieMenuState extends InteractionState {
  #isArmed = true;

  constructor(private readonly topic: Topic | null) {
    super();
  }

  override onEntry(): void {
    if (this.topic) selectOnly(this.map, this.topic);
    else this.goIdle();
  }

  override onExit(): void {
    closeTieMenu(this.map);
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
