import type { MapItem } from '../../model/live/item.ts';
import type { FollowUpName, GestureArgs } from '../machine/events.ts';
import { InteractionState } from '../machine/state.ts';

/** Waits for the end of a press. Then the idle state runs the `followUp` command, at the place of the release or on `item`. */
export class AfterTouchReleaseState extends InteractionState {
  constructor(
    private readonly followUp?: FollowUpName,
    private readonly item?: MapItem | null,
  ) {
    super();
  }

  override release(args: GestureArgs): void {
    super.release(args);
    this.goIdle(this.item);
    if (this.followUp) this.machine.process(this.followUp, args);
  }
}
